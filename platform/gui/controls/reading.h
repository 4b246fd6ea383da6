// Controls with columns, levels or days work as if all of them were read from left to right. In a mirrored
// window (WS_EX_LAYOUTRTL) a `reading` turns around what they paint and tell, and where the pointer is.
#pragma once

#include "draw/text.h"
#include "gui/keys.h"
#include "gui/window.h"

namespace gui {

class reading {
  public:
    explicit reading(HWND window) {
        RECT area{};
        if (!(style_of(window).extended_style & WS_EX_LAYOUTRTL) || !GetClientRect(window, &area)) return;
        from_right_ = true;
        width_ = area.right;
    }
    bool from_right() const { return from_right_; }

    // Converts to what the user sees, and back.
    draw::rectangle operator()(const draw::rectangle& place) const {
        return from_right_
                   ? draw::rectangle{width_ - place.right, place.top, width_ - place.left, place.bottom}
                   : place;
    }
    draw::point operator()(draw::point place) const {
        return from_right_ ? draw::point{width_ - 1 - place.x, place.y} : place;
    }
    draw::text_options operator()(draw::text_options options) const {
        if (!from_right_) return options;
        if (options.across == draw::align::left)
            options.across = draw::align::right;
        else if (options.across == draw::align::right)
            options.across = draw::align::left;
        options.right_to_left = true;
        return options;
    }
    // Swaps the left and the right arrow key.
    std::uintptr_t operator()(std::uintptr_t key) const {
        if (!from_right_ || (key != VK_LEFT && key != VK_RIGHT)) return key;
        return key == VK_LEFT ? VK_RIGHT : VK_LEFT;
    }

  private:
    bool from_right_ = false;
    int width_ = 0;
};

}  // namespace gui
