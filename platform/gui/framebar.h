// A bar between the frame of a window and its inner area, over the whole width: a menu bar. The window's
// procedure gets the messages of the pointer first, as HTMENU; what it passes on comes here, and so do the
// menu key and letters pressed with Alt that no control has taken.
#pragma once

#include <memory>

#include "draw/painter.h"
#include "gui/window.h"

namespace gui {

class frame_bar {
  public:
    virtual ~frame_bar() = default;

    virtual int height(int width) = 0;
    virtual void paint(draw::painter& on, const draw::rectangle& area) = 0;
    // Places count from the bar's corner.
    virtual void point_at(draw::point place) = 0;
    virtual void leave() = 0;
    virtual void press(draw::point place) = 0;
    virtual bool press_key(char16_t letter) = 0;  // 0: the menu key alone; false when no item has this letter
};

// Null removes the bar. The inner area gets the rest of the room. Only on the window's thread.
void set_frame_bar(HWND window, std::shared_ptr<frame_bar> bar);
draw::rectangle frame_bar_area(HWND window);  // on the screen
void invalidate_frame_bar(HWND window);

}  // namespace gui
