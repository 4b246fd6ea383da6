// The dialog for the link of a control, and the message that leads to it.
#include "draw/text.h"
#include "embed/choosing.h"
#include "gui/controls/button/button.h"
#include "gui/controls/edit/edit.h"
#include "gui/dialogs/dialog.h"
#include "gui/theme/theme.h"

namespace embed {

namespace {

// The dialog has no OK: each click goes to the link_editor at once, so Close takes nothing back.
// The source field is read-only and changes through the link alone, after which show_link reads
// everything anew.
class links_dialog final : public gui::dialog {
  public:
    links_dialog(HWND owner, link_editor& link)
        : dialog(owner, u"Links", {500, 196}),
          link_(link),
          source_label_(add_label(u"Source:")),
          source_(add(u"edit", ES_AUTOHSCROLL | ES_READONLY | WS_TABSTOP, u"", 0, WS_EX_CLIENTEDGE)),
          type_(add_label(u"")),
          automatic_(add(u"button", BS_AUTORADIOBUTTON | WS_GROUP | WS_TABSTOP, u"&Automatic update", ways)),
          manual_(add(u"button", BS_AUTORADIOBUTTON | WS_TABSTOP, u"&Manual update", ways)),
          state_(add_label(u"")),
          update_(add_button(u"&Update Now", update_button)),
          open_(add_button(u"&Open Source", open_button)),
          change_(add_button(u"&Change Source...", change_button)),
          close_(add_button(u"Close", IDCANCEL, true)) {
        SendMessageW(link.is_automatic() ? automatic_ : manual_, BM_SETCHECK, 1, 0);
        show_link(u"Unavailable");
        SetFocus(change_);
    }

  protected:
    void arrange(draw::size room) override {
        constexpr int labels = 60, ways_width = 180;
        const int right = room.width - margin;
        // A row's top follows from its number: line(2) is margin + 2 * (row_height + gap).
        const auto line = [&](int number) { return margin + number * (row_height + gap); };
        const auto row = [&](HWND control, int number, int from, int to) {
            place(control, {from, line(number), to, line(number) + row_height});
        };
        place(source_label_, {margin, line(0) + 5, margin + labels, line(0) + row_height});
        row(source_, 0, margin + labels, right);
        row(type_, 1, margin + labels, right);
        // The two ways share row 2: the first takes 180 from margin + 60 to margin + 240, the
        // second gets what is left.
        row(automatic_, 2, margin + labels, margin + labels + ways_width);
        row(manual_, 2, margin + labels + ways_width, right);
        row(state_, 3, margin + labels, right);
        place_buttons({close_, change_, open_, update_});
    }

    void told(int id, int code) override {
        // A click has the code 0 (BN_CLICKED). Other notifications end here, even for ids that the
        // base class handles.
        if (code) return;
        switch (id) {
            // Both radio buttons have the id `ways`, and one of the group is checked, so the state
            // of automatic_ alone tells which was chosen.
            case ways: return link_.set_automatic(SendMessageW(automatic_, BM_GETCHECK, 0, 0) != 0);
            case update_button: return show_link(link_.update() ? u"Updated" : u"Unavailable");
            case open_button: return show_link(link_.open() ? u"" : u"The source can't be opened.");
            case change_button: return change_source();
            default: return dialog::told(id, code);
        }
    }

  private:
    enum ids : int { ways = 100, update_button, open_button, change_button };

    void show_link(const char16_t* state) {
        // The caller's argument is worked out first, so the link has done its work by now. That
        // work may have ended the dialog, and then there is nothing left to fill.
        if (!IsWindow(window())) return;
        SetWindowTextW(source_, link_.source().c_str());
        SetWindowTextW(type_, link_.type_name().c_str());
        SetWindowTextW(state_, state);
    }
    void change_source() {
        const auto files = gui::choose_files(window(), {.title = u"Change Source"});
        // The window is tested again because it may go while the chooser is open; the chosen file
        // is then dropped. Of several files the first counts.
        if (files && IsWindow(window()))
            show_link(link_.change_source(files->front()) ? u"Updated" : u"Unavailable");
    }

    // Not owned: the editor must outlive the dialog.
    link_editor& link_;
    HWND source_label_, source_, type_, automatic_, manual_, state_, update_, open_, change_, close_;
};

class broken_link_message final : public gui::dialog {
  public:
    // Differs from IDOK (1) and IDCANCEL (2), so the answer of run() tells tell_broken_link which
    // button was pressed.
    static constexpr int links = 100;

    // The height is that of the wrapped text plus 4 margins and the buttons. arrange leaves out
    // one margin above the text and two below, so the text has one margin to spare.
    broken_link_message(HWND owner, std::u16string_view title, std::u16string_view text)
        : dialog(owner, title, {width + 2 * margin, height_of(text) + 4 * margin + button_height}),
          text_(add_label(text)),
          accept_(add_button(u"OK", IDOK, true)),
          links_(add_button(u"&Links...", links)) {
        SetFocus(accept_);
    }

  protected:
    void arrange(draw::size room) override {
        place(text_, {margin, margin, room.width - margin, room.height - 2 * margin - button_height});
        place_buttons({links_, accept_});
    }
    void told(int id, int code) override { id == links && !code ? end(links) : dialog::told(id, code); }

  private:
    static constexpr int width = 360;
    // Static, because the constructor needs it before the base class exists. The text is measured
    // at the width that arrange gives it; with another width it would wrap differently and could
    // be cut off.
    static int height_of(std::u16string_view text) {
        return draw::measure(*gui::theme::usual_font(), text, {.wrap = true}, width).height;
    }

    HWND text_, accept_, links_;
};

}  // namespace

// Without a screen nothing is shown and the link stays as it is. The message is a temporary of the
// condition, so it is destroyed before the links dialog is made for the same owner.
void tell_broken_link(HWND owner, std::u16string_view title, std::u16string_view text, link_editor& link) {
    if (!gui::has_screen()) return;
    if (broken_link_message(owner, title, text).run() == broken_link_message::links)
        links_dialog(owner, link).run();
}

}  // namespace embed
