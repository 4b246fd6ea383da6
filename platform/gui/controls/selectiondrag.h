// A selection that grows while a button of the pointer is held. Beyond the edge it goes on by itself, so that
// the control scrolls.
#pragma once

#include "gui/controls/common.h"

namespace gui {

class selection_drag {
  public:
    void begin(draw::point place) {
        pointer_ = place;
        goes_on_ = true;
    }
    draw::point pointer() const { return pointer_; }

    // Takes the control's messages of the pointer and one timer; false for all others. `grow` gets the
    // place that the selection is to reach, and may destroy the control.
    template <typename Grow>
    bool answer(HWND window, const draw::rectangle& area, std::uint32_t number, std::uintptr_t first,
                std::intptr_t second, const Grow& grow) {
        constexpr std::uintptr_t timer = 0xBF0E;
        constexpr std::uint32_t step_time = 50;
        switch (number) {
            case WM_MOUSEMOVE:
                if (!goes_on_) return true;
                pointer_ = place_in(second);
                if (!area.contains(pointer_)) SetTimer(window, timer, step_time, nullptr);
                grow(pointer_);
                return true;
            case WM_TIMER:
                if (first != timer) return false;
                if (goes_on_ && !area.contains(pointer_))
                    grow(pointer_);
                else
                    KillTimer(window, timer);
                return true;
            case WM_LBUTTONUP:
                if (goes_on_) ReleaseCapture();
                return true;
            case WM_CAPTURECHANGED: goes_on_ = false; return true;
            default: return false;
        }
    }

  private:
    draw::point pointer_;
    bool goes_on_ = false;
};

}  // namespace gui
