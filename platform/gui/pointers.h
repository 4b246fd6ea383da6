// Sets the pointer's shape over all windows of this thread at once, also while the thread is busy, until it
// handles the pointer's next move. For a lasting shape of one window see `set_pointer` of window.h.
#pragma once

#include <functional>
#include <memory>

#include "gui/window.h"

namespace gui {

void show_pointer_now(int stock);
void show_pointer_now(std::shared_ptr<const draw::picture> picture, draw::point hot_spot);

// Returns a function that restores the window's present pointer shape, set by the program or the control.
std::function<void()> keep_pointer(HWND window);

// Returns the time of the press whose message is being handled, which may have waited in the queue;
// without a press, the present time.
std::uint32_t time_of_press();

// Runs a call at once, or after the pointer's button was released: for changes that would move a control away
// from under the pointer, so that the click would be lost. The call is dropped with the window.
void after_press(HWND window, std::function<void()> call);

// For menus and lists that open, perhaps below the pointer: a resting pointer marks no item.
class opened_pointer {
  public:
    opened_pointer();
    draw::point place() const { return place_; }  // on the screen
    bool has_moved() const { return has_moved_; }
    bool moves_to(draw::point on_screen);  // false unless the pointer has moved
    void press(draw::point on_screen);

  private:
    draw::point place_;
    bool has_moved_ = false;
};

}  // namespace gui
