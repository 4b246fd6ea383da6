// A null object reference whose message names the expression that gave none.
#pragma once

#include "engine/engine.h"

namespace engine {

// In place of an operand: the object whose field the running instruction assigns to.
inline constexpr std::uint32_t assigned_object = 0;

// As rt_error. The running instruction needs an object in the operand, which is counted from the top: 1 is
// the topmost. What it is called in the script is only found out here.
std::uint32_t raise_missing_object(COB_THIS* session, std::uint32_t operand);

}  // namespace engine
