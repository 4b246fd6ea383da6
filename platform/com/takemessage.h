// Taking single messages out of a queue whose other messages stay.
#pragma once

#include <optional>

#include "win/message.h"

namespace com {

// Takes the next message with a number from `first` to `last`, of this window or, if it is null, of any.
// WM_QUIT passes every filter, and stays in the queue.
inline std::optional<MSG> take_message(HWND window, std::uint32_t first, std::uint32_t last) {
    MSG message;
    if (!PeekMessageW(&message, window, first, last, PM_NOREMOVE) || message.message == WM_QUIT)
        return std::nullopt;
    if (!PeekMessageW(&message, window, first, last, PM_REMOVE)) return std::nullopt;
    if (message.message != WM_QUIT) return message;
    PostQuitMessage(static_cast<int>(message.wParam));
    return std::nullopt;
}

}  // namespace com
