// Comparison and logic of values of type any.
//
// Comparing two values gives their order; an operator is the set of orders that make it true.
#include "anyoperands.h"
#include "objmgr/classes.h"
#include "objmgr/objects.h"
#include "shr/text.h"
#include "values/convert.h"
#include "values/moments.h"
#include "values/numbers.h"

using namespace values;

namespace {

// The orders are single bits, so an operator is tested with one "and". For 3 >= 5 the order is
// below, the operator is above | same, and the result is 0, which is false.
constexpr unsigned equal = same, unequal = below | above | apart;

// apart is left for values without an order. With a NaN none of the three comparisons holds, so
// only the unequal operator is true.
template <typename T>
unsigned order_of(const T& a, const T& b) {
    if (a == b) return same;
    return a < b ? below : a > b ? above : apart;
}
// The zero is an std::int16_t because the template takes both arguments as the same T.
unsigned order_of(const shr_dec& a, const shr_dec& b) {
    return order_of(shr_dec_compare(&a, &b), std::int16_t{0});
}
// Turns a comparison result into an order: negative is below, 0 is same, positive is above.
unsigned order_by(int comparison) { return order_of(comparison, 0); }
unsigned equality_of(bool equal_values) { return equal_values ? same : apart; }

// <= and >= contain same too, but they need a real order and so do not count as tests of equality.
bool tests_equality(unsigned operation) { return operation == equal || operation == unequal; }

// A null result always carries false as its value. The bool null is or-ed in as bit 0, which
// relies on the null flag having that place.
std::uint32_t answer(expr_stack_slot* result, bool truth, bool null = false) {
    put_value(result,
              {truth && !null, static_cast<std::uint16_t>(value_word::inline16 | null), type_boolean});
    return 1;
}

// Uses up both operands and puts a boolean into the result.
std::uint32_t answer(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b, bool truth,
                     bool null) {
    use_up(session, a);
    use_up(session, b);
    return answer(result, truth, null);
}

// Both sides are read in the common type, so an integer 2 and a double 2.0 are the same.
unsigned compare_numbers(COB_THIS* session, const value_record& a, const value_record& b,
                         std::uint16_t common) {
    return numbers::visit(common, [&](auto type) {
        return order_of(numbers::read_as<type>(session, a), numbers::read_as<type>(session, b));
    });
}

// Equality looks at the code units alone, while the order is left to shr_string_compare. Two
// different chars are therefore unequal whatever order it gives them.
unsigned compare_chars(char16_t a, char16_t b, unsigned operation) {
    return tests_equality(operation) ? equality_of(a == b) : order_by(shr_string_compare(a, b));
}

// Gives a zeroed moment in place of a null pointer; it is static, so the reference stays valid.
const shr_datetime& moment_in(COB_THIS* session, const value_record& record) {
    static constexpr shr_datetime none{};
    auto* moment = static_cast<const shr_datetime*>(ot_get_valptr(session, &record));
    return moment ? *moment : none;
}

// Compares two values of one type. Returns 0 when the operation has no meaning for the type.
unsigned compare_alike(COB_THIS* session, const value_record& a, const value_record& b, unsigned operation) {
    switch (a.type) {
        case type_string: return order_by(shr_text_compare(text_of(session, a), text_of(session, b)));
        case type_char: return compare_chars(a.as_uint(), b.as_uint(), operation);
        case type_date: return order_by(moments::order_dates(moment_in(session, a), moment_in(session, b)));
        case type_time: return order_by(moments::order_times(moment_in(session, a), moment_in(session, b)));
        case type_datetime:
            return order_by(moments::order_datetimes(moment_in(session, a), moment_in(session, b)));
        default: break;
    }
    // The types from here on have no order. The 0 can't be mistaken for an answer, as every real
    // order has a bit set.
    if (!tests_equality(operation)) return 0;
    if (a.type == type_blob) return equality_of(ot_is_value_eq(session, &a, &b));
    // The upper half of the field can hold the handle of an enumeration. With inline 16-bit values
    // only the value itself counts, so bits of 0x500000003 and of 3 are equal.
    return equality_of(a.kind() == storage_kind::inline16 ? a.as_uint() == b.as_uint() : a.bits == b.bits);
}

// Structures are compared by their fields, other objects by their identity.
std::uint32_t compare_objects(COB_THIS* session, expr_stack_slot* result, const value_record& a,
                              const value_record& b, unsigned operation) {
    auto *left = a.pointer<OB_OBJECT>(), *right = b.pointer<OB_OBJECT>();
    // Fields are compared only when both references are set and the classes match. Otherwise the
    // pointers decide, so structures of two different classes are unequal.
    bool by_fields = left && right && ob_is_rtinst_autoinstantiate(session, left) &&
                     class_in_any(session, a) == class_in_any(session, b);
    // The comparison of fields can report null, which then becomes the result.
    std::uint32_t null = 0;
    bool are_equal = by_fields ? ot_is_struct_eq(session, left, right, &null) : left == right;
    return answer(result, equality_of(are_equal) & operation, null);
}

// Whether the values can be compared. Objects of all classes can, also when their variables had other types.
bool are_alike(COB_THIS* session, const value_record& a, const value_record& b) {
    // Unless both are of class types, the type numbers must be equal.
    if (!is_class_type(a.type) || !is_class_type(b.type)) return a.type == b.type;
    // Nulls pass here so that the caller can answer null instead of raising an error.
    if (a.is_null() || b.is_null()) return true;
    // An object is never alike an item of an enumeration. Two items must belong to the same
    // enumeration, which the last line tests by their handles.
    if (holds_object(a) || holds_object(b)) return holds_object(a) && holds_object(b);
    return class_in_any(session, a) == class_in_any(session, b);
}

bool are_char_and_string(const value_record& a, const value_record& b) {
    return a.type == type_char && b.type == type_string;
}

std::uint32_t compare_arrays(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b,
                             unsigned operation) {
    if (a->is_null() || b->is_null()) return answer(session, result, a, b, false, true);
    // When both are arrays this is a, and the branch for chars is not reached.
    value_record* array = a->is_array() ? a : b;
    if (a->is_array() && b->is_array()) {
        std::uint32_t null = 0;
        if (tests_equality(operation)) {
            bool equal_arrays =
                ot_is_array_eq(session, a->pointer<ob_array>(), b->pointer<ob_array>(), &null);
            return answer(result, equality_of(equal_arrays) & operation, null);
        }
    } else if (are_char_and_string(*array, array == a ? *b : *a)) {
        // The string made from the chars belongs to this scope and is freed on return. If there is
        // none, an empty text is compared.
        shr::heap_owner text(session->heap,
                             ot_get_string_from_chararray(session, array->pointer<ob_array>()));
        const char16_t* chars = text ? text.get() : u"";
        // The operands keep their sides, since exchanging them would turn < into >.
        int comparison = array == a ? shr_text_compare(chars, text_of(session, *b))
                                    : shr_text_compare(text_of(session, *a), chars);
        return answer(session, result, a, b, order_by(comparison) & operation, false);
    }
    // Reached by two arrays that are to be ordered and by an array beside a value it can't be
    // compared with. If execution goes on after the error, the result is false.
    std::uint32_t status = refuse_array(session, a, b);
    return status == 1 ? answer(result, false) : status;
}

// The order of the tests matters: arrays first, as their type numbers are those of their items,
// then numbers, then chars beside strings, and only then the other types.
std::uint32_t compare(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b,
                      unsigned operation) {
    if (a->is_array() || b->is_array()) return compare_arrays(session, result, a, b, operation);
    bool null = a->is_null() || b->is_null();
    // A common type of 0 means that the two are not both numbers. For a null operand the values
    // are not read at all.
    if (std::uint16_t common = common_type(a->type, b->type))
        return answer(result, !null && compare_numbers(session, *a, *b, common) & operation, null);
    // Both become strings, so that compare_alike, which looks only at the type of a, finds two
    // values of one type.
    if (are_char_and_string(*a, *b) || are_char_and_string(*b, *a))
        for (value_record* each : {a, b}) become_string(session, *each);
    if (!are_alike(session, *a, *b)) return refuse_pair(session, a, b);
    // Tested after are_alike, so a null beside a value of a foreign type is still refused.
    if (null) return answer(session, result, a, b, false, true);
    // Objects under an ordering operator go on to compare_alike, which returns 0 for them, and are
    // refused below.
    if (holds_object(*a) && tests_equality(operation))
        return compare_objects(session, result, *a, *b, operation);
    unsigned order = compare_alike(session, *a, *b, operation);
    // Booleans have no order either, but they are passed to leave instead of being refused by
    // type.
    if (!order && a->type == type_boolean) return leave(session, result, a, b);
    // refuse_type takes one operand only, so b has to be used up before.
    if (!order) return use_up(session, b), refuse_type(session, a);
    return answer(session, result, a, b, order & operation, false);
}

bool is_boolean(const value_record& record) { return record.type == type_boolean; }

}  // namespace

