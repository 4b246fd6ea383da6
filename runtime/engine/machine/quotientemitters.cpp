// Remainders, and whole quotients by constants. What is divided by a constant needs no division.
#include <bit>
#include <cmath>
#include <limits>

#include "../opcodes.h"
#include "numberemitters.h"

namespace engine::machine {

namespace {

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

// ---- remainders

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

// ---- quotients

// The instruction has its reciprocal.
std::uint32_t divisor_of(const rt_instruction* ip) {
    return static_cast<std::uint32_t>(~std::uint64_t{0} / ip->bits + 1);
}

void put_long_as_real(writer& code, std::int32_t slot, reg number) {
    const reg result = code.spare_real();
    code.emit(differ_real, result, result);
    code.emit(real_of_long, result, number);
    code.put_real(slot, result);
}

// Rounded down. A negative number is turned round before and after.
emitter whole_quotients(std::uint16_t type) {
    return [type](writer& code, const rt_instruction* ip) {
        const std::uint32_t divisor = divisor_of(ip);
        const reg number = code.spare(), turn = code.spare();
        code.emit(load, number, code.number(ip->a));
        if (std::has_single_bit(divisor)) {
            code.shift(shift_signed, number, static_cast<std::uint8_t>(std::countr_zero(divisor)));
        } else {
            code.emit(load, turn, number);
            code.shift(shift_signed, turn, sign_bit);
            code.emit(differ, number, turn);
            quotient(divisor).write(code, number);
            code.emit(differ, number, turn);
        }
        if (type == type_long) return code.put_number(ip->c, number);
        put_long_as_real(code, ip->c, number);
    };
}

// Rounded toward 0.
void write_truncated_quotient(writer& code, const rt_instruction* ip) {
    const std::uint32_t divisor = divisor_of(ip);
    const reg dividend = code.number(ip->a), sign = code.spare(), whole = code.spare();
    if (std::has_single_bit(divisor)) {
        code.emit(load, whole, dividend);
        code.shift(shift_signed, whole, sign_bit);
        code.emit_number(intersect, whole, static_cast<std::int32_t>(divisor - 1));
        code.emit(add, whole, dividend);
        code.shift(shift_signed, whole, static_cast<std::uint8_t>(std::countr_zero(divisor)));
    } else {
        code.emit(load_long, whole, dividend);
        quotient(divisor).write(code, whole);
        code.emit(load, sign, dividend);
        code.shift(shift_right, sign, sign_bit);
        code.emit(add, whole, sign);
    }
    code.put_number(ip->c, whole);
}

}  // namespace

void add_quotients(emitter_table& table) {
    add_operation(table, op_mod_long, remainders(type_long));
    add_operation(table, op_mod_longlong, remainders(type_longlong));
    add_operation(table, op_mod_double, write_remainder_of_reals);
    for (null_form null : {nullable, plain, marked})
        table.add(remainder_step(null), with_flags(write_constant_remainder, null, type_long, false));
    for (null_form null : {plain, marked})
        table.add(truncated_quotient(null), with_flags(write_truncated_quotient, null, type_long, false));
    for (std::uint16_t type : {type_long, type_double})
        for (null_form null : {plain, marked})
            table.add(whole_quotient(type, null), with_flags(whole_quotients(type), null, type, false));
}

}  // namespace engine::machine
