#include "numberemitters.h"

#include <bit>
#include <cmath>
#include <limits>

#include "../conversion.h"
#include "../opcodes.h"
#include "../translation/translator.h"

namespace engine::machine {

emitter with_flags(emitter plainly, null_form null, std::uint16_t type, bool has_right) {
    if (null == plain) return plainly;
    return [=](writer& code, const rt_instruction* ip) {
        if (null == nullable) {
            code.slow_if_null(ip->a);
            if (has_right) code.slow_if_null(ip->b);
        }
        plainly(code, ip);
        code.put_type(ip->c, type, flags_of_number(type));
    };
}

void add_operation(emitter_table& table, std::uint16_t opcode, const operation_emitter& write,
                   continuation behind) {
    const operation_steps& steps = *find_operation(opcode);
    for (operand_form form : {from_slot, from_instruction})
        for (null_form null : {nullable, plain, marked})
            table.add(steps.run[form][null],
                      with_flags([=](writer& code, const rt_instruction* ip) { write(code, ip, form); }, null,
                                 steps.type, form == from_slot),
                      behind);
}

void add_function(emitter_table& table, const function_steps& steps, const emitter& write,
                  continuation behind) {
    for (null_form null : {nullable, plain, marked})
        table.add(steps.run[null], with_flags(write, null, steps.type, false), behind);
}

void extend(writer& code, reg to, reg from, std::uint16_t type, bool is_wide) {
    const opcode op = type == type_int ? load_int : type == type_long && is_wide ? load_long : load;
    code.emit(is_wide ? wide(op) : op, to, from);
}

namespace {

constexpr std::uint32_t sign_bit = 31;

constexpr opcode in_width(opcode op, std::uint16_t type) { return type == type_longlong ? wide(op) : op; }

// ---- integers

// Short ones are computed with 32 bits, of which the lower ones come out right. The rest of their field is 0.
void drop_upper_bits(writer& code, reg number, std::uint16_t type) {
    if (type == type_byte)
        code.emit_number(intersect, number, UINT8_MAX);
    else if (type == type_int || type == type_uint)
        code.emit(load_uint, number, number);
}

// The right operand of an operation that takes registers alone.
reg right_number(writer& code, const rt_instruction* ip, operand_form form, std::uint16_t type) {
    if (form == from_slot) return code.number(place_of(ip->b, type));
    const reg constant = code.spare();
    code.load_number(constant, type == type_longlong ? ip->bits : static_cast<std::uint32_t>(ip->bits));
    return constant;
}

operation_emitter integers(opcode op, std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        const bool is_short =
            form == from_instruction && (type != type_longlong || ip->bits + (1u << sign_bit) <= UINT32_MAX);
        const reg right = is_short ? no_register : right_number(code, ip, form, type);
        const std::int32_t to = place_of(ip->c, type);
        const reg result = code.changed(to, code.number(place_of(ip->a, type)), right);
        if (is_short)
            code.emit_number(op, result, static_cast<std::int32_t>(ip->bits));
        else
            code.emit(op, result, right);
        drop_upper_bits(code, result, type);
        code.put_number(to, result);
    };
}

// The left number stays where the relation holds.
operation_emitter chosen(condition stays, std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        const reg right = right_number(code, ip, form, type);
        const std::int32_t to = place_of(ip->c, type);
        const reg result = code.changed(to, code.number(place_of(ip->a, type)), right);
        code.emit(in_width(compare, type), result, right);
        code.emit(in_width(load_if(opposite(stays)), type), result, right);
        code.put_number(to, result);
    };
}

// Leaves it in rax, which is claimed. The processor faults on the smallest number by -1, and on 0.
void leave_remainder(writer& code, std::uint16_t type, reg dividend, reg divisor) {
    const reg kept = code.spare();
    code.emit(load_address, kept, memory{divisor, 1});
    code.emit_number(in_width(compare, type), kept, 1);
    code.slow(is_not_above);
    code.emit(wide(load), kept, at_frame);
    code.emit(in_width(load, type), rax, dividend);
    code.extend_rax(type == type_longlong);
    code.emit(in_width(divide_rax, type), rax, divisor);
    code.emit(in_width(load, type), rax, rdx);
    code.emit(wide(load), at_frame, kept);
}

operation_emitter remainders(std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        code.claim(rax);
        const reg divisor = right_number(code, ip, form, type);
        leave_remainder(code, type, code.number(place_of(ip->a, type)), divisor);
        code.put_number(place_of(ip->c, type), rax);
    };
}

