#include "gui/ribbon/fields.h"

#include <algorithm>
#include <charconv>

#include "draw/picturelist.h"
#include "gui/accessible.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/common.h"
#include "gui/controls/dropped.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/masks/editmask.h"
#include "gui/keys.h"
#include "gui/pointers.h"
#include "gui/ribbon/barwindow.h"
#include "gui/ribbon/pagewindow.h"
#include "gui/ribbon/view.h"
#include "gui/theme/theme.h"
#include "gui/tips.h"
#include "gui/typing.h"
#include "win/cause.h"
#include "win/utf8.h"

namespace gui::ribbon {

namespace {

constexpr draw::size picture_size{small_picture, small_picture};

WNDPROC procedure_of(const char16_t* kind) {
    WNDCLASSEXW found{};
    GetClassInfoExW(nullptr, kind, &found);
    return found.lpfnWndProc;
}

// Keys with Alt are for the window, such as the letters of its buttons, and it hears of most others first, as
// from any control. Return, Escape and Alt with an arrow are for the bar and the field.
bool gives_to_window(HWND bar, std::uint32_t message, WPARAM first, LPARAM second) {
    constexpr WPARAM own[]{VK_RETURN, VK_ESCAPE};
    if (message == WM_KEYDOWN && !std::ranges::count(own, first))
        return SendMessageW(GetParent(bar), message, first, second) != 0;
    if (message != WM_SYSCHAR && (message != WM_SYSKEYDOWN || first == VK_UP || first == VK_DOWN))
        return false;
    SendMessageW(bar, message, first, second);
    return true;
}

// Screen readers find a field by its label. A spin whose text can't be typed still steps.
template <bool is_spin>
LRESULT field_procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    static const WNDPROC usual = procedure_of(is_spin ? u"editmask" : u"combobox");
    const auto* page = control_of<page_window>(GetParent(window));
    if (page && gives_to_window(page->its_bar()->window(), message, first, second)) return 1;
    if (!IsWindow(window)) return 0;
    page = control_of<page_window>(GetParent(window));
    const item* const which = page ? page->item_of_field(window) : nullptr;
    accessible* const read =
        which && message == WM_GETOBJECT && second == OBJID_CLIENT ? asked_by(first) : nullptr;
    if (read) read->name = name_for_reader(*which);
    const bool types = message == WM_CHAR || message == WM_PASTE || message == WM_CUT ||
                       message == WM_CLEAR ||
                       (message == WM_KEYDOWN && (first == VK_DELETE || first == VK_INSERT));
    if (is_spin && types && which && !which->allow_edit) return 0;
    return CallWindowProcW(usual, window, message, first, second);
}

std::shared_ptr<const draw::picture_list> pictures_of(const bar& of, std::u16string_view names) {
    auto made = std::make_shared<draw::picture_list>(picture_size);
    while (!names.empty()) {
        const std::size_t comma = std::min(names.find(u','), names.size());
        const auto found = of.picture(std::u16string(names.substr(0, comma)));
        made->add(found ? found : std::make_shared<draw::picture>(picture_size));
        names.remove_prefix(std::min(names.size(), comma + 1));
    }
    return made;
}

}  // namespace

fields::field* fields::find(int handle) {
    const auto found =
        std::ranges::find(fields_, handle, [](const field& each) { return each.shown.handle; });
    return found == fields_.end() ? nullptr : &*found;
}

HWND fields::window_of(int handle) const {
    const field* const found = const_cast<fields*>(this)->find(handle);
    return found ? found->window : nullptr;
}

int fields::item_of(HWND window) const {
    for (const field& each : fields_)
        if (window && (each.window == window || IsChild(each.window, window))) return each.shown.handle;
    return 0;
}

fields::field fields::make(const item& which) const {
    const bool is_spin = which.kind == kind::spin;
    const bool is_mirrored = style_of(page_).extended_style & WS_EX_LAYOUTRTL;
    const std::uint32_t extended = (is_spin ? WS_EX_CLIENTEDGE : 0) |
                                   (is_mirrored ? WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR : 0);
    const std::uint32_t style = is_spin            ? ES_AUTOHSCROLL
                                : which.allow_edit ? CBS_DROPDOWN | CBS_AUTOHSCROLL | WS_VSCROLL
                                                   : CBS_DROPDOWNLIST | WS_VSCROLL;
    field made;
    made.window = CreateWindowExW(extended, is_spin ? u"editmask" : u"combobox", u"", WS_CHILD | style, 0, 0,
                                  0, 0, page_, nullptr, nullptr, nullptr);
    made.shown.kind = which.kind;
    made.shown.handle = which.handle;
    made.shown.allow_edit = which.allow_edit;
    set_look(
        made.window,
        {.font = look_of(page_).font, .text = theme::colours().text, .background = theme::colours().window});
    SetWindowLongPtrW(
        made.window, GWLP_WNDPROC,
        reinterpret_cast<std::intptr_t>(is_spin ? field_procedure<true> : field_procedure<false>));
    if (!is_spin) return made;
    edit_mask::set_mask(made.window, mask_kind::number, u"0");
    edit_mask::set_steps(made.window, 1);
    return made;
}

