#include "gui/controls/scrolling.h"

#include <algorithm>

#include "gui/window/parts.h"

namespace gui {

void tell_bar(HWND window, int bar, std::int64_t length, std::int64_t page, std::int64_t position,
              bool stays) {
    const part* const found = part_of(window);
    if (!found || !(found->wanted_bars & (bar == SB_VERT ? WS_VSCROLL : WS_HSCROLL))) return;
    const auto number = [](std::int64_t value) {
        return static_cast<std::int32_t>(std::clamp<std::int64_t>(value, 0, INT32_MAX));
    };
    const SCROLLINFO info{sizeof info,
                          SIF_RANGE | SIF_PAGE | SIF_POS | (stays ? SIF_DISABLENOSCROLL : 0),
                          0,
                          number(length - 1),
                          static_cast<std::uint32_t>(number(std::max<std::int64_t>(page, 1))),
                          number(position),
                          0};
    SetScrollInfo(window, bar, &info, true);
}

draw::size room_of_bars(HWND window) {
    const auto style = static_cast<std::uint32_t>(GetWindowLongPtrW(window, GWL_STYLE));
    return {style & WS_VSCROLL ? GetSystemMetrics(SM_CXVSCROLL) : 0,
            style & WS_HSCROLL ? GetSystemMetrics(SM_CYHSCROLL) : 0};
}

std::optional<std::int64_t> scrolled(std::uintptr_t what, std::int64_t position, std::int64_t line,
                                     std::int64_t page) {
    switch (what & 0xFFFF) {
        case SB_LINEUP: return position - line;
        case SB_LINEDOWN: return position + line;
        case SB_PAGEUP: return position - page;
        case SB_PAGEDOWN: return position + page;
        case SB_THUMBPOSITION:
        case SB_THUMBTRACK: return static_cast<std::int64_t>(what >> 16);
        case SB_TOP: return 0;
        case SB_BOTTOM: return INT32_MAX;
        default: return std::nullopt;
    }
}

}  // namespace gui
