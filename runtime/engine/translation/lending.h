// Arguments that need no copy.
//
// A routine owns what it is given by value, so its callers copy arrays, structures and texts. Many routines
// only look at them: they change nothing but their own variables, and call nothing but functions that
// compute. For such a one the copying instructions of a call are switched off when the call is linked, and
// the parameter is lent, as a read-only one is.
#pragma once

#include "translation.h"
#include "verify.h"

namespace engine {

// Bit i: parameter i stays as it is, and so does all that the routine did not make itself.
std::uint64_t lendable_parameters(COB_THIS* session, const rt_translation& routine, const code_shape& shape);

// Every copying instruction has its distance from the call in b.
void lend_arguments(const rt_translation& caller, const rt_instruction* call, std::int32_t first_argument,
                    const rt_translation& routine);
// The call will lead elsewhere from now on. Its arguments are complete.
void take_back_arguments(COB_THIS* session, frame* at, const rt_instruction* call);

// An array for the operand at c, unless a is set; and a text that shares its variable's (see join_texts).
step copy_array, lend_text;

}  // namespace engine
