// Steps that throw and catch objects, and what they tell runtime errors of their place.
#pragma once

#include "../translation.h"

namespace engine {

// The whole operand at a; b: the line. The instruction behind runs nothing: it stands behind the opcode.
step throw_object;
// a and b: where the catch and the finally block begin, in bytes.
step begin_try, end_try;
// To c: whether the caught object is of the class b (objectsteps.h) of the variable at a, which then gets it.
step catch_object;

std::int32_t line_of(const rt_translation& code, const rt_instruction& ip);
// For an error that is made or thrown in this line. The names last; null when there is no memory for them.
const rt_error_record* place_of_error(COB_THIS* session, std::int32_t line, const frame* at);

}  // namespace engine
