// Steps that throw and catch objects, and what they tell runtime errors of their place.
#pragma once

#include "translation.h"

namespace engine {

// The whole operand at a. The instruction behind runs nothing: it stands behind the opcode.
step throw_object;
// a and b: where the catch and the finally block begin, in bytes.
step begin_try, end_try;
// To c: whether the caught object is of the class of the variable at a, which then gets it. bits: the last
// class of which that was so.
step catch_object;

// Where the instruction stands, for an error that is made or thrown there.
const rt_error_record& place_of_error(COB_THIS* session, const rt_instruction* ip, const frame* at);

}  // namespace engine
