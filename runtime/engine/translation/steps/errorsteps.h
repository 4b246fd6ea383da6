// Steps that throw and catch objects, and the place in the sources that runtime errors name.
#pragma once

#include "../translation.h"

namespace engine {

// Throws the whole operand at a; b: the line. The instruction behind tells where the p-code goes on.
step throw_object;
// a and b: where the catch and the finally block begin, in bytes.
step begin_try, end_try;
// Puts the caught object into the variable at a if its class is b (objectsteps.h). To c: whether it did.
step catch_object;

std::int32_t line_of(const rt_translation& code, const rt_instruction& ip);
// Returns the names of the routine and the line for an error that is made or thrown there. They are lasting
// texts (lastingtexts.h); null when there is no memory.
const rt_error_record* place_of_error(COB_THIS* session, std::int32_t line, const frame* at);

}  // namespace engine
