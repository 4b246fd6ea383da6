// Names operands of the running instruction as scripts do, for error messages.
#pragma once

#include <string>

#include "engine/engine.h"

namespace engine {

// Returns the expression that the operand comes from, as in "order.lines[row].article()"; empty when a part
// has no name. The topmost operand is 1; 0 stands for the object whose field the instruction assigns to.
std::u16string name_of_operand(COB_THIS* session, std::uint32_t from_top);

}  // namespace engine
