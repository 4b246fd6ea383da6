// Names operands of the running instruction as scripts do, for error messages.
#pragma once

#include <string>

#include "engine/engine.h"

namespace engine {

// Returns the expression that the operand comes from, as in "order.lines[row].article()"; empty when a part
// has no name. `from_top` is 1 for the topmost operand, or `assigned_object` (missingobject.h).
std::u16string name_of_operand(COB_THIS* session, std::uint32_t from_top);

}  // namespace engine
