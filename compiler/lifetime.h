// What happens when an object of a class is made, and at its end.
#pragma once

#include "declare.h"

namespace quillon {

// Nothing in the machine fires the events `constructor` and `destructor` of an object without a window: its
// scripts for `create` and `destroy` do. A class that has a script for one of the former gets the script that
// fires it, unless it has or inherits one. These have no source.
std::vector<const routine*> implied_scripts(unit& unit, const declared_class& made);

// The library of a native type makes what stands behind each object, and ends it: `create` and `destroy` are
// its routines, declared behind the methods of the type. The source may have the scripts for them that other
// types need; they are left out.
std::vector<const routine*> routines_of_library(unit& unit, const declared_class& made);
bool is_of_library(const type_declaration& type, const routine& script);

// Tells when making a structure would never end, since one of its fields comes with another of its kind.
void check_contents(unit& unit, const declared_class& made);

}  // namespace quillon