void fields::fill_list(field& which, const item& now) {
    if (now.box_picture_list != which.shown.box_picture_list)
        combo_box::show_pictures(which.window, {pictures_of(*bar_, now.box_picture_list), picture_size});
    if (now.list_items == which.shown.list_items) return;
    list_text list;
    std::vector<list_text::row> rows;
    if (list.read(now.list_items))
        for (int position = 1; position <= list.count(); ++position) rows.push_back(*list.at(position));
    // Replaces only the rows that differ in the middle, so that an open list keeps its mark.
    const int before = static_cast<int>(SendMessageW(which.window, CB_GETCOUNT, 0, 0)),
              count = static_cast<int>(rows.size()), least = std::min(before, count);
    const auto is_same = [&](int old, int row) {
        return combo_box::text(which.window, old) == rows[static_cast<std::size_t>(row)].text;
    };
    int first = 0, last = 0;
    while (first < least && is_same(first, first)) ++first;
    while (last < least - first && is_same(before - 1 - last, count - 1 - last)) ++last;
    for (int row = before - last; row-- > first;)
        SendMessageW(which.window, CB_DELETESTRING, static_cast<WPARAM>(row), 0);
    for (int row = 0; row < count; ++row) {
        const auto& [text, picture] = rows[static_cast<std::size_t>(row)];
        const auto place = static_cast<WPARAM>(row);
        if (row >= first && row < count - last)
            SendMessageW(which.window, CB_INSERTSTRING, place, reinterpret_cast<LPARAM>(text.c_str()));
        SendMessageW(which.window, CB_SETITEMDATA, place, std::max(0, picture));
    }
    if (!SendMessageW(which.window, CB_GETDROPPEDSTATE, 0, 0)) which.shown.selected_position = 0;
}

// Gives a field the font of the page and the colours of the theme, which may have changed.
void fields::take_look(HWND window) const {
    const theme::palette& colours = theme::colours();
    const look now = look_of(window), its_look{look_of(page_).font, colours.text, colours.window};
    if (now.font != its_look.font || now.text != its_look.text || now.background != its_look.background)
        set_look(window, its_look);
}

// Shows what has changed in the item since the last time.
void fields::fill(field& which, const item& now) {
    const item& shown = which.shown;
    const bool keeps_typed =
        which.is_typed && now.text == shown.text && now.selected_position == shown.selected_position;
    if (now.kind == kind::combo_box) fill_list(which, now);
    if (!keeps_typed && now.selected_position != shown.selected_position)
        SendMessageW(which.window, CB_SETCURSEL, static_cast<WPARAM>(now.selected_position - 1), 0);
    // A chosen row has written its text already.
    if (!keeps_typed && !now.selected_position && (now.text != shown.text || shown.selected_position))
        SendMessageW(which.window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(now.text.c_str()));
    set_tip(which.window, tip_of(now, {}));
    if (now.text != shown.text || now.selected_position != shown.selected_position) which.before.reset();
    which.shown = now;
    which.is_typed = keeps_typed;
}

void fields::end(std::vector<field>&& rest) {
    for (field& each : rest) {
        const told its = std::exchange(each.is_typed, false) ? take_typed(each) : told();
        if (!its.event.empty())
            post_call(bar_->window(), [bar = bar_, its] { bar->call(its.event, its.numbers); });
    }
    for (const field& each : rest) {
        leave(each.window);
        DestroyWindow(each.window);
    }
}

// When the focus leaves a field, scripts run: they may arrange all fields anew, or end the bar.
void fields::arrange(const std::vector<cell>& cells) {
    struct step {
        HWND window;
        draw::rectangle place;
        bool enabled;
    };
    std::vector<field> before = std::exchange(fields_, {});
    std::vector<step> steps;
    const unsigned turn = ++arranged_;
    for (const cell& each : cells) {
        if (each.box.empty()) continue;
        const item now = *bar_->items.find(each.handle);
        const auto found = std::ranges::find_if(before, [&](const field& old) {
            return old.shown.handle == now.handle && old.shown.kind == now.kind &&
                   old.shown.allow_edit == now.allow_edit;
        });
        if (found == before.end()) {
            fields_.push_back(make(now));
        } else {
            fields_.push_back(std::move(*found));
            before.erase(found);
        }
        draw::rectangle place = each.box;
        fill(fields_.back(), now);
        take_look(fields_.back().window);
        if (now.kind == kind::combo_box) {
            constexpr int frame = 6;
            SendMessageW(fields_.back().window, CB_SETITEMHEIGHT, static_cast<WPARAM>(-1),
                         each.box.height() - frame);
            // A combo box counts its height with the open list.
            place.bottom = std::max(place.bottom, place.top + bar_->owner().pixels({0, now.height}).height);
        }
        steps.push_back({fields_.back().window, place,
                         bar_->items.is_enabled(now.handle) && IsWindowEnabled(bar_->window())});
    }
    end(std::move(before));
    for (const auto& [window, place, enabled] : steps) {
        if (turn != arranged_) return;
        SetWindowPos(window, nullptr, place.left, place.top, place.width(), place.height(),
                     SWP_NOZORDER | SWP_NOACTIVATE | SWP_SHOWWINDOW);
        if (!enabled) leave(window);
        EnableWindow(window, enabled);
    }
}

