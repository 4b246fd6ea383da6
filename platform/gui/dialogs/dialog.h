// What all dialogs share: a window in the middle of its owner, which keeps the user away from the others
// until it has its answer. Tab goes from control to control, the return key presses the default button,
// Escape closes, and letters with Alt lead to what underlines them.
//
//     class question final : public dialog {
//       public:
//         explicit question(HWND owner) : dialog(owner, u"Question", {300, 120}) {
//             name_ = add(u"edit", ES_AUTOHSCROLL | WS_TABSTOP, u"", 0);
//             add_button(u"&OK", IDOK, true);
//         }
//       ...
//     };
//     question it(owner);
//     if (it.run() == IDOK) ...
//
// While it waits, timers and posted messages run scripts, which may destroy any window, this one too. The
// object stays until `run` has returned.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "gui/dialogs.h"
#include "gui/window.h"

namespace gui {

class dialog {
  public:
    virtual ~dialog();
    dialog(const dialog&) = delete;

    // Answers what `end` got, IDCANCEL when the window was closed, or 0 when it could not be shown.
    int run();
    // Only shows the dialog: the caller runs messages. False when it can't be shown.
    bool open();

    // For pages that other code puts into its dialogs: controls that look like those of a `dialog`, and a
    // hidden panel for them.
    static HWND make_control(HWND parent, const char16_t* kind, std::uint32_t style, std::u16string_view text,
                             int id, std::uint32_t extended_style = 0);
    static HWND make_label(HWND parent, std::u16string_view text);
    static HWND make_panel(HWND parent, draw::size area);

  protected:
    static constexpr int margin = 12, gap = 8, row_height = 24, button_height = 28, least_button = 84,
                         list_height = 200;  // of a drop-down, with its open list

    // `inner` is the size without frame and title. A dialog that can be resized gets no smaller than this.
    dialog(HWND owner, std::u16string_view title, draw::size inner, bool resizable = false);

    HWND window() const { return window_; }
    draw::rectangle area() const;

    // Controls with WS_TABSTOP take part in the tab order, which is that of adding.
    HWND add(const char16_t* kind, std::uint32_t style, std::u16string_view text, int id,
             std::uint32_t extended_style = 0);
    // English texts are shown in the words of the desktop (gui/words.h).
    HWND add_label(std::u16string_view text);  // its letter leads to the control behind it
    HWND add_note();                           // a text for errors
    HWND add_edit(int id, std::uint32_t style = 0);
    HWND add_drop_down(int id);
    HWND add_button(std::u16string_view text, int id, bool is_default = false);
    // Takes controls that other code has made in a window within into the tab order, and gets their keys.
    void adopt_controls(HWND within);
    // Places buttons from right to left at the lower edge of the area, as wide as their texts need.
    void place_buttons(std::initializer_list<HWND> from_right) const;
    static void place(HWND control, const draw::rectangle& where);
    // Places a label of the width `labels`, and its field on the rest of the line.
    static void place_line(HWND label, int labels, HWND field, const draw::rectangle& line);
    static void fill(HWND drop_down, std::span<const std::u16string> texts, std::size_t chosen);
    static int chosen_in(HWND drop_down);  // the chosen row
    static void show(HWND control, bool shown) { ShowWindow(control, shown ? SW_SHOW : SW_HIDE); }

    // Moves the focus to the next control that takes keys, or to the one before.
    void move_focus(HWND from, bool back);

    // Closes the window at once; `run` returns this.
    void end(int answer);

    // Called with each new size, and before the dialog shows.
    virtual void arrange(draw::size) {}
    // `told` gets the WM_COMMAND of controls, which for IDOK and IDCANCEL also comes by key, and the
    // scrolling of track bars; `notified` gets their WM_NOTIFY.
    virtual void told(int id, int code) {
        if ((id == IDOK || id == IDCANCEL) && !code) end(id);
    }
    virtual std::intptr_t notified(const NMHDR&) { return 0; }
    // Gets each key before the control does. True when the dialog has handled it.
    virtual bool press_key(HWND, std::uintptr_t) { return false; }
    virtual bool press_alt_key(std::uintptr_t) { return false; }
    // Whether the Alt key is needed to choose a control by its underlined letter.
    virtual bool needs_alt() const { return true; }
    virtual void paint(draw::painter&) {}
    // Gets what `later` has posted.
    virtual void go_on(int) {}
    void later(int what) const { later(window_, what); }
    static void later(HWND window, int what);  // from any thread

  private:
    struct part {
        HWND window;
        WNDPROC usual;
    };
    static bool know_class();
    static LRESULT procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second);
    static LRESULT part_procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second);
    static dialog* of(HWND window);
    LRESULT answer(std::uint32_t message, WPARAM first, LPARAM second);
    const part* part_of(HWND window) const;
    void adopt(HWND control);
    bool steer(HWND from, std::uintptr_t key);
    bool press_letter(char16_t letter);

    HWND window_ = nullptr, owner_, default_ = nullptr;
    draw::size least_;
    std::vector<part> parts_;
    int answer_ = IDCANCEL;
    bool is_open_ = false;
};

}  // namespace gui
