// What a session keeps while the user drags a control, attached to its windows (dragging.cpp).
#pragma once

#include <functional>
#include <memory>

#include "draw/geometry.h"
#include "gui/window.h"

namespace app {

struct drag_state {
    HWND dragged = nullptr;
    HWND target = nullptr;                            // that was told last
    std::function<void()> give_pointer_back = [] {};  // to what is dragged
    bool drops = false;
    HWND pressed = nullptr;      // to be dragged when the pointer moves, from `begin`
    POINT begin{};               // of the pointer, on the screen
    draw::rectangle outlined;    // likewise, when it began; empty when the pointer has a picture
    HWND outlined_in = nullptr;  // the top-level window that shows it
    std::unique_ptr<gui::overlay> outline;
};

}  // namespace app