// A long from 0 on is divided by multiplying it and dropping the lower bits. A negative one ends one below.
struct quotient {
    explicit quotient(std::uint32_t divisor)
        : dropped(static_cast<std::uint8_t>(sign_bit + std::bit_width(divisor - 1))),
          factor((std::uint64_t{1} << dropped) / divisor + 1) {}
    // The number fills the whole register.
    void write(writer& code, reg number) const {
        const reg by = code.spare();
        code.load_number(by, factor);
        code.emit(wide(multiply), number, by);
        code.shift(wide(shift_signed), number, dropped);
    }

    std::uint8_t dropped;
    std::uint64_t factor;
};

// By a power of two: the lower bits, where a negative number is raised before and lowered behind.
void write_lower_bits(writer& code, const rt_instruction* ip) {
    const reg dividend = code.number(ip->a), raised = code.spare();
    code.emit(load, raised, dividend);
    code.shift(shift_signed, raised, sign_bit);
    code.emit_number(intersect, raised, ip->b - 1);
    const reg rest = code.changed(ip->c, dividend);
    code.emit(add, rest, raised);
    code.emit_number(intersect, rest, ip->b - 1);
    code.emit(subtract, rest, raised);
    code.put_number(ip->c, rest);
}

void write_constant_remainder(writer& code, const rt_instruction* ip) {
    if (std::has_single_bit(static_cast<std::uint32_t>(ip->b))) return write_lower_bits(code, ip);
    const reg dividend = code.number(ip->a), whole = code.spare();
    code.emit(load_long, whole, dividend);
    quotient(static_cast<std::uint32_t>(ip->b)).write(code, whole);
    const reg rest = code.changed(ip->c, dividend, dividend);
    code.shift(shift_right, rest, sign_bit);
    code.emit(add, whole, rest);
    code.emit_number(multiply, whole, ip->b);
    code.emit(load, rest, dividend);
    code.emit(subtract, rest, whole);
    code.put_number(ip->c, rest);
}

emitter negations(std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip) {
        const std::int32_t to = place_of(ip->c, type);
        const reg result = code.changed(to, code.number(place_of(ip->a, type)));
        code.emit(in_width(negate, type), rax, result);
        code.put_number(to, result);
    };
}

emitter magnitudes(std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip) {
        const std::int32_t to = place_of(ip->c, type);
        const reg number = code.number(place_of(ip->a, type)), sign = code.spare();
        code.emit(wide(load), sign, number);
        code.shift(in_width(shift_signed, type), sign, type == type_longlong ? 2 * sign_bit + 1 : sign_bit);
        const reg result = code.changed(to, number);
        code.emit(in_width(differ, type), result, sign);
        code.emit(in_width(subtract, type), result, sign);
        code.put_number(to, result);
    };
}

// ---- doubles

void put_long_as_real(writer& code, std::int32_t slot, reg number) {
    const reg result = code.spare_real();
    code.emit(differ_real, result, result);
    code.emit(real_of_long, result, number);
    code.put_real(slot, result);
}

// The largest number counts as an overflow.
void put_checked(writer& code, const rt_instruction* ip, reg result) {
    code.emit(compare_real, result,
              code.constant(std::bit_cast<std::uint64_t>(std::numeric_limits<double>::max())));
    code.slow(is_equal);
    code.put_real(ip->c, result);
}

operation_emitter reals(opcode op) {
    return [op](writer& code, const rt_instruction* ip, operand_form form) {
        const reg right = form == from_slot ? code.real(ip->b) : no_register;
        const reg result = code.changed_real(ip->c, code.real(ip->a), right);
        if (form == from_slot)
            code.emit(op, result, right);
        else
            code.emit(op, result, code.constant(ip->bits));
        put_checked(code, ip, result);
    };
}

void write_division(writer& code, const rt_instruction* ip, operand_form form) {
    if (form == from_instruction && ip->real == 0) return code.slow(always);
    if (form == from_slot) {
        const reg zero = code.spare_real();
        code.emit(differ_real, zero, zero);
        code.emit(compare_real, zero, code.real(ip->b));
        code.slow(is_equal);
    }
    reals(divide_real)(code, ip, form);
}

// The long that the double is, from 0 on. Any other double is left to the step.
reg whole_number(writer& code, std::int32_t slot) {
    const reg given = code.real(slot), back = code.spare_real(), whole = code.spare();
    code.emit(long_of_real, whole, given);
    code.emit(differ_real, back, back);
    code.emit(real_of_long, back, whole);
    code.emit(compare_real, back, given);
    code.slow(is_unequal);
    code.emit_number(compare, whole, 0);
    code.slow(is_less);
    return whole;
}

