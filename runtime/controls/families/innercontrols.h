// User objects and tabs hold controls, whose messages must also reach the window around them.
#pragma once

#include "controls/controls.h"
#include "gui/keys.h"

// Passes notifications and questions of an inner control to the holder's parent, and returns its answer.
// Returns nothing for other messages.
inline std::optional<LRESULT> hand_on(const FN_CTLDATA& holder, std::uint32_t message, WPARAM wparam,
                                      LPARAM lparam) {
    switch (message) {
        case WM_KEYDOWN:
            if (GetFocus() == holder.window) return {};
            break;
        case WM_HSCROLL:
        case WM_VSCROLL:
            if (!lparam) return {};
            break;
        case WM_COMMAND:
        case WM_NOTIFY:
        case WM_DRAWITEM:
        case WM_MEASUREITEM:
        case WM_SYSKEYDOWN: break;
        default: return {};
    }
    return SendMessageW(GetParent(holder.window), message, wparam, lparam);
}
