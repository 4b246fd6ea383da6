// Steps that call and return.
//
// The instruction that a frame keeps has: a, the number of arguments; b, the distance of the new frame; c,
// the place of the first argument or of the object, and then of the result. In calls of objects it stands
// second and runs nothing; the first has: a, the place of the object; c, the slot of the method.
#pragma once

#include "translation.h"

namespace engine {

// Finds the routine and becomes one of the others.
step call_first;
// A script of numbers; another script; whatever else, through the handlers of all opcodes of the call.
step call_function, call_script, call_exactly;
// The same for system functions. b: the class's slot, c: the place of the result.
step call_system_first, call_system;
// An object's method. While all objects are of one class, that stands in the instruction.
step call_method_first, call_method, call_any_method;

// a: the result, with its flags.
step return_inline, return_cell, return_whole;
// It stands in the instruction. a: type, b: flags.
step return_constant;
step return_nothing;

// Gives the variables behind the parameters their first values.
step open_variables;

}  // namespace engine
