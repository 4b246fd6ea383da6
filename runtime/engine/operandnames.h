// What scripts call the operands of the running instruction.
#pragma once

#include <string>

#include "engine/engine.h"

namespace engine {

// The expression that the operand comes from, as in "order.lines[row].article()". The topmost operand is 1;
// missingobject.h has another one.
// Empty when not all of it has a name.
std::u16string name_of_operand(COB_THIS* session, std::uint32_t from_top);

}  // namespace engine
