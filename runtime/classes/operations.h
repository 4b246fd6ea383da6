// Writes gridlet.def, which lists functions and events for both sides of include/gridlet.h.
#pragma once

#include "reader.h"

namespace classes {

// Functions that take or give more than numbers and texts are left out: include/gridlet.h declares these
// itself.
std::string gridlet_list(const declarations& all);

}  // namespace classes
