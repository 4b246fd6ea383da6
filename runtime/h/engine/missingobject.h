// The error for a null object reference. Its message names the expression that was null.
#pragma once

#include "engine/engine.h"

namespace engine {

// Passed as `operand` for the object whose field the running instruction assigns to.
inline constexpr std::uint32_t assigned_object = 0;

// Raises the error and returns what rt_error does. `operand` is the place of the null object among the
// operands of the running instruction, 1 for the topmost. Its name in the script is only looked up here.
std::uint32_t raise_missing_object(COB_THIS* session, std::uint32_t operand);

}  // namespace engine
