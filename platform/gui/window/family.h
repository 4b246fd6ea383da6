// Windows that belong to each other come to the front together, each above its owner.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "gui/window.h"

namespace gui {

// Returns the family of `window` in the order in which it is raised. `window` and its owners rise last among
// their siblings. `owner_of` is asked once for each of `lowest_first`, and for the window's owners.
std::vector<HWND> family_of(HWND window, std::span<const HWND> lowest_first,
                            const std::function<HWND(HWND)>& owner_of);

}  // namespace gui
