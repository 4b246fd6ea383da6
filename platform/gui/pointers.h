// The pointer over all windows of this thread at once, also while the thread is busy, until it handles the
// pointer's next move. What windows show otherwise is `set_pointer` of window.h.
#pragma once

#include <functional>
#include <memory>

#include "gui/window.h"

namespace gui {

void show_pointer_now(int stock);
void show_pointer_now(std::shared_ptr<const draw::picture> picture, draw::point hot_spot);

// Gives the window the pointer back that it has now, whether the program has chosen it or the control.
std::function<void()> keep_pointer(HWND window);

// When the button was pressed whose message is in hand, which may have waited.
std::uint32_t time_of_press();

// At once, or after the pointer's button has been released: for what would move other things away from under
// it, so that the click would be lost. It is dropped with the window.
void after_press(HWND window, std::function<void()> call);

// For what opens, perhaps below a pointer that rests there: that marks nothing until people move it.
class opened_pointer {
  public:
    opened_pointer();
    draw::point place() const { return place_; }  // on the screen
    bool has_moved() const { return has_moved_; }
    bool moves_to(draw::point on_screen);  // false where it has been all the time
    void press(draw::point on_screen);

  private:
    draw::point place_;
    bool has_moved_ = false;
};

}  // namespace gui
