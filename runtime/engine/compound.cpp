// The opcodes of +=, -=, *=, ++ and --.
#include "engine/errornumbers.h"
#include "targets.h"
#include "values/any.h"

namespace {

using namespace engine;

// Doubles overflow to infinity. So do reals, but with an error.
template <typename Operation, typename T>
numbers::outcome<T> compute(const T& a, const T& b) {
    // Only the value is passed on, so an error that the operation reports for doubles is dropped.
    if constexpr (std::is_same_v<T, double>) {
        return {Operation()(a, b).value};
    } else if constexpr (std::is_same_v<T, float>) {
        // Computed in double, so that an overflow shows before the value is narrowed. 3e38 + 3e38
        // gives 6e38, above the largest float of about 3.4e38, so the outcome carries
        // error::overflow. An infinite sum counts as overflow too, even if an operand was infinite
        // before.
        double result = Operation()(double{a}, double{b}).value;
        bool overflows = std::fabs(result) > std::numeric_limits<float>::max();
        return {static_cast<float>(result), overflows ? error::overflow : 0};
    } else {
        return Operation()(a, b);
    }
}

// Integers are computed even where one is null; the result is null then.
template <std::uint16_t type, typename Operation>
std::int32_t combine(COB_THIS* session, std::uint16_t form) {
    using number = numbers::number<type>;
    // The right operand is on top and the lvalue beneath it. The form tells target_in how to read
    // the lvalue.
    const expr_stack_slot& right = operand(session, 1);
    target to = target_in(operand(session, 2), form);
    // Without a current value nothing is computed or stored; the operands are dropped and the
    // routine goes on.
    const value_record* current = to ? to.current(session) : nullptr;
    std::int32_t status = go_on;
    if (current) {
        bool null = (current->flags | right.value.flags) & value_flag::null;
        numbers::outcome<number> outcome{numbers::zero<number>};
        // With a null on either side the outcome stays zero for reals, doubles, decimals and
        // whatever lies in a cell. Only integers outside a cell are still read and computed.
        if (!null || (std::is_integral_v<number> && !numbers::storage_of<type>::in_cell))
            outcome = compute<Operation>(numbers::get<type>(session, *current), number_in<type>(right));
        if (outcome.error) status = fail(session, outcome.error);
        // If fail doesn't stop the routine, the value is stored in spite of the error, except for
        // decimals, whose variable keeps its old value.
        if (status != stop && !(outcome.error && type == type_decimal))
            store<type>(session, to, outcome.value, null);
    }
    drop(session, 2);
    return status;
}

// A null number that lies in a cell stays as it is.
template <std::uint16_t type, typename Operation>
std::int32_t step(COB_THIS* session, std::uint16_t form) {
    using number = numbers::number<type>;
    // Here the lvalue is the only operand, and the other number is a 1 converted to the variable's
    // type.
    const expr_stack_slot& lvalue = operand(session, 1);
    target to = target_in(lvalue, form);
    value_record* current = to ? to.current(session) : nullptr;
    if (current && !(current->is_null() && numbers::storage_of<type>::in_cell)) {
        // Comes before the new value is stored, so that the variable no longer shares a constant's
        // value.
        own_constant(session, *current, lvalue.group_id);
        auto outcome =
            Operation()(numbers::get<type>(session, *current), numbers::convert<number>(std::int16_t{1}));
        // An error isn't raised here; it only keeps a decimal from being stored. A null integer
        // outside a cell is stepped but stays null.
        if (!outcome.error || type != type_decimal)
            store<type>(session, to, outcome.value, current->is_null());
    }
    drop(session);
    return go_on;
}

// Works on a copy of the variable's value, so a refused value leaves the variable as it was.
std::int32_t step_any(COB_THIS* session, std::uint16_t form,
                      std::uint32_t (*operation)(COB_THIS* session, expr_stack_slot* slot)) {
    target to = target_in(operand(session, 1), form);
    const value_record* current = to ? to.current(session) : nullptr;
    std::uint32_t status = go_on;
    if (current) {
        bool is_number = !current->is_array() && !current->is_null() && ot_type_attr(current->type) == 1;
        expr_stack_slot changed{};
        changed.value = *current;
        // The operation uses up a value that it refuses, except for an array.
        if (!is_number && !current->is_array()) ot_duplicate_any(session, &changed.value);
        // The operation runs even for arrays, nulls and other values, since its status is what the
        // opcode returns for them.
        status = operation(session, &changed);
        // Only a number that was changed without error is written back: through the packet if
        // there is one, else straight to the record.
        if (status != go_on || !is_number)
            ;
        else if (to.packet)
            ot_assign_ref_any(session, to.packet, &changed.value, type_any);
        else
            ot_assign_lvalue_any(session, to.record, &changed.value, type_any);
    }
    drop(session);
    return static_cast<std::int32_t>(status);
}

}  // namespace

// The operand word ip[1] is the form of the lvalue.
#define COMBINE(name, type)                                                         \
    OPCODE(addassign_##name) { return combine<type, addition>(session, ip[1]); }    \
    OPCODE(subassign_##name) { return combine<type, subtraction>(session, ip[1]); } \
    OPCODE(incr_##name) { return step<type, addition>(session, ip[1]); }            \
    OPCODE(decr_##name) { return step<type, subtraction>(session, ip[1]); }
// Adds multiplication, which longptr doesn't get.
#define COMBINE_ALL(name, type) \
    COMBINE(name, type)         \
    OPCODE(multassign_##name) { return combine<type, multiplication>(session, ip[1]); }

COMBINE_ALL(int, type_int)
COMBINE_ALL(uint, type_uint)
COMBINE_ALL(byte, type_byte)
COMBINE_ALL(long, type_long)
COMBINE_ALL(ulong, type_ulong)
COMBINE_ALL(longlong, type_longlong)
COMBINE_ALL(float, type_real)
COMBINE_ALL(double, type_double)
COMBINE_ALL(dec, type_decimal)
COMBINE(longptr, type_longptr)

OPCODE(incr_any) { return step_any(session, ip[1], ot_incr_any); }
OPCODE(decr_any) { return step_any(session, ip[1], ot_decr_any); }
