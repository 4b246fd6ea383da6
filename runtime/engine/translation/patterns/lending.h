// Arguments that need no copy.
//
// A routine owns what it is given by value, so its callers copy arrays, structures and texts. Many routines
// only look at them. For such a one the copying instructions of a call are switched off when the call is
// linked, and the parameter is lent, as a read-only one is.
//
// What is lent must stay as it is until the routine ends. A text or a date does, wherever it comes from: code
// that replaces it leaves the former one to the argument (note_shared_operands in calls.h). As to the rest, a
// routine that changes nothing but its own variables, and calls nothing but functions that compute, is lent
// anything. Others are lent only variables of the calling routine that no other code can reach, such as the
// list that a sort hands on to itself. Of any other array they get one that borrows the items, until they are
// written to (lentitems.cpp).
#pragma once

#include "../translation.h"
#include "../verify.h"

namespace engine {

// Bit i: parameter i is declared read-only, so what it stands for may change.
std::uint64_t read_only_parameters(COB_THIS* session, const rt_translation& routine);
lendable lendable_parameters(COB_THIS* session, const rt_translation& routine, const code_shape& shape);

// Every copying instruction has its distance from the call in b, negative when it copies a variable of the
// caller's own. The object is that of a method.
void lend_arguments(frame* caller, const rt_instruction* call, std::int32_t first_argument,
                    const rt_translation& routine, const OB_OBJECT* object = nullptr);
// The call will lead elsewhere from now on. Its arguments are complete.
void take_back_arguments(COB_THIS* session, frame* at, const rt_instruction* call);

// In a of an instruction that copies: how many may hold a structure that needs no copy.
inline constexpr std::int32_t lent = INT32_MAX;
// The same of one that copies an array: the copy may borrow the items.
inline constexpr std::int32_t borrowed = lent - 1;

// An array for the operand at c, unless a is set.
step copy_array;
// The same for a bounded array that is given where one without bounds is wanted. When it is lent, an array
// without bounds shows its items.
step drop_bounds;
// In place of join_texts or copy_moment, when the operand shares what its variable has. Each of the three has
// its step in `bits`, too, since machine code may stand in its place.
step lend_text;

// The text of the record is about to be replaced, and routines that are not complete were lent it: one of
// their arguments keeps it as its own, and the record has the empty text. False when that is not all.
bool leave_text_to_argument(COB_THIS* session, const frame* at, value_record& record);

}  // namespace engine