// Answers only where no error and no null can arise, and otherwise returns nullopt. The operands
// are not used up.
std::optional<bool> values::compare_quietly(COB_THIS* session, const value_record& a, const value_record& b,
                                            unsigned orders) {
    if (a.is_array() || b.is_array() || a.is_null() || b.is_null()) return std::nullopt;
    if (const std::uint16_t common = common_type(a.type, b.type))
        return compare_numbers(session, a, b, common) & orders;
    if (holds_object(a) && holds_object(b) && tests_equality(orders)) {
        auto *left = a.pointer<OB_OBJECT>(), *right = b.pointer<OB_OBJECT>();
        // Null references and structures get no answer here, because identity alone does not
        // settle them.
        if (!left || !right || ob_is_rtinst_autoinstantiate(session, left)) return std::nullopt;
        return equality_of(left == right) & orders;
    }
    // compare_alike needs two values of one type. Types from simple_type_count on are left out, as
    // their equal numbers need not mean the same class in two groups.
    const bool is_simple = a.type == b.type && a.type < simple_type_count && a.type != type_any;
    const unsigned order = is_simple ? compare_alike(session, a, b, orders) : 0;
    // Order 0, as for two blobs under <, becomes nullopt and not false.
    return order ? std::optional<bool>(order & orders) : std::nullopt;
}

