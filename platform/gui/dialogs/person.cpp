// The dialog with the name and the address of one person.
#include "gui/controls/edit/edit.h"
#include "gui/dialogs/dialog.h"
#include "gui/maildialogs.h"
#include "shr/textview.h"

namespace gui {

namespace {

class person_dialog final : public dialog {
  public:
    person_dialog(HWND owner, const shown_address_book& shown, const shr::mail::recipient& who)
        : dialog(owner, who.contact.empty() && shown.may_change ? u"New person" : u"Person", {340, 146}),
          who(who),
          shown_(shown),
          former_address_(who.address),
          name_label_(add_label(u"&Name:")),
          name_(add_edit(0, shown.may_change ? 0 : ES_READONLY)),
          address_label_(add_label(u"&Address:")),
          address_(add_edit(0, shown.may_change ? 0 : ES_READONLY)),
          note_(add_note()),
          accept_(add_button(shown.may_change ? u"Save" : u"Close", IDOK, true)),
          cancel_(add_button(u"Cancel", IDCANCEL)) {
        SetWindowTextW(name_, who.name.c_str());
        SetWindowTextW(address_, who.address.c_str());
        show(cancel_, shown.may_change);
        SetFocus(shown.may_change ? name_ : accept_);
        SendMessageW(name_, EM_SETSEL, 0, -1);
    }

    shr::mail::recipient who;

  protected:
    void arrange(draw::size room) override {
        constexpr int labels = 66;
        const int right = room.width - margin;
        int top = margin;
        for (const auto& [label, field] : {std::pair{name_label_, name_}, {address_label_, address_}}) {
            place_line(label, labels, field, {margin, top, right, top + row_height});
            top += row_height + gap;
        }
        place(note_, {margin + labels, top, right, top + 16});
        place_buttons({cancel_, accept_});
    }
    void told(int id, int code) override {
        if (id != IDOK || code || !shown_.may_change || save()) dialog::told(id, code);
    }

  private:
    bool save() {
        who.name = shr::trimmed(win::text_of(name_));
        who.address = shr::trimmed(win::text_of(address_));
        if (who.name.empty()) who.name = who.address;
        const bool is_address = who.address.find(u'@') != who.address.npos;
        if (is_address && shown_.book.save(who, former_address_)) return true;
        SetWindowTextW(note_, is_address ? u"The address book takes no cards." : u"An address has an @.");
        SetFocus(address_);
        return false;
    }

    const shown_address_book& shown_;
    const std::u16string former_address_;
    HWND name_label_, name_, address_label_, address_, note_, accept_, cancel_;
};

}  // namespace

bool show_person(HWND owner, const shown_address_book& shown, shr::mail::recipient& who) {
    if (!has_screen()) return false;
    person_dialog it(owner, shown, who);
    if (it.run() != IDOK) return false;
    who = it.who;
    return true;
}

}  // namespace gui
