// Computing with values whose type is only known at run time.
//
// The result may be the first operand's slot; numbers that need a cell lie in the slot's own. Operands that
// own a text, blob, date or time are used up, whatever the outcome, and null afterwards; arrays and objects
// stay the caller's. The functions return 1 when the operation is done, else what raising the error returned.
// Some operations have no meaning for their operands, but raise no error, and leave the result's slot alone:
// mod, min and max of what is no number, and the order of booleans.
#pragma once

#include <optional>

#include "objmgr/session.h"

namespace values {

// Whether a variable takes values of every type, whatever it holds now.
inline bool takes_any(const value_record& variable) {
    return variable.flags & value_flag::takes_any || variable.is_any();
}
bool is_enumerated(const value_record& value);
// Whether the value is an item of a program's own enumeration and carries its handle, as in an any.
bool tells_class(const value_record& value);
// Returns the value's simple type, or its class in the group that declares it. If the value does not carry
// its class, its type is one of the given group, or else of the current one.
ob_class_hndl class_in_any(COB_THIS* session, const value_record& value, std::uint16_t group_id = no_index);
// Writes the handle of its enumeration into an item. Other values stay as they are.
void name_enumeration(COB_THIS* session, value_record& value, std::uint16_t group_id = no_index);
const char16_t* type_name(COB_THIS* session, const value_record& value);

// Adds, subtracts, multiplies or divides two numbers (numbers.h). Returns false, and does nothing, for other
// types, null, and what raises an error.
template <typename Operation>
bool compute_quietly(COB_THIS* session, expr_stack_slot* result, const value_record& a,
                     const value_record& b);

// How two values stand to each other; apart: unequal, neither comes first.
enum any_order : unsigned { below = 1, same = 2, above = 4, apart = 8 };
// Whether two values stand in one of these orders. Returns nothing for null, structures, arrays and errors.
std::optional<bool> compare_quietly(COB_THIS* session, const value_record& a, const value_record& b,
                                    unsigned orders);

}  // namespace values

std::uint32_t ot_add_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_sub_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_mul_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_div_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_pow_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_mod_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_min_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_max_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_neg_any(COB_THIS* session, expr_stack_slot* result, value_record* a);
std::uint32_t ot_abs_any(COB_THIS* session, expr_stack_slot* result, value_record* a);
std::uint32_t ot_ceiling_any(COB_THIS* session, expr_stack_slot* result, value_record* a);
std::uint32_t ot_incr_any(COB_THIS* session, expr_stack_slot* slot);
std::uint32_t ot_decr_any(COB_THIS* session, expr_stack_slot* slot);
// Returns the type for computing with two number types; any gives way to the other. 0 if one is no number.
OV_EXPORT std::uint16_t ot_math_type_convert(std::uint16_t a, std::uint16_t b);

std::uint32_t ot_eq_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_ne_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_gt_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_lt_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_ge_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_le_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_and_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_or_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b);
std::uint32_t ot_not_any(COB_THIS* session, expr_stack_slot* result, value_record* a);
