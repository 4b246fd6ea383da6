// gridlet.def, from which both sides of include/gridlet.h make what they say of each function and event.
#pragma once

#include "reader.h"

namespace classes {

// Functions that take or give more than numbers and texts are left out: include/gridlet.h declares these
// itself.
std::string gridlet_list(const declarations& all);

}  // namespace classes
