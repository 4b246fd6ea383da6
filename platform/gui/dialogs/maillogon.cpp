// The dialog that logs on to a mail profile.
#include <algorithm>

#include "gui/controls/edit/edit.h"
#include "gui/dialogs/dialog.h"
#include "gui/maildialogs.h"
#include "shr/textview.h"

namespace gui {

namespace {

class logon_dialog final : public dialog {
  public:
    logon_dialog(HWND owner, std::span<const shr::mail::profile> profiles,
                 const std::optional<mail_logon>& refused)
        : dialog(owner, u"Log on to mail", {340, refused ? 150 : 126}),
          note_(add_note()),
          profile_label_(add_label(u"P&rofile:")),
          profile_(add_drop_down(0)),
          password_label_(add_label(u"&Password:")),
          password_(add_edit(0, ES_PASSWORD)),
          accept_(add_button(u"&Connect", IDOK, true)),
          cancel_(add_button(u"Cancel", IDCANCEL)),
          profiles_(profiles) {
        std::vector<std::u16string> texts;
        for (const shr::mail::profile& each : profiles)
            texts.push_back(each.address.empty() ? each.title : each.title + u" (" + each.address + u")");
        const auto found = std::ranges::find_if(profiles, [&](const shr::mail::profile& each) {
            return refused && shr::same_name(each.title, refused->profile);
        });
        fill(profile_, texts,
             found == profiles.end() ? 0 : static_cast<std::size_t>(found - profiles.begin()));
        if (refused) SetWindowTextW(note_, u"The server has refused this password.");
        show(note_, refused.has_value());
        SetFocus(password_);
    }

    mail_logon answer;

  protected:
    void arrange(draw::size room) override {
        constexpr int labels = 74;
        const int right = room.width - margin;
        int top = margin;
        if (style_of(note_).style & WS_VISIBLE) {
            place(note_, {margin, top, right, top + 16});
            top += 24;
        }
        place_line(profile_label_, labels, profile_, {margin, top, right, top + list_height});
        top += row_height + gap;
        place_line(password_label_, labels, password_, {margin, top, right, top + row_height});
        place_buttons({cancel_, accept_});
    }
    void told(int id, int code) override {
        if (id == IDOK && !code)
            answer = {profiles_[static_cast<std::size_t>(chosen_in(profile_))].title,
                      win::text_of(password_)};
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
