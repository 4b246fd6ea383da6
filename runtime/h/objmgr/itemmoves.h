#pragma once

#include "objmgr/arrays.h"

namespace values {

// Does what a loop does that gives each of `count` items, from `first` on, the value of the next one, or with
// `go_down` of the one before. Returns false, and does nothing, when that might run a script or be noticed.
// Whoever shares the value of the first item must not need it any more.
bool shift_items(COB_THIS* session, ob_array& array, std::uint32_t first, std::uint32_t count, bool go_down);

}  // namespace values
