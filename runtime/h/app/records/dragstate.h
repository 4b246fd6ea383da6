// What a session keeps while the user drags a control, attached to its windows (dragging.cpp).
#pragma once

#include <functional>
#include <memory>

#include "draw/geometry.h"
#include "gui/window.h"

namespace app {

struct drag_state {
    HWND dragged = nullptr;
    HWND target = nullptr;  // the control under the pointer, which was last notified
    std::function<void()> give_pointer_back = [] {};  // restores the pointer shape of the dragged control
    bool drops = false;
    // The control under the pressed button. It is dragged when the pointer moves away from `begin`.
    HWND pressed = nullptr;
    POINT begin{};  // where the pointer was pressed, on the screen
    // The outline's first place on the screen; empty when the pointer has a picture.
    draw::rectangle outlined;
    HWND outlined_in = nullptr;  // the top-level window that shows the outline
    std::unique_ptr<gui::overlay> outline;
};

}  // namespace app
