// What happens when an object of a class is made, and at its end.
#pragma once

#include "declare.h"

namespace quillon {

// Nothing in the machine fires the events `constructor` and `destructor` of an object without a window: its
// scripts for `create` and `destroy` do. A class that has a script for one of the former gets the script that
// fires it, unless it has or inherits one. These have no source.
std::vector<const routine*> implied_scripts(unit& unit, const declared_class& made);

// Tells when making a structure would never end, since one of its fields comes with another of its kind.
void check_contents(unit& unit, const declared_class& made);

}  // namespace quillon