// Gives the focus back to where it was before.
void fields::leave(HWND window) const {
    const win::brought_about by_itself(0);  // the user has not chosen where the keys go
    auto* const shown = control_of<bar_window>(bar_->window());
    if (shown && lies_in(window, GetFocus())) shown->give_back_focus();
}

// A spin gives its number. Any other text is given as it was typed.
std::u16string fields::text_of(const field& which) const {
    const std::u16string number = edit_mask::value(which.window);
    return number.empty() ? win::text_of(which.window) : number;
}

// Stores an item that its window shows already.
void fields::store(const item& next) {
    if (field* const its_field = find(next.handle)) its_field->shown = next;
    bar_->items.set(next.handle, next);
}

void fields::take_row(field& which) {
    item next = which.shown;
    next.selected_position = static_cast<int>(SendMessageW(which.window, CB_GETCURSEL, 0, 0)) + 1;
    next.text = combo_box::text(which.window, next.selected_position - 1);
    const bool is_other_text = next.allow_edit && next.text != which.shown.text;
    which.is_typed = false;
    which.before.reset();
    store(next);
    const std::shared_ptr<bar> held = bar_;  // a script may end the bar
    held->call(next.selection_changed, {next.handle, next.selected_position});
    if (is_other_text) held->call(next.modified, {next.handle});
}

// Stores a typed text, unless a script has set another one meanwhile. Returns the event that tells of it.
fields::told fields::take_typed(const field& which) {
    const item* const now = bar_->items.find(which.shown.handle);
    const std::u16string typed = text_of(which);
    if (!now || now->text != which.shown.text || typed == now->text) return {};
    item next = *now;
    next.text = typed;
    next.selected_position = 0;
    store(next);
    return told_of(next);
}

fields::told fields::told_of(const item& next) {
    const std::string text = win::to_utf8(next.text);
    const char* const end = text.data() + text.size();
    int number = 0;
    if (std::from_chars(text.data(), end, number).ptr != end) number = 0;  // such as 12.5
    return next.kind == kind::spin ? told{next.changed, {next.handle, number}}
                                   : told{next.modified, {next.handle}};
}

// Makes `fill` write the item's text again, or choose its row, though both look the same as before.
void fields::write_anew(field& which, const item& next) {
    which.shown.text += u' ';
    which.shown.selected_position = 0;
    fill(which, next);
}

int fields::typed_one() const {
    const auto found = std::ranges::find_if(fields_, &field::is_typed);
    return found == fields_.end() ? 0 : found->shown.handle;
}

void fields::take(int handle) {
    leave_dropped(window_of(handle));  // closing the list completes what is typed
    field* const which = find(handle);
    if (!which || !std::exchange(which->is_typed, false)) return;
    const told its = take_typed(*which);
    bar_->call(its.event, its.numbers);
}

void fields::finish(int handle, bool takes_it) {
    field* const which = find(handle);
    if (!which) return;
    const std::optional<item> before = std::exchange(which->before, std::nullopt);
    if (takes_it) return take(handle);
    item next = which->shown;
    if (std::exchange(which->is_typed, false)) write_anew(*which, next);
    // If a command has taken some of the typed text, the item gets its old text back.
    if (!before || before->text == next.text) return;
    next.text = before->text;
    next.selected_position = before->selected_position;
    write_anew(*which, next);
    store(next);
    const told its = told_of(next);
    bar_->call(its.event, its.numbers);
}

// A row that is taken from the open list ends the work with the field; keys that go through the rows of a
// closed one don't.
void fields::answer(HWND window, std::uint16_t code) {
    field* const which = find(item_of(window));
    if (!which) return;
    const int handle = which->shown.handle;
    const bool is_spin = which->shown.kind == kind::spin;
    if (code == (is_spin ? EN_KILLFOCUS : CBN_KILLFOCUS))
        return when_left(window, [page = page_, handle] {
            if (auto* const alive = control_of<page_window>(page)) alive->finish_field(handle, true);
        });
    if (!is_spin && code == CBN_SELCHANGE) return take_row(*which);
    if (!is_spin && (code == CBN_SELENDOK || code == CBN_SELENDCANCEL)) takes_row_ = code == CBN_SELENDOK;
    if (!is_spin && code == CBN_CLOSEUP && takes_row_)
        post_call(page_, [window] {
            const auto working = lies_in(window, GetFocus()) ? working_bar::current() : nullptr;
            if (!working) return;
            working->leave_field();
            working_bar::close_pages();
        });
    if (is_spin ? code != EN_CHANGE : code != CBN_EDITCHANGE) return;
    if (!which->before) which->before = which->shown;
    which->is_typed = true;
    // A button that steps is held: the user has done when it is let go.
    if (is_spin && GetCapture() == window)
        after_press(page_, [page = page_, handle] {
            if (auto* const alive = control_of<page_window>(page)) alive->finish_field(handle, true);
        });
}

}  // namespace gui::ribbon
