// Declares the functions and events of a class, as prototypes and scripts.
#pragma once

#include "declare.h"
#include "scope.h"

namespace quillon {

// `source` declares the routine, and `script` has its code. They differ for an event that the type declares,
// since its script stands behind the type. `script` is null for a routine without one.
void declare_routine(unit& unit, name_scope& scope, declared_class& made, const routine& source,
                     const routine* script);

}  // namespace quillon
