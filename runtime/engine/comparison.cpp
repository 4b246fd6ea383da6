// Comparison opcodes, and those for `and` and `or` of type any: two operands of one type give a boolean.
#include "comparison.h"

#include "shr/text.h"
#include "values/any.h"
#include "values/moments.h"

namespace {

using namespace engine;

// Takes both operands off before it pushes, so the boolean lands where the left operand lay.
// Callers work out result and null first, because their references to the operands mean nothing
// afterwards.
std::int32_t finish(COB_THIS* session, bool result, bool null) {
    drop(session, 2);
    put_boolean(push(session), result, null);
    return go_on;
}

// Only the sign counts: compare_data relates the result to 0, so `less` holds for a negative one
// and `equal` for 0.
int order_texts(const void* a, const void* b) {
    return shr_text_compare(static_cast<const char16_t*>(a), static_cast<const char16_t*>(b));
}
// Wraps a typed order in the signature that compare_data takes, one function for each order.
template <std::int32_t order(const shr_datetime&, const shr_datetime&)>
int order_moments(const void* a, const void* b) {
    return order(*static_cast<const shr_datetime*>(a), *static_cast<const shr_datetime*>(b));
}
// Returns 0 when the blobs are equal, else 1.
int order_blobs(const void* a, const void* b) {
    // The lengths are tested first, so memcmp never reads beyond the shorter blob. The result
    // tells no direction, so blobs get opcodes for equality and inequality only.
    auto *left = static_cast<const ob_blob*>(a), *right = static_cast<const ob_blob*>(b);
    return left->length != right->length || std::memcmp(left->data, right->data, left->length) != 0;
}

// Two operand words say whether the data of the right and of the left operand is freed afterwards. A value
// without data counts as null.
template <typename Relation>
std::int32_t compare_data(COB_THIS* session, const std::uint16_t* ip,
                          int (*order)(const void*, const void*)) {
    expr_stack_slot &left = operand(session, 2), &right = operand(session, 1);
    const void *a = nullptr, *b = nullptr;
    // With a null on either side neither data pointer is fetched, and both stay null.
    if (!((left.value.flags | right.value.flags) & value_flag::null)) {
        a = ot_get_valptr(session, &left.value);
        b = ot_get_valptr(session, &right.value);
    }
    bool null = !a || !b;
    // Texts "a" and "b" with `less`: the order is negative, negative < 0 holds, the result is
    // true. With `greater` the same order gives false. The order is computed only if both pointers
    // are there.
    bool result = !null && Relation()(order(a, b), 0);
    // The operands are freed only now, because the order has read their data through a and b.
    if (ip[1]) free_value(session, right);
    if (ip[2]) free_value(session, left);
    return finish(session, result, null);
}

// Structures are compared by their fields, other objects by their identity.
std::int32_t compare_objects(COB_THIS* session, bool negated) {
    // Serves both eq_obinst and ne_obinst. When an operand is null, the result stays false for
    // both opcodes, and the null flag tells it from a real false.
    const value_record &left = operand(session, 2).value, &right = operand(session, 1).value;
    std::uint32_t null = (left.flags | right.flags) & value_flag::null;
    bool result = false;
    if (!null) {
        auto *a = left.pointer<OB_OBJECT>(), *b = right.pointer<OB_OBJECT>();
        // One autoinstantiated operand is enough to compare by fields.
        bool structures = (left.flags | right.flags) & value_flag::autoinstantiated;
        // `!= negated` turns the answer around for ne_obinst: equal objects give true != true,
        // which is false. ot_is_struct_eq gets the address of null, so finish must read null after
        // this call.
        result = (structures ? ot_is_struct_eq(session, a, b, &null) != 0 : a == b) != negated;
    }
    return finish(session, result, null);
}

// The operands' own null flags aren't looked at here; whether the result is null is left to what
// ot_is_array_eq writes into null.
std::int32_t compare_arrays(COB_THIS* session, bool negated) {
    std::uint32_t null = 0;
    bool result = ot_is_array_eq(session, operand(session, 2).value.pointer<ob_array>(),
                                 operand(session, 1).value.pointer<ob_array>(), &null);
    return finish(session, result != negated, null);
}

// Equality of chars goes through COMPARE_EQUAL as for ints, but greater and less need the order of
// shr_string_compare. Null chars are compared too; the null flag then overrides the result.
template <typename Relation>
std::int32_t compare_chars(COB_THIS* session) {
    const value_record &left = operand(session, 2).value, &right = operand(session, 1).value;
    bool null = (left.flags | right.flags) & value_flag::null;
    return finish(session, Relation()(shr_string_compare(left.as_uint(), right.as_uint()), 0), null);
}

// Puts the operation's boolean in place of the left operand, and frees an array that the left operand owned.
// After an error the boolean is null, since a finally block may go on with it.
std::int32_t decide_any(COB_THIS* session, any_operation* operation) {
    // The result will lie in this slot, so the old value and its ownership are noted before
    // compute_any overwrites them.
    expr_stack_slot& left = operand(session, 2);
    value_record array = left.value;
    bool owns_array = array.is_array() && left.flags & expr_stack_slot::owns_value;
    std::int32_t status = compute_any(session, operation);
    // Freed after the operation, which still needs the array, and through the copy, since the slot
    // may hold the boolean by now.
    if (owns_array) ot_free_out_node(session, &array);
    // A boolean in the slot means that the operation delivered its result. Anything else is a
    // leftover operand, which the lines below replace.
    if (left.value.type == type_boolean && !left.value.is_array()) return status;
    // An array is left out, because an owned one was freed above and would be freed twice.
    if (!array.is_array()) objmgr::release_operand(session, left);
    put_boolean(left, false, true);
    give_up(left);
    return status;
}

}  // namespace

