// What fields drop down: a window above all others that is never active.
//
// It is open until people have chosen something there, or its field has lost the focus. It holds the pointer,
// so that a press elsewhere can close it.
#pragma once

#include "gui/pointers.h"

namespace gui {

// Below the field, at its left or its right end, or above it when there is no room. It stays on the screen.
draw::rectangle dropped_place(const draw::rectangle& field_on_screen, draw::size wanted, bool at_right);

// The control that a field drops down is one of these, too. A press elsewhere closes it and then does what it
// does there, except on the button that has opened it.
class dropped_window {
  public:
    virtual HWND opener() const = 0;
    virtual void show_there() = 0;  // where its field is now
    virtual void leave() = 0;       // it closes without a choice: people go on elsewhere
    // What people have marked there by key is needed now, such as for a command.
    virtual void take_marked() { leave(); }

  protected:
    ~dropped_window() = default;
};

class dropping_field {
  public:
    virtual HWND dropped() const = 0;  // null while nothing is open

  protected:
    ~dropping_field() = default;
};

void close_dropped(HWND left);        // by the focus
void follow_moved_field(HWND moved);  // or what is around it
void leave_dropped(HWND field);
void take_marked(HWND focus);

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
