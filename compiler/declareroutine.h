// Declares the functions and events of a class, as prototypes and scripts.
#pragma once

#include "declare.h"
#include "scope.h"

namespace quillon {

// `script` is null for a routine without one. An event that the type declares has its script elsewhere.
void declare_routine(unit& unit, name_scope& scope, declared_class& made, const routine& source,
                     const routine* script);

}  // namespace quillon
