// gridlet.def, from which both sides of include/gridlet.h make what they say of each function and event.
#pragma once

#include <set>

#include "reader.h"

namespace classes {

// Functions that are not built yet are left out, and so are those that take or give more than numbers and
// texts: include/gridlet.h declares these itself.
std::string gridlet_list(const declarations& all, const std::set<std::string>& unbuilt);

}  // namespace classes
