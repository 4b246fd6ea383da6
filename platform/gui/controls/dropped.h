// Windows that fields drop down, such as lists and calendars. They lie above all others and are never active.
//
// Such a window is open until the user has chosen something there, or its field has lost the focus. It holds
// the pointer, so that a press elsewhere can close it.
#pragma once

#include "gui/pointers.h"

namespace gui {

// Returns where on the screen the dropped window belongs: below the field, or above when there is no room, at
// its left or right end.
draw::rectangle dropped_place(const draw::rectangle& field_on_screen, draw::size wanted, bool at_right);

// A control that a field drops down derives from this class, too. A press elsewhere closes it and then acts
// where it happens, except on the button that has opened it.
class dropped_window {
  public:
    virtual HWND opener() const = 0;
    virtual void show_there() = 0;  // below its field, which may have moved
    virtual void leave() = 0;       // closes; what the user has marked by key counts

  protected:
    ~dropped_window() = default;
};

class dropping_field {
  public:
    virtual HWND dropped() const = 0;  // null while nothing is open

  protected:
    ~dropping_field() = default;
};

void close_dropped(HWND left);        // `left` has lost the focus
void follow_moved_field(HWND moved);  // `moved` is the field or a window around it
void leave_dropped(HWND field);
bool has_dropped(HWND field);  // whether something is open; Enter and Escape then belong to it

// A field of which only a part opens something.
class field_with_button {
  public:
    virtual draw::rectangle drop_button() const = 0;

  protected:
    ~field_with_button() = default;
};

class pointer_hold {
  public:
    void take(HWND dropped);  // takes the pointer when the window opens
    // Whether a pointer at this place of the inner area marks what is there: only after it has moved.
    bool marks(HWND dropped, draw::point place);
    // Handles a press beside the inner area. On a scroll bar of the window, the bar has the pointer until it
    // is released. Returns false elsewhere: the caller closes the window.
    bool press_beside(HWND dropped, draw::point place);
    // Handles WM_CAPTURECHANGED. False when the pointer is lost, and not only released by a scroll bar.
    bool take_back(HWND dropped, std::intptr_t holder);

  private:
    opened_pointer pointer_;
    bool scrolls_ = false;
};

}  // namespace gui
