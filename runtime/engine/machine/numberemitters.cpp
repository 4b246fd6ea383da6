// Arithmetic and conversions.
#include <bit>
#include <limits>

#include "../opcodes.h"
#include "../translation/translator.h"
#include "emitters.h"

namespace engine::machine {

namespace {

constexpr std::uint32_t sign_bit = 31;

// The step also for operands that may be null, and for results whose flags are read.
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

using operation_emitter = std::function<void(writer& code, const rt_instruction* ip, operand_form form)>;

void add_operation(emitter_table& table, std::uint16_t opcode, const operation_emitter& write) {
    const operation_steps& steps = *find_operation(opcode);
    for (operand_form form : {from_slot, from_instruction})
        for (null_form null : {nullable, plain, marked})
            table.add(steps.run[form][null],
                      with_flags([=](writer& code, const rt_instruction* ip) { write(code, ip, form); }, null,
                                 steps.type, form == from_slot));
}

void add_function(emitter_table& table, const function_steps& steps, const emitter& write) {
    for (null_form null : {nullable, plain, marked})
        table.add(steps.run[null], with_flags(write, null, steps.type, false));
}

// ---- integers

// Their lower bits come out right in all sizes.
operation_emitter integers(opcode op) {
    return [op](writer& code, const rt_instruction* ip, operand_form form) {
        const reg right = form == from_slot ? code.number(ip->b) : no_register;
        const reg result = code.changed(ip->c, code.number(ip->a), right);
        if (form == from_slot)
            code.emit(op, result, right);
        else
            code.emit_number(op, result, static_cast<std::int32_t>(ip->bits));
        code.put_number(ip->c, result);
    };
}

// The processor faults on the smallest number by -1, and on 0.
void write_remainder(writer& code, const rt_instruction* ip, operand_form form) {
    if (form == from_instruction) return code.slow(always);
    code.claim(rax);
    const reg divisor = code.number(ip->b), kept = code.spare();
    code.emit(load_address, kept, memory{divisor, 1});
    code.emit_number(compare, kept, 1);
    code.slow(is_not_above);
    code.emit(wide(load), kept, at_frame);
    code.emit(load, rax, code.number(ip->a));
    code.extend_rax();
    code.emit(divide_rax, rax, divisor);
    code.emit(load, rax, rdx);
    code.emit(wide(load), at_frame, kept);
    code.put_number(ip->c, rax);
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

void write_negation(writer& code, const rt_instruction* ip) {
    const reg result = code.changed(ip->c, code.number(ip->a));
    code.emit(negate, rax, result);
    code.put_number(ip->c, result);
}

// ---- doubles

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

void write_root(writer& code, const rt_instruction* ip) {
    const reg number = code.real(ip->a), result = code.spare_real();
    code.emit(differ_real, result, result);
    code.emit(compare_real, number, result);
    code.slow(is_below);
    code.emit(root_of_real, result, number);
    code.put_real(ip->c, result);
}

void write_real_of_long(writer& code, const rt_instruction* ip) {
    const reg result = code.spare_real();
    code.emit(differ_real, result, result);
    code.emit(real_of_long, result, code.number(ip->a));
    code.put_real(ip->c, result);
}
void write_long_of_real(writer& code, const rt_instruction* ip) {
    const reg result = code.spare();
    code.emit(long_of_real, result, code.real(ip->a));
    code.put_number(ip->c, result);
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
        const reg result = code.spare_real();
        code.emit(differ_real, result, result);
        code.emit(real_of_long, result, number);
        code.put_real(ip->c, result);
    };
}

}  // namespace

void add_numbers(emitter_table& table) {
    add_operation(table, op_add_long, integers(add));
    add_operation(table, op_sub_long, integers(subtract));
    add_operation(table, op_mult_long, integers(multiply));
    add_operation(table, op_mod_long, write_remainder);
    add_operation(table, op_add_double, reals(add_real));
    add_operation(table, op_sub_double, reals(subtract_real));
    add_operation(table, op_mult_double, reals(multiply_real));
    add_operation(table, op_div_double, write_division);
    add_function(table, *find_function(op_negate_long), write_negation);
    add_function(table, *find_function(op_sqrt), write_root);
    add_function(table, *find_function(op_cnv_long_to_double), write_real_of_long);
    add_function(table, *find_function(op_cnv_double_to_long), write_long_of_real);
    for (null_form null : {nullable, plain, marked})
        table.add(remainder_step(null), with_flags(write_constant_remainder, null, type_long, false));
    for (std::uint16_t type : {type_long, type_double})
        for (null_form null : {plain, marked})
            table.add(whole_quotient(type, null), with_flags(whole_quotients(type), null, type, false));
}

}  // namespace engine::machine
