// User objects and tabs hold other controls, whose window hears of them all the same.
#pragma once

#include "controls/controls.h"
#include "gui/keys.h"

// What a control inside tells or asks goes on to the holder's own parent, which answers. Nothing for other
// messages.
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
