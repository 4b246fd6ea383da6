// The dialogs that show the address book: to look around in it, to choose a person, and for the recipients of
// a message, which stand on the right.
#include <algorithm>

#include "gui/controls/edit/edit.h"
#include "gui/controls/listview/listview.h"
#include "gui/dialogs/dialog.h"
#include "gui/keys.h"
#include "gui/maildialogs.h"
#include "gui/words.h"
#include "shr/textview.h"

namespace gui {

namespace {

using shr::mail::recipient;
using shr::mail::recipient_class;

enum class purpose : std::uint8_t { look_around, choose_one, choose_recipients };

constexpr int list_width = 360, between = 96;

class people_dialog final : public dialog {
  public:
    people_dialog(HWND owner, const shown_address_book& shown, purpose why, std::u16string_view text,
                  std::vector<recipient> recipients);

    std::vector<recipient> chosen;  // the recipients, or the one person

  protected:
    void arrange(draw::size room) override;
    void told(int id, int code) override;
    std::intptr_t notified(const NMHDR& header) override;
    bool press_key(HWND control, std::uintptr_t key) override;
    void go_on(int) override { told(why_ == purpose::choose_recipients ? as_to : IDOK, 0); }

  private:
    // The first three add a recipient, in the order of recipient_class.
    enum ids : int { as_to = 100, as_copy, as_blind_copy, remove_one, sought_text, new_person, details };

    HWND add_list(std::initializer_list<list_view::column> columns);
    const recipient* person() const;
    // Returns the chosen person, else one with the typed address.
    std::optional<recipient> meant() const;
    void read_book();
    void show_people();
    void show_chosen();
    void allow();
    void add_as(recipient_class kind);
    void show_details(recipient who);
    bool mark(const recipient& who);