// What stands before the point of a double above -1, and behind it.
struct parts_of_real {
    reg whole, fraction;
};
parts_of_real take_apart(writer& code, std::int32_t slot) {
    const reg given = code.real(slot), before = code.spare_real();
    const parts_of_real parts{code.spare(), code.spare_real()};
    code.emit(long_of_real, parts.whole, given);
    code.emit_number(compare, parts.whole, 0);
    code.slow(is_less);
    code.emit(differ_real, before, before);
    code.emit(real_of_long, before, parts.whole);
    code.emit(copy_real, parts.fraction, given);
    code.emit(subtract_real, parts.fraction, before);
    code.release(before);
    return parts;
}
void put_together(writer& code, std::int32_t slot, const parts_of_real& parts) {
    const reg result = code.spare_real();
    code.emit(differ_real, result, result);
    code.emit(real_of_long, result, parts.whole);
    code.emit(add_real, result, parts.fraction);
    code.put_real(slot, result);
}

// By a whole number, as nearly all.
void write_remainder_of_reals(writer& code, const rt_instruction* ip, operand_form form) {
    if (form == from_slot) {
        code.claim(rax);
        const parts_of_real dividend = take_apart(code, ip->a);
        leave_remainder(code, type_long, dividend.whole, whole_number(code, ip->b));
        return put_together(code, ip->c, {rax, dividend.fraction});
    }
    const double by = ip->real;
    if (!(by >= 1 && by <= std::numeric_limits<std::int32_t>::max() && by == std::trunc(by)))
        return code.slow(always);
    const parts_of_real rest = take_apart(code, ip->a);
    const reg whole = code.spare();
    code.emit(load, whole, rest.whole);
    quotient(static_cast<std::uint32_t>(by)).write(code, whole);
    code.emit_number(multiply, whole, static_cast<std::int32_t>(by));
    code.emit(subtract, rest.whole, whole);
    put_together(code, ip->c, rest);
}

void write_root(writer& code, const rt_instruction* ip) {
    const reg number = code.real(ip->a), result = code.spare_real();
    code.emit(differ_real, result, result);
    code.emit(compare_real, number, result);
    code.slow(is_below);
    code.emit(root_of_real, result, number);
    code.put_real(ip->c, result);
}

enum direction : std::uint8_t { down = 9, up = 10 };
emitter roundings(direction to) {
    return [to](writer& code, const rt_instruction* ip) {
        const reg result = code.spare_real();
        code.round_real(result, code.real(ip->a), to);
        code.put_real(ip->c, result);
    };
}

// A bit is the sign of a double.
emitter signs(opcode op, std::uint64_t bits) {
    return [=](writer& code, const rt_instruction* ip) {
        const reg mask = code.spare_real(), result = code.changed_real(ip->c, code.real(ip->a), mask);
        code.emit(load_real, mask, code.constant(bits));
        code.emit(op, result, mask);
        code.put_real(ip->c, result);
    };
}

// ---- conversions

emitter conversions(std::uint16_t source, std::uint16_t target) {
    return [=](writer& code, const rt_instruction* ip) {
        const reg number = code.spare();
        if (source == type_double) {
            // Signed ones of up to 32 bits are made with these.
            const bool is_short = target == type_int || target == type_long;
            code.emit(is_short ? long_of_real : wide(long_of_real), number, code.real(ip->a));
            if (target == type_ulong) code.emit(load, number, number);
        } else {
            const bool is_wide = target == type_double || target == type_longlong;
            extend(code, number, code.number(place_of(ip->a, source)), source, is_wide);
        }
        if (target == type_double) {
            const reg result = code.spare_real();
            code.emit(differ_real, result, result);
            code.emit(wide(real_of_long), result, number);
            return code.put_real(ip->c, result);
        }
        drop_upper_bits(code, number, target);
        code.put_number(place_of(ip->c, target), number);
    };
}

// Those of 32 bits lie in the value field, whose rest is 0.
void write_double_of_single(writer& code, const rt_instruction* ip) {
    const reg result = code.spare_real();
    code.emit(real_of_bits, result, code.number(ip->a));
    code.emit(double_of_single, result, result);
    code.put_real(ip->c, result);
}
void write_single_of_double(writer& code, const rt_instruction* ip) {
    const reg single = code.spare_real(), bits = code.spare();
    code.emit(differ_real, single, single);
    code.emit(single_of_double, single, code.real(ip->a));
    code.emit(bits_of_real, single, bits);
    code.put_number(ip->c, bits);
}

void add_conversion(emitter_table& table, std::uint16_t opcode, std::uint16_t source, std::uint16_t target) {
    if ((is_whole(source) || source == type_double) && (is_whole(target) || target == type_double))
        add_function(table, *find_function(opcode), conversions(source, target));
}

