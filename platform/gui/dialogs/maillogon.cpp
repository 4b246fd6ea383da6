// The dialog that logs on to a mail profile.
#include <algorithm>

#include "gui/dialogs/dialog.h"
#include "gui/maildialogs.h"
#include "gui/theme/theme.h"
#include "shr/textview.h"

namespace gui {

namespace {

class logon_dialog final : public dialog {
  public:
    logon_dialog(HWND owner, std::span<const shr::mail::profile> profiles,
                 const std::optional<mail_logon>& refused)
        : dialog(owner, u"Log on to mail", {340, refused ? 150 : 126}),
          note_(add_label(refused ? u"The server has refused this password." : u"")),
          profile_label_(add_label(u"P&rofile:")),
          profile_(add(u"combobox", CBS_DROPDOWNLIST | WS_VSCROLL | WS_TABSTOP, u"", 0)),
          password_label_(add_label(u"&Password:")),
          password_(add_edit(0, ES_PASSWORD)),
          accept_(add_button(u"Log on", IDOK, true)),
          cancel_(add_button(u"Cancel", IDCANCEL)),
          profiles_(profiles) {
        for (const shr::mail::profile& each : profiles) {
            const std::u16string text =
                each.address.empty() ? each.title : each.title + u" (" + each.address + u")";
            SendMessageW(profile_, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text.c_str()));
        }
        const auto found = std::ranges::find_if(profiles, [&](const shr::mail::profile& each) {
            return refused && shr::same_name(each.title, refused->profile);
        });
        const std::ptrdiff_t row = found == profiles.end() ? 0 : found - profiles.begin();
        SendMessageW(profile_, CB_SETCURSEL, static_cast<WPARAM>(row), 0);
        look of_note = look_of(note_);
        of_note.text = theme::colours().close;
        set_look(note_, of_note);
        show(note_, refused.has_value());
        SetFocus(password_);
    }

    mail_logon answer;

  protected:
    void arrange(draw::size room) override {
        constexpr int labels = 74, list_height = 200;
        const int left = margin + labels, right = room.width - margin;
        int top = margin;
        if (style_of(note_).style & WS_VISIBLE) {
            place(note_, {margin, top, right, top + 16});
            top += 24;
        }
        place(profile_label_, {margin, top + 5, left, top + row_height});
        place(profile_, {left, top, right, top + list_height});
        top += row_height + gap;
        place(password_label_, {margin, top + 5, left, top + row_height});
        place(password_, {left, top, right, top + row_height});
        place_buttons({cancel_, accept_});
    }
    void told(int id, int code) override {
        if (id == IDOK && !code)
            answer = {profiles_[static_cast<std::size_t>(SendMessageW(profile_, CB_GETCURSEL, 0, 0))].title,
                      text_of(password_)};
        dialog::told(id, code);
    }

  private:
    HWND note_, profile_label_, profile_, password_label_, password_, accept_, cancel_;
    std::span<const shr::mail::profile> profiles_;
};

}  // namespace

std::optional<mail_logon> ask_for_mail_logon(HWND owner, std::span<const shr::mail::profile> profiles,
                                             const std::optional<mail_logon>& refused) {
    if (!has_screen() || profiles.empty()) return std::nullopt;
    logon_dialog it(owner, profiles, refused);
    return it.run() == IDOK ? std::optional(it.answer) : std::nullopt;
}

}  // namespace gui
