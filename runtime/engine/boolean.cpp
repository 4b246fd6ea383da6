// Boolean opcodes. Both operands are computed already. Any value but 0 counts as true.
#include "operands.h"
#include "values/any.h"

using namespace engine;

// Null when an operand is, even if the other one is false.
OPCODE(and) {
    const value_record &left = operand(session, 2).value, &right = operand(session, 1).value;
    bool null = (left.flags | right.flags) & value_flag::null;
    bool value = left.as_uint() && right.as_uint();
    drop_numbers(session);
    put_boolean(operand(session, 1), value, null);
    return go_on;
}

// Null only when both operands are.
OPCODE(or) {
    const value_record &left = operand(session, 2).value, &right = operand(session, 1).value;
    bool null = left.is_null() && right.is_null();
    bool value = (!left.is_null() && left.as_uint()) || (!right.is_null() && right.as_uint());
    drop_numbers(session);
    put_boolean(operand(session, 1), value, null);
    return go_on;
}

OPCODE(not ) {
    expr_stack_slot& slot = operand(session, 1);
    put_boolean(slot, !slot.value.as_uint(), slot.value.is_null());
    return go_on;
}

OPCODE(not_any) {
    expr_stack_slot& slot = operand(session, 1);
    return compute_any(session, slot, [&] { return ot_not_any(session, &slot, &slot.value); });
}
