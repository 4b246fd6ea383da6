// Scroll bars of controls that scroll by themselves.
#pragma once

#include <cstdint>
#include <optional>

#include "gui/window.h"

namespace gui {

// Sets a scroll bar to the part of the length that is in view. If the program wants the bar, it shows when
// there is something to scroll, or always with `stays`.
void tell_bar(HWND window, int bar, std::int64_t length, std::int64_t page, std::int64_t position,
              bool stays = false);

// Returns the room that the scroll bars take now.
draw::size room_of_bars(HWND window);

// Returns where a WM_HSCROLL or WM_VSCROLL leads, which may be beyond the ends.
std::optional<std::int64_t> scrolled(std::uintptr_t what, std::int64_t position, std::int64_t line,
                                     std::int64_t page);

}  // namespace gui
