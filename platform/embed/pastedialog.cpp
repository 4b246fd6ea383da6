// The dialog that asks how an object of the clipboard is to be held.
#include "com/mediatypes.h"
#include "embed/choosing.h"
#include "embed/iconbox.h"
#include "gui/dialogs/dialog.h"
#include "gui/menu.h"
#include "shr/format.h"

namespace embed {

namespace {

// The controls hold the state, and tell_result copies it to `chosen` at the start and after each
// click. The caller reads `chosen` once run() has returned, and only for OK.
class paste_dialog final : public gui::dialog {
  public:
    paste_dialog(HWND owner, const pasted_object& what, bool as_icon);

    chosen_pasting chosen;

  protected:
    void arrange(draw::size room) override;
    void told(int id, int code) override;

  private:
    // Shared by both radio buttons and the check box: which one was clicked doesn't matter, as
    // tell_result reads them all.
    static constexpr int changed = 100;

    void tell_result();

    // A copy, so the caller's object isn't needed for later clicks.
    const pasted_object what_;
    icon_box icon_;
    HWND source_, paste_, link_, as_icon_, icon_window_, result_, accept_, cancel_;
};

paste_dialog::paste_dialog(HWND owner, const pasted_object& what, bool as_icon)
    : dialog(owner, u"Paste Special", {440, 232}),
      what_(what),
      source_(add_label(u"Source: " + gui::without_marks(what.name))),
      paste_(add(u"button", BS_AUTORADIOBUTTON | WS_GROUP | WS_TABSTOP, u"&Paste", changed)),
      link_(add(u"button", BS_AUTORADIOBUTTON | WS_TABSTOP, u"Paste &Link", changed)),
      as_icon_(add(u"button", BS_AUTOCHECKBOX | WS_GROUP | WS_TABSTOP, u"&Display As Icon", changed)),
      icon_window_(add(u"button", BS_OWNERDRAW, u"", 0)),
      result_(add_label(u"")),
      accept_(add_button(u"OK", IDOK, true)),
      cancel_(add_button(u"Cancel", IDCANCEL)) {
    EnableWindow(paste_, what.can_be_embedded);
    EnableWindow(link_, what.can_be_linked);
    // A copy is preferred: when both ways are possible, paste_ is checked; when only a link is,
    // link_ is.
    const HWND first = what.can_be_embedded ? paste_ : link_;
    SendMessageW(first, BM_SETCHECK, 1, 0);
    SendMessageW(as_icon_, BM_SETCHECK, as_icon, 0);
    icon_.show_in(icon_window_);
    SetFocus(first);
    // Comes after the buttons are checked, because it reads them. It also fills `chosen` for a
    // user who presses OK without any other click.
    tell_result();
}

void paste_dialog::arrange(draw::size room) {
    constexpr int side = 140;
    // The right column is 140 wide. In a room 440 wide it starts at 300 - margin, and the left
    // column ends one gap before that.
    const int right = room.width - margin, middle = right - side;
    const auto line = [](int number) { return margin + number * (row_height + gap); };
    place(source_, {margin, line(0), right, line(0) + row_height});
    place(paste_, {margin, line(1), middle - gap, line(1) + row_height});
    place(link_, {margin, line(2), middle - gap, line(2) + row_height});
    place(as_icon_, {middle, line(1), right, line(1) + row_height});
    // Both lower areas end two margins and a button's height above the bottom, which keeps them
    // clear of the buttons.
    place(icon_window_, {middle, line(2), right, room.height - 2 * margin - button_height});
    place(result_, {margin, line(3), middle - gap, room.height - 2 * margin - button_height});
    place_buttons({cancel_, accept_});
}

void paste_dialog::tell_result() {
    // The order is that of the fields: is_link, then as_icon.
    chosen = {SendMessageW(link_, BM_GETCHECK, 0, 0) != 0, SendMessageW(as_icon_, BM_GETCHECK, 0, 0) != 0};
    const std::u16string type = com::type_name(what_.type);
    // The formatted string is a temporary that lives until the call ends, so its c_str() is valid
    // here but may not be kept. A type without a name reads "Inserts a copy (object), ...".
    SetWindowTextW(result_, chosen.is_link
                                ? u"Inserts a picture of the file, which follows each change of it."
                                : shr::format(u"Inserts a copy (%s), which can be worked on here.",
                                              type.empty() ? u"object" : type.c_str())
                                      .c_str());
    chosen.as_icon ? icon_.set(what_.type, what_.name) : icon_.clear();
}

void paste_dialog::told(int id, int code) { id == changed ? tell_result() : dialog::told(id, code); }

}  // namespace

// Empty both without a screen and after any answer but OK, so a caller can't tell these apart. The
// dialog has a name here because `chosen` is read after run().
std::optional<chosen_pasting> choose_pasting(HWND owner, const pasted_object& what, bool as_icon) {
    if (!gui::has_screen()) return {};
    paste_dialog it(owner, what, as_icon);
    return it.run() == IDOK ? std::optional(it.chosen) : std::nullopt;
}

}  // namespace embed
