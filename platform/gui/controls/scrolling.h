// Scroll bars of controls that scroll by themselves.
#pragma once

#include <cstdint>
#include <optional>

#include "gui/window.h"

namespace gui {

// Shows how much of the length is in view. A bar that the program wants comes when there is something to
// scroll, or always stays.
void tell_bar(HWND window, int bar, std::int64_t length, std::int64_t page, std::int64_t position,
              bool stays = false);

// How much of the control the bars take that show now.
draw::size room_of_bars(HWND window);

// Returns where a WM_HSCROLL or WM_VSCROLL leads, which may be beyond the ends.
std::optional<std::int64_t> scrolled(std::uintptr_t what, std::int64_t position, std::int64_t line,
                                     std::int64_t page);

}  // namespace gui
