// Arguments that are lent instead of copied.
//
// A routine owns what it gets by value, so its callers copy arrays, structures and texts. When the routine
// only reads a parameter, the instruction that copies the argument is switched off as the call is linked, and
// the parameter is lent, as a read-only one is.
//
// What is lent must stay as it is until the routine ends. Texts and dates do: code that replaces one leaves
// the former value to the argument (note_shared_operands in calls.h). Arrays and structures are lent to a
// routine that changes only its own variables and calls only functions that compute. Other routines are lent
// only variables of the caller that no other code can reach, such as the list that a recursive sort passes
// on. Of any other array they get one that borrows the items, until these are written to (lentitems.cpp).
#pragma once

#include "../translation.h"
#include "../verify.h"

namespace engine {

// Returns the parameters that are declared read-only, as bits. What they stand for may change.
std::uint64_t read_only_parameters(COB_THIS* session, const rt_translation& routine);
lendable lendable_parameters(COB_THIS* session, const rt_translation& routine, const code_shape& shape);

// Switches off the instructions that copy arguments which the routine can be lent. These have their distance
// from the call in b, negative when they copy a variable that only the caller can reach. `object`: whose
// method is called.
void lend_arguments(frame* caller, const rt_instruction* call, std::int32_t first_argument,
                    const rt_translation& routine, const OB_OBJECT* object = nullptr);
// Switches the copying of arguments on again, as the call may lead elsewhere, and copies what is lent now.
void take_back_arguments(COB_THIS* session, frame* at, const rt_instruction* call);

// In a of a copying instruction: lends the argument. For copy_structure a is the number of holders up to
// which it doesn't copy, and no structure has more than this.
inline constexpr std::int32_t lent = INT32_MAX;
// In a of an instruction that copies an array: the copy may borrow the items.
inline constexpr std::int32_t borrowed = lent - 1;

// Copies the array of the operand at c, unless a says that it is lent.
step copy_array;
// Copies a bounded array for a parameter without bounds. If it is lent, the new array shows its items.
step drop_bounds;
// Lends a text or a date, in place of join_texts or copy_moment. All three have their step in `bits`, too,
// since machine code may take its place.
step lend_text;

// Leaves the record's text, which is about to be replaced, to the argument that was lent it; the record gets
// the empty text. False when the text is shared in other ways, too.
bool leave_text_to_argument(COB_THIS* session, const frame* at, value_record& record);

}  // namespace engine
