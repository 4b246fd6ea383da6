// Declares the functions and events of a class, as prototypes and scripts.
#pragma once

#include "declare.h"
#include "scope.h"

namespace quillon {

// An event that the type declares has its script elsewhere. Null for a routine without one.
void declare_routine(unit& unit, name_scope& scope, declared_class& made, const routine& source,
                     const routine* script);

}  // namespace quillon