// Equality only. Bool, enum and char use it with type_int, so their values are compared as ints.
#define COMPARE_EQUAL(name, type)                               \
    OPCODE(eq_##name) { return compare<type, equal>(session); } \
    OPCODE(ne_##name) { return compare<type, unequal>(session); }
// Adds the four orderings for types whose numbers have a rank.
#define COMPARE_ALL(name, type)                                            \
    COMPARE_EQUAL(name, type)                                              \
    OPCODE(gt_##name) { return compare<type, greater>(session); }          \
    OPCODE(lt_##name) { return compare<type, less>(session); }             \
    OPCODE(ge_##name) { return compare<type, greater_or_equal>(session); } \
    OPCODE(le_##name) { return compare<type, less_or_equal>(session); }

// Each line makes six opcodes. The name goes into the opcode, while the type tells compare how to
// read the operands: eq_float reads type_real.
COMPARE_ALL(int, type_int)
COMPARE_ALL(uint, type_uint)
COMPARE_ALL(byte, type_byte)
COMPARE_ALL(long, type_long)
COMPARE_ALL(ulong, type_ulong)
COMPARE_ALL(longptr, type_longptr)
COMPARE_ALL(longlong, type_longlong)
COMPARE_ALL(float, type_real)
COMPARE_ALL(double, type_double)
COMPARE_ALL(dec, type_decimal)
COMPARE_EQUAL(bool, type_int)
COMPARE_EQUAL(enum, type_int)
COMPARE_EQUAL(char, type_int)

#define COMPARE_DATA_EQUAL(name, order)                                   \
    OPCODE(eq_##name) { return compare_data<equal>(session, ip, order); } \
    OPCODE(ne_##name) { return compare_data<unequal>(session, ip, order); }
#define COMPARE_DATA(name, order)                                                    \
    COMPARE_DATA_EQUAL(name, order)                                                  \
    OPCODE(gt_##name) { return compare_data<greater>(session, ip, order); }          \
    OPCODE(lt_##name) { return compare_data<less>(session, ip, order); }             \
    OPCODE(ge_##name) { return compare_data<greater_or_equal>(session, ip, order); } \
    OPCODE(le_##name) { return compare_data<less_or_equal>(session, ip, order); }

COMPARE_DATA(string, order_texts)
COMPARE_DATA(date, order_moments<moments::order_dates>)
COMPARE_DATA(time, order_moments<moments::order_times>)
COMPARE_DATA(datetime, order_moments<moments::order_datetimes>)
COMPARE_DATA_EQUAL(binary, order_blobs)

OPCODE(gt_char) { return compare_chars<greater>(session); }
OPCODE(lt_char) { return compare_chars<less>(session); }
OPCODE(ge_char) { return compare_chars<greater_or_equal>(session); }
OPCODE(le_char) { return compare_chars<less_or_equal>(session); }

// The flag is `negated`, so one function serves both opcodes of a pair.
OPCODE(eq_obinst) { return compare_objects(session, false); }
OPCODE(ne_obinst) { return compare_objects(session, true); }
OPCODE(eq_array) { return compare_arrays(session, false); }
OPCODE(ne_array) { return compare_arrays(session, true); }

// Operands of type any can hold arrays or values that the operation refuses, so these go through
// decide_any, which leaves a boolean in every case.
OPCODE(eq_any) { return decide_any(session, ot_eq_any); }
OPCODE(ne_any) { return decide_any(session, ot_ne_any); }
OPCODE(gt_any) { return decide_any(session, ot_gt_any); }
OPCODE(lt_any) { return decide_any(session, ot_lt_any); }
OPCODE(ge_any) { return decide_any(session, ot_ge_any); }
OPCODE(le_any) { return decide_any(session, ot_le_any); }

// These share decide_any with the comparisons, since they too turn two operands into one boolean.
OPCODE(and_any) { return decide_any(session, ot_and_any); }
OPCODE(or_any) { return decide_any(session, ot_or_any); }