    const shown_address_book& shown_;
    const purpose why_;
    std::vector<recipient> all_, fitting_;
    HWND sought_label_, sought_, people_, to_, copy_, blind_copy_, remove_, chosen_, new_, details_, accept_,
        cancel_;
};

constexpr draw::size size_for(purpose why) {
    return {why == purpose::choose_recipients ? list_width + between + 260 + 24 : list_width + 24, 380};
}

// The address shows, too, since some people have several.
std::u16string shown_as(const recipient& who) {
    if (who.address.empty() || who.name.empty() || who.name == who.address)
        return who.name.empty() ? who.address : who.name;
    return who.name + u" <" + who.address + u">";
}

people_dialog::people_dialog(HWND owner, const shown_address_book& shown, purpose why,
                             std::u16string_view text, std::vector<recipient> recipients)
    : dialog(owner, why == purpose::choose_recipients ? u"Recipients" : u"Address book", size_for(why), true),
      chosen(std::move(recipients)),
      shown_(shown),
      why_(why),
      sought_label_(add_label(u"&Find:")),
      sought_(add_edit(sought_text)),
      people_(add_list({{.title = u"Name", .width = 150}, {.title = u"Address"}})),
      to_(add_button(u"&To", as_to)),
      copy_(add_button(u"&Copy", as_copy)),
      blind_copy_(add_button(u"&Blind copy", as_blind_copy)),
      remove_(add_button(u"&Remove", remove_one)),
      chosen_(add_list({{.title = u"As", .width = 70}, {.title = u"Name"}})),
      new_(add_button(u"&New...", new_person)),
      details_(add_button(u"Show &Details", details)),
      accept_(add_button(why == purpose::look_around ? u"Close" : u"OK", IDOK, true)),
      cancel_(add_button(u"Cancel", IDCANCEL)) {
    for (const HWND each : {to_, copy_, blind_copy_, remove_, chosen_})
        show(each, why == purpose::choose_recipients);
    show(new_, shown.may_change);
    show(cancel_, why != purpose::look_around);
    SetWindowTextW(sought_, std::u16string(text).c_str());
    read_book();
    show_chosen();
    SetFocus(sought_);
}

HWND people_dialog::add_list(std::initializer_list<list_view::column> columns) {
    const HWND made = add(u"listview", LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS | WS_TABSTOP, u"", 0,
                          WS_EX_CLIENTEDGE);
    SendMessageW(made, LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_FULLROWSELECT, LVS_EX_FULLROWSELECT);
    int place = 0;
    for (list_view::column each : columns) {
        each.title = word(each.title);
        list_view::insert_column(made, place++, each);
    }
    return made;
}

void people_dialog::arrange(draw::size room) {
    const bool has_recipients = why_ == purpose::choose_recipients;
    const int right = room.width - margin;
    const int middle = has_recipients ? margin + (right - margin - between) * 3 / 5 : right;
    const int top = margin + row_height + gap, bottom = room.height - margin - button_height - gap;
    place(sought_label_, {margin, margin + 5, margin + 40, margin + row_height});
    place(sought_, {margin + 40, margin, middle, margin + row_height});
    place(people_, {margin, top, middle, bottom});
    int y = top;
    for (const HWND each : {to_, copy_, blind_copy_, remove_}) {
        if (each == remove_) y += gap;
        place(each, {middle + gap, y, middle + between - gap, y + button_height});
        y += button_height + gap;
    }
    place(chosen_, {middle + between, top, right, bottom});
    int left = margin;
    for (const HWND each : {new_, details_}) {
        if (!(style_of(each).style & WS_VISIBLE)) continue;
        place(each, {left, room.height - margin - button_height, left + least_button, room.height - margin});
        left += least_button + gap;
    }
    place_buttons({cancel_, accept_});
    for (const HWND each : {people_, chosen_}) list_view::stretch_column(each, 1, 100);
}

const recipient* people_dialog::person() const {
    const int row = list_view::first_chosen(people_);
    return row < 0 || row >= static_cast<int>(fitting_.size()) ? nullptr
                                                               : &fitting_[static_cast<std::size_t>(row)];
}

std::optional<recipient> people_dialog::meant() const {
    if (person()) return *person();
    const std::u16string address(shr::trimmed(win::text_of(sought_)));
    return address.find(u'@') == address.npos
               ? std::nullopt
               : std::optional(recipient{recipient_class::to, address, address});
}

void people_dialog::read_book() {
    all_ = shown_.book.all();
    show_people();
}

void people_dialog::show_people() {
    fitting_.clear();
    std::ranges::copy_if(
        all_, std::back_inserter(fitting_),
        [text = win::text_of(sought_)](const recipient& each) { return shr::mail::fits(each, text); });
    SendMessageW(people_, LVM_DELETEALLITEMS, 0, 0);
    int row = 0;
    for (const recipient& each : fitting_)
        list_view::insert(people_, row++, each.name + u"\t" + each.address);
    if (row) list_view::mark(people_, 0);
    list_view::stretch_column(people_, 1, 100);
    allow();
}

void people_dialog::show_chosen() {
    constexpr std::u16string_view kinds[]{u"From", u"To", u"Copy", u"Blind copy"};
    SendMessageW(chosen_, LVM_DELETEALLITEMS, 0, 0);
    int row = 0;
    for (const recipient& each : chosen)
        list_view::insert(
            chosen_, row++,
            std::u16string(kinds[static_cast<std::size_t>(each.kind)]) + u"\t" + shown_as(each));
    if (row) list_view::mark(chosen_, row - 1);
    allow();
}

void people_dialog::allow() {
    for (const HWND each : {to_, copy_, blind_copy_}) EnableWindow(each, meant().has_value());
    EnableWindow(details_, list_view::first_chosen(people_) >= 0);
    EnableWindow(remove_, list_view::first_chosen(chosen_) >= 0);
    if (why_ == purpose::choose_one) EnableWindow(accept_, list_view::first_chosen(people_) >= 0);
}

void people_dialog::add_as(recipient_class kind) {
    std::optional<recipient> who = meant();
    if (!who) return;
    std::erase_if(chosen, [&](const recipient& each) {  // each address gets one letter
        return each.kind != recipient_class::originator && shr::same_name(each.address, who->address);
    });
    who->kind = kind;
    chosen.push_back(std::move(*who));
    show_chosen();
}

void people_dialog::show_details(recipient who) {
    if (!show_person(window(), shown_, who) || !shown_.may_change || !IsWindow(window())) return;
    read_book();
    if (mark(who)) return;
    SetWindowTextW(sought_, u"");  // the text may hide a new person
    mark(who);
}

bool people_dialog::mark(const recipient& who) {
    const auto found = std::ranges::find_if(fitting_, [&](const recipient& each) {
        return each.contact == who.contact && each.address == who.address;
    });
    if (found != fitting_.end()) list_view::mark(people_, static_cast<int>(found - fitting_.begin()));
    return found != fitting_.end();
}

void people_dialog::told(int id, int code) {
    if (id == sought_text) return code == EN_CHANGE ? show_people() : void();
    if (code) return;
    switch (id) {
        case as_to:
        case as_copy:
        case as_blind_copy:
            return add_as(static_cast<recipient_class>(id - as_to + static_cast<int>(recipient_class::to)));
        case remove_one:
            if (const int row = list_view::first_chosen(chosen_); row >= 0)
                chosen.erase(chosen.begin() + row);
            return show_chosen();
        case new_person: return show_details({});
        case details: return person() ? show_details(*person()) : void();
        default: break;
    }
    if (id == IDOK && why_ == purpose::choose_one) {
        if (!person()) return;
        chosen = {*person()};
    }
    dialog::told(id, code);
}

std::intptr_t people_dialog::notified(const NMHDR& header) {
    if (header.code == LVN_ITEMCHANGED) allow();
    if (header.code == NM_DBLCLK && header.hwndFrom == people_ && person() && why_ != purpose::look_around)
        later(0);
    return 0;
}

// Down leads from the search field to the list. Return adds the chosen person to the recipients.
bool people_dialog::press_key(HWND control, std::uintptr_t key) {
    if (control == sought_ && key == VK_DOWN) return SetFocus(people_), true;
    const bool is_chosen = control == people_ || (control == sought_ && !win::text_of(sought_).empty());
    if (key != VK_RETURN || !is_chosen || why_ != purpose::choose_recipients) return false;
    if (!meant()) return true;
    add_as(recipient_class::to);
    SetWindowTextW(sought_, u"");
    SetFocus(sought_);
    return true;
}

}  // namespace

void show_address_book(HWND owner, const shown_address_book& shown) {
    if (has_screen()) people_dialog(owner, shown, purpose::look_around, {}, {}).run();
}

std::optional<recipient> choose_person(HWND owner, const shown_address_book& shown,
                                       std::u16string_view text) {
    if (!has_screen()) return std::nullopt;
    people_dialog it(owner, shown, purpose::choose_one, text, {});
    return it.run() == IDOK ? std::optional(it.chosen.front()) : std::nullopt;
}

bool choose_recipients(HWND owner, const shown_address_book& shown, std::vector<recipient>& recipients) {
    if (!has_screen()) return false;
    people_dialog it(owner, shown, purpose::choose_recipients, {}, recipients);
    if (it.run() != IDOK) return false;
    recipients = std::move(it.chosen);
    return true;
}

}  // namespace gui
