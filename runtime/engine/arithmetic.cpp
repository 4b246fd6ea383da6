// Arithmetic opcodes: +, -, *, / and ^ of two operands of one type, and the unary minus.
#include "arithmetic.h"
#include "values/any.h"

namespace {

using namespace engine;

// Negates the operand. Its flags and type stay; a null decimal becomes zero.
template <std::uint16_t type>
std::int32_t negate(COB_THIS* session) {
    expr_stack_slot& slot = operand(session, 1);
    numbers::number<type> value = number_in<type>(slot);
    if (type == type_decimal && slot.value.is_null()) value = numbers::zero<numbers::number<type>>;
    value = numbers::negate(value);
    if constexpr (numbers::storage_of<type>::in_cell)
        std::memcpy(slot.cell, &value, sizeof value);
    else
        std::memcpy(&slot.value.bits, &value, sizeof value);
    return go_on;
}

}  // namespace

#define CALCULATE(name, type)                                         \
    OPCODE(add_##name) { return calculate<type, addition>(session); } \
    OPCODE(sub_##name) { return calculate<type, subtraction>(session); }
#define CALCULATE_ALL(name, type)                                             \
    CALCULATE(name, type)                                                     \
    OPCODE(mult_##name) { return calculate<type, multiplication>(session); }  \
    OPCODE(power_##name) { return calculate<type, exponentiation>(session); } \
    OPCODE(negate_##name) { return negate<type>(session); }

CALCULATE_ALL(int, type_int)
CALCULATE_ALL(uint, type_uint)
CALCULATE_ALL(byte, type_byte)
CALCULATE_ALL(long, type_long)
CALCULATE_ALL(ulong, type_ulong)
CALCULATE_ALL(longlong, type_longlong)
CALCULATE_ALL(float, type_real)
CALCULATE_ALL(double, type_double)
CALCULATE_ALL(dec, type_decimal)
CALCULATE(longptr, type_longptr)

OPCODE(div_float) { return calculate<type_real, division>(session); }
OPCODE(div_double) { return calculate<type_double, division>(session); }
OPCODE(div_dec) { return calculate<type_decimal, division>(session); }

// Integers are divided as doubles or decimals. These do nothing: both operands stay.
OPCODE(div_int) { return go_on; }
OPCODE(div_uint) { return go_on; }
OPCODE(div_byte) { return go_on; }
OPCODE(div_long) { return go_on; }
OPCODE(div_ulong) { return go_on; }
OPCODE(div_longlong) { return go_on; }

OPCODE(add_any) { return compute_any(session, ot_add_any); }
OPCODE(sub_any) { return compute_any(session, ot_sub_any); }
OPCODE(mult_any) { return compute_any(session, ot_mul_any); }
OPCODE(div_any) { return compute_any(session, ot_div_any); }
OPCODE(power_any) { return compute_any(session, ot_pow_any); }
OPCODE(negate_any) {
    expr_stack_slot& slot = operand(session, 1);
    return compute_any(session, slot, [&] { return ot_neg_any(session, &slot, &slot.value); });
}
