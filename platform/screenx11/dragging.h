// Dragging between programs, by the protocol XDND: the two programs send each other messages, and the data
// are a selection like the clipboard's.
//
// Each place of the pointer wants an answer at once, and a window's thread may be busy. So windows are asked,
// the program that drags gets their last answer, and a better one when it has come.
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

    // On the display's thread.
    bool take(const toplevel&, const xcb_client_message_event_t&);  // false: about something else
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

    struct {  // dragged over a window of ours
        xcb_window_t source = XCB_WINDOW_NONE, target = XCB_WINDOW_NONE;
        HWND window = nullptr;
        gui::drop_effect wanted = gui::drop_effect::none, answer = gui::drop_effect::none;
    } over_;

    struct drag {  // from a window of ours
        HWND from = nullptr;
        xcb_window_t source = XCB_WINDOW_NONE, target = XCB_WINDOW_NONE;
        std::uint32_t version = 0;  // of the protocol, as the target knows it
        std::uint32_t place = 0;    // two numbers of 16 bits
        gui::drop_effect wanted = gui::drop_effect::move, answer = gui::drop_effect::none;
        bool waits = false, is_released = false, is_dropped = false;
        loop::clock::time_point patience{};
    } own_;
    std::uint32_t looks_ = 0;  // counts drags, so that the looks of an earlier one end
};

}  // namespace x11
