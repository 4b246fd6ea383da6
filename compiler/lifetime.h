// What happens when an object of a class is made, and at its end.
#pragma once

#include "declare.h"

namespace quillon {

// An object without a window gets its events `constructor` and `destructor` from its scripts for `create` and
// `destroy`, not from the engine. When the class handles such an event, but neither has nor inherits the
// script that fires it, returns that script, which has no source.
std::vector<const routine*> implied_scripts(unit& unit, const declared_class& made);

// Returns `create` and `destroy` of a native type, which its library implements. They are declared behind the
// methods of the type. Scripts for them in the source, as other types need them, are left out.
std::vector<const routine*> routines_of_library(unit& unit, const declared_class& made);
bool is_of_library(const type_declaration& type, const routine& script);

// Reports a structure that contains another of its kind, so that creating it would never end.
void check_contents(unit& unit, const declared_class& made);

}  // namespace quillon