std::uint32_t ot_eq_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    return compare(session, result, a, b, equal);
}
std::uint32_t ot_ne_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    // unequal contains apart, so this is true for values that differ without having an order.
    return compare(session, result, a, b, unequal);
}
std::uint32_t ot_gt_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    return compare(session, result, a, b, above);
}
std::uint32_t ot_lt_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    return compare(session, result, a, b, below);
}
std::uint32_t ot_ge_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    // apart is not in this set, so a NaN makes >= false just like <.
    return compare(session, result, a, b, above | same);
}
std::uint32_t ot_le_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    return compare(session, result, a, b, below | same);
}

std::uint32_t ot_and_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    if (a->is_array() || b->is_array()) return refuse_array(session, a, b);
    if (!is_boolean(*a) || !is_boolean(*b)) return refuse_pair(session, a, b);
    // A null on either side makes the result null, even when the other side is false.
    return answer(result, a->as_int() && b->as_int(), a->is_null() || b->is_null());
}

std::uint32_t ot_or_any(COB_THIS* session, expr_stack_slot* result, value_record* a, value_record* b) {
    if (a->is_array() || b->is_array()) return refuse_array(session, a, b);
    if (!is_boolean(*a) || !is_boolean(*b)) {
        // The first operand that is no boolean is named in the error. The other one is used up
        // here, since refuse_type does not get it.
        value_record *refused = is_boolean(*a) ? b : a, *other = is_boolean(*a) ? a : b;
        use_up(session, other);
        return refuse_type(session, refused);
    }
    // As with "and", true or null gives null, not true.
    return answer(result, a->as_int() || b->as_int(), a->is_null() || b->is_null());
}

std::uint32_t ot_not_any(COB_THIS* session, expr_stack_slot* result, value_record* a) {
    if (a->is_array()) return refuse_array(session, a, a);
    if (!is_boolean(*a)) return refuse_type(session, a);
    // The negation of null is null; answer clears the truth value in that case.
    return answer(result, !a->as_int(), a->is_null());
}
