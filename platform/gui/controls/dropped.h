// What fields drop down: a window above all others that is never active. It holds the pointer while it is
// open, so that a press elsewhere can close it.
#pragma once

#include "gui/pointers.h"

namespace gui {

// Below the field, at its left or its right end, or above it when there is no room. It stays on the screen.
draw::rectangle dropped_place(const draw::rectangle& field_on_screen, draw::size wanted, bool at_right);

// It is one of these, too: a press elsewhere closes it, and is then for whatever is there. One on the button
// that has opened it does no more.
class dropped_window {
  public:
    virtual HWND opener() const = 0;
    virtual void leave_by_press() = 0;

  protected:
    ~dropped_window() = default;
};

// A field that opens one. When its program disables or hides it for a moment, that closes; afterwards people
// go on where they were.
class dropping_field {
  public:
    virtual void drop_again() = 0;

  protected:
    ~dropping_field() = default;
};

// A field of which only a part opens something.
class field_with_button {
  public:
    virtual draw::rectangle drop_button() const = 0;

  protected:
    ~field_with_button() = default;
};

class pointer_hold {
  public:
    void take(HWND dropped);  // as it opens
    // At a move over its inner area: whether it marks what is there.
    bool marks(HWND dropped, draw::point place);
    // At a press beside the inner area. A scroll bar of the window takes the pointer until it is let go;
    // false for all else, which closes the window.
    bool press_beside(HWND dropped, draw::point place);
    // At WM_CAPTURECHANGED. False when the pointer has been lost to another window, the new one.
    bool take_back(HWND dropped, std::intptr_t holder);

  private:
    opened_pointer pointer_;
    bool scrolls_ = false;
};

}  // namespace gui