// The floor of the quotient by a whole constant, whose reciprocal the instruction has. A negative number is
// turned round before and after.
emitter whole_quotients(std::uint16_t type) {
    return [type](writer& code, const rt_instruction* ip) {
        const reg number = code.spare(), turn = code.spare();
        code.emit(load, number, code.number(ip->a));
        code.emit(load, turn, number);
        code.shift(shift_signed, turn, sign_bit);
        code.emit(differ, number, turn);
        quotient(static_cast<std::uint32_t>(~std::uint64_t{0} / ip->bits + 1)).write(code, number);
        code.emit(differ, number, turn);
        if (type == type_long) return code.put_number(ip->c, number);
        put_long_as_real(code, ip->c, number);
    };
}

// The same toward zero.
void write_truncated_quotient(writer& code, const rt_instruction* ip) {
    const auto divisor = static_cast<std::uint32_t>(~std::uint64_t{0} / ip->bits + 1);
    const reg dividend = code.number(ip->a), raised = code.spare(), whole = code.spare();
    if (std::has_single_bit(divisor)) {
        code.emit(load, whole, dividend);
        code.shift(shift_signed, whole, sign_bit);
        code.emit_number(intersect, whole, static_cast<std::int32_t>(divisor - 1));
        code.emit(add, whole, dividend);
        code.shift(shift_signed, whole, static_cast<std::uint8_t>(std::countr_zero(divisor)));
    } else {
        code.emit(load_long, whole, dividend);
        quotient(divisor).write(code, whole);
        code.emit(load, raised, dividend);
        code.shift(shift_right, raised, sign_bit);
        code.emit(add, whole, raised);
    }
    code.put_number(ip->c, whole);
}

void add_conversions(emitter_table& table) {
#define CONVERSION(source, target) \
    add_conversion(table, op_cnv_##source##_to_##target, type_##source, type_##target);
    NUMBER_CONVERSIONS(CONVERSION)
#undef CONVERSION
    add_function(table, *find_function(op_cnv_float_to_double), write_double_of_single);
    add_function(table, *find_function(op_cnv_double_to_float), write_single_of_double);
}

}  // namespace

void add_numbers(emitter_table& table) {
#define INTEGERS(name, type)                                                       \
    add_operation(table, op_add_##name, integers(in_width(add, type), type));      \
    add_operation(table, op_sub_##name, integers(in_width(subtract, type), type)); \
    add_operation(table, op_mult_##name, integers(in_width(multiply, type), type))
    INTEGERS(int, type_int);
    INTEGERS(uint, type_uint);
    INTEGERS(long, type_long);
    INTEGERS(ulong, type_ulong);
    INTEGERS(longlong, type_longlong);
#undef INTEGERS
#define SIGNED(name, type)                                                  \
    add_operation(table, op_mod_##name, remainders(type));                  \
    add_operation(table, op_min_##name, chosen(is_less, type));             \
    add_operation(table, op_max_##name, chosen(is_greater, type));          \
    add_function(table, *find_function(op_negate_##name), negations(type)); \
    add_function(table, *find_function(op_abs_##name), magnitudes(type))
    SIGNED(long, type_long);
    SIGNED(longlong, type_longlong);
#undef SIGNED
    add_operation(table, op_add_double, reals(add_real));
    add_operation(table, op_sub_double, reals(subtract_real));
    add_operation(table, op_mult_double, reals(multiply_real));
    add_operation(table, op_div_double, write_division);
    add_operation(table, op_mod_double, write_remainder_of_reals);
    constexpr std::uint64_t sign = std::uint64_t{1} << 63;
    add_function(table, *find_function(op_negate_double), signs(differ_real, sign));
    add_function(table, *find_function(op_abs_double), signs(intersect_real, ~sign));
    add_function(table, *find_function(op_sqrt), write_root);
    if (__builtin_cpu_supports("sse4.1")) {
        add_function(table, steps_of_floor(type_double), roundings(down));
        add_function(table, *find_ceiling(type_double), roundings(up));
    }
    add_conversions(table);
    for (null_form null : {nullable, plain, marked})
        table.add(remainder_step(null), with_flags(write_constant_remainder, null, type_long, false));
    for (null_form null : {plain, marked})
        table.add(truncated_quotient(null), with_flags(write_truncated_quotient, null, type_long, false));
    for (std::uint16_t type : {type_long, type_double})
        for (null_form null : {plain, marked})
            table.add(whole_quotient(type, null), with_flags(whole_quotients(type), null, type, false));
}

}  // namespace engine::machine
