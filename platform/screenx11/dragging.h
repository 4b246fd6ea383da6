// Dragging between programs, by the protocol XDND: the two programs send each other messages, and the data
// are a selection like the clipboard's.
//
// Each move of the pointer needs an answer at once, and a window's thread may be busy. So the program that
// drags gets the window's last answer at once, and the new one when it has come.
#pragma once

#include "screenx11/clipboard.h"
#include "screenx11/connection.h"
#include "screenx11/loop.h"

namespace x11 {

class display;
class toplevel;

class dragging {
  public:
    dragging(display& owner, clipboard::giver);

    clipboard data;

    // Call these on the display's thread. `take` returns false when the message is about something else.
    bool take(const toplevel&, const xcb_client_message_event_t&);
    void answer(HWND window, gui::drop_effect, bool is_dropped);
    void begin(HWND from);
    void cancel();

  private:
    void entered(const toplevel&, const xcb_client_message_event_t&);
    void told_status(const xcb_client_message_event_t&);
    void tell_window(gui::input_kind, gui::input what = {}) const;
    void send_status() const;
    std::uint32_t atom_of(gui::drop_effect) const;
    gui::drop_effect effect_of(std::uint32_t atom) const;

    void look();
    void look_later();
    void move(xcb_window_t target);
    void end(gui::drop_effect);
    void tell_source(gui::input_kind, gui::drop_effect);
    xcb_window_t target_at(int x, int y) const;

    display& display_;
    const connection& connection_;

    struct {  // a drag over one of our windows
        xcb_window_t source = XCB_WINDOW_NONE, target = XCB_WINDOW_NONE;
        HWND window = nullptr;
        gui::drop_effect wanted = gui::drop_effect::none, answer = gui::drop_effect::none;
    } over_;

    struct drag {  // a drag from one of our windows
        HWND from = nullptr;
        xcb_window_t source = XCB_WINDOW_NONE, target = XCB_WINDOW_NONE;
        std::uint32_t version = 0;  // of the protocol, as the target supports it
        std::uint32_t place = 0;    // x and y, 16 bits each
        gui::drop_effect wanted = gui::drop_effect::move, answer = gui::drop_effect::none;
        bool waits = false, is_released = false, is_dropped = false;
        loop::clock::time_point patience{};
    } own_;
    std::uint32_t looks_ = 0;  // counts drags, so that timers of an earlier drag end
};

}  // namespace x11
