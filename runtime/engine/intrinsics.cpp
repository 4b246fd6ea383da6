// Functions on numbers that the compiler writes as opcodes. The result takes the place of the first operand,
// and is null when an operand is.
#include "conversion.h"
#include "engine/errornumbers.h"
#include "objmgr/tracecategories.h"
#include "values/any.h"

namespace {

using namespace engine;

template <std::uint16_t type, typename Function>
std::int32_t apply(COB_THIS* session, Function function) {
    expr_stack_slot& slot = operand(session, 1);
    numbers::put<type>(slot, function(number_in<type>(slot)), slot.value.is_null());
    return go_on;
}

// Applies a function that is only defined for some numbers. `allowed` tells whether the operand is one.
std::int32_t apply_above(COB_THIS* session, bool allowed, double (*function)(double)) {
    if (operand(session, 1).value.is_null()) return go_on;
    return allowed ? apply<type_double>(session, function) : fail(session, error::negative_value);
}

// Computes with two operands. The first one keeps its number when one is null, or after an error.
template <std::uint16_t type, typename Operation>
std::int32_t combine(COB_THIS* session) {
    expr_stack_slot &left = operand(session, 2), &right = operand(session, 1);
    drop_numbers(session);
    left.value.flags |= right.value.flags & value_flag::null;
    if (left.value.is_null()) return go_on;
    numbers::outcome<numbers::number<type>> outcome =
        Operation()(number_in<type>(left), number_in<type>(right));
    if (outcome.error) return fail(session, outcome.error);
    numbers::put<type>(left, outcome.value);
    return go_on;
}
template <std::uint16_t type>
std::int32_t take_absolute(COB_THIS* session) {
    return apply<type>(session, [](const auto& value) { return numbers::absolute(value); });
}
template <std::uint16_t type>
std::int32_t take_ceiling(COB_THIS* session) {
    return apply<type>(session, [](const auto& value) { return numbers::ceiling(value); });
}

using unary_any = std::uint32_t(COB_THIS* session, expr_stack_slot* result, value_record* value);
std::int32_t apply_any(COB_THIS* session, unary_any* operation) {
    expr_stack_slot& slot = operand(session, 1);
    return compute_any(session, slot, [&] { return operation(session, &slot, &slot.value); });
}

void put_int(expr_stack_slot& slot, std::int32_t value) {
    numbers::put<type_int>(slot, static_cast<std::int16_t>(value), slot.value.is_null());
}

// Replaces a long by its upper or lower 16 bits. A null long becomes -1, and stays null.
std::int32_t take_half(COB_THIS* session, unsigned shift) {
    expr_stack_slot& slot = operand(session, 1);
    put_int(slot, slot.value.is_null() ? -1 : slot.value.as_long() >> shift);
    return go_on;
}

std::int32_t report_unwritten(COB_THIS* session, const char* message, std::uint32_t line) {
    trace_line(session, trace::always, "Internal Error: %S", message);
    shr_internal_error(message, "intrinsics", line);
    return go_on;
}

}  // namespace

#define TWO_OPERANDS(name, type)                                            \
    OPCODE(mod_##name) { return combine<type, numbers::modulus>(session); } \
    OPCODE(min_##name) { return combine<type, numbers::minimum>(session); } \
    OPCODE(max_##name) { return combine<type, numbers::maximum>(session); }

TWO_OPERANDS(long, type_long)
TWO_OPERANDS(ulong, type_ulong)
TWO_OPERANDS(longlong, type_longlong)
TWO_OPERANDS(double, type_double)
TWO_OPERANDS(dec, type_decimal)

OPCODE(mod_any) { return compute_any(session, ot_mod_any); }
OPCODE(min_any) { return compute_any(session, ot_min_any); }
OPCODE(max_any) { return compute_any(session, ot_max_any); }

OPCODE(abs_long) { return take_absolute<type_long>(session); }
OPCODE(abs_longlong) { return take_absolute<type_longlong>(session); }
OPCODE(abs_double) { return take_absolute<type_double>(session); }
OPCODE(abs_dec) { return take_absolute<type_decimal>(session); }
OPCODE(abs_any) { return apply_any(session, ot_abs_any); }

OPCODE(ceiling) {
    bool is_decimal = operand(session, 1).value.type == type_decimal;
    return is_decimal ? take_ceiling<type_decimal>(session) : take_ceiling<type_double>(session);
}
OPCODE(ceiling_any) { return apply_any(session, ot_ceiling_any); }

// The result is 0 when it doesn't fit an int.
OPCODE(int) {
    expr_stack_slot& slot = operand(session, 1);
    double whole = std::floor(number_in<type_double>(slot));
    put_int(slot, whole >= -32768 && whole <= 32767 ? static_cast<std::int32_t>(whole) : 0);
    return go_on;
}
OPCODE(inthigh) { return take_half(session, 16); }
OPCODE(intlow) { return take_half(session, 0); }

OPCODE(sin) {
    return apply<type_double>(session, [](double x) { return std::sin(x); });
}
OPCODE(cos) {
    return apply<type_double>(session, [](double x) { return std::cos(x); });
}
OPCODE(tan) {
    return apply<type_double>(session, [](double x) { return std::tan(x); });
}
OPCODE(exp) {
    return apply<type_double>(session, [](double x) { return std::exp(x); });
}
OPCODE(pi) {
    return apply<type_double>(session, [](double x) { return x * M_PI; });
}

OPCODE(sqrt) { return apply_above(session, number_in<type_double>(operand(session, 1)) >= 0, std::sqrt); }
OPCODE(log) { return apply_above(session, number_in<type_double>(operand(session, 1)) > 0, std::log); }
// The logarithm of 0 is 0.
OPCODE(logten) {
    return apply_above(session, number_in<type_double>(operand(session, 1)) >= 0,
                       [](double x) { return x == 0 ? 0 : std::log10(x); });
}

// The factorial is null when it doesn't fit a double.
OPCODE(fact) {
    constexpr std::int16_t largest = 170;
    expr_stack_slot& slot = operand(session, 1);
    std::int16_t last = slot.value.as_int();
    bool null = slot.value.is_null() || last > largest;
    double product = null ? 0 : 1;
    for (std::int16_t factor = last; !null && factor > 1; --factor) product *= factor;
    numbers::put<type_double>(slot, product, null);
    return go_on;
}

OPCODE(rand_long) {
    return apply<type_long>(session, [session](std::int32_t limit) { return ot_rand(session, limit); });
}
OPCODE(rand_double) { return report_unwritten(session, "RAND_DOUBLE should not be generated", __LINE__); }
OPCODE(rand_longlong) { return report_unwritten(session, "RAND_LONGLONG should not be generated", __LINE__); }
