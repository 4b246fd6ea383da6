// Sums, products and quotients of decimals.
#include "../opcodes.h"
#include "decimaldigits.h"

namespace engine::machine {

namespace {

// Of the result, when they are fixed.
unsigned fixed_places(const rt_instruction* ip, operand_form form) {
    return static_cast<unsigned>(form == from_slot ? static_cast<std::int32_t>(ip->bits) : ip->b);
}

// The digits have 63 bits.
void put_ended(writer& code, std::int32_t slot, reg digits, unsigned places, unsigned wanted, ending end_as) {
    if (places > wanted)
        divide_by(code, digits, static_cast<std::uint64_t>(power_of_ten[places - wanted]), end_as);
    put_digits(code, slot, places < wanted ? raised(code, digits, wanted - places) : digits, wanted);
}

// ---- sums

// All three numbers have so many places. Most are not below 0, and need less.
template <const opcode& op>
void write_even_sum(writer& code, const rt_instruction* ip, operand_form form, unsigned places) {
    const halves left = decimal_at(code, ip->a), right = right_halves(code, ip, form, places);
    const halves sum = {code.spare(), code.spare()};
    const reg other = code.spare();
    const assembler::label are_signed = code.new_label(), done = code.new_label();
    code.emit(wide(load), sum.digits, left.digits);
    code.emit(wide(load), other, right.digits);
    jump_if_signed(code, left, right, places, are_signed);
    code.emit(wide(op), sum.digits, other);
    if (op.byte == subtract.byte) {
        code.emit(wide(subtract_borrow), sum.form, sum.form);
        split_sign(code, sum, places);
    } else {
        code.slow(is_below);
        code.slow(is_negative);
        code.load_number(sum.form, form_of(places));
    }
    code.jump(always, done);
    code.place(are_signed);
    apply_signs(code, {sum.digits, left.form}, {other, right.form}, places);
    code.emit(wide(op), sum.digits, other);
    code.slow(overflows);
    split_digits(code, sum, places);
    code.place(done);
    put_decimal(code, ip->c, sum);
    code.expect_places(ip->c, places);
}

// Both operands get the larger number of places, or those of the result.
template <const opcode& op>
void write_sum(writer& code, const rt_instruction* ip, operand_form form, std::optional<unsigned> fixed,
               ending end_as) {
    const unsigned left = code.likely_places(ip->a), most = std::max(left, right_places(code, ip, form)),
                   places = std::max(most, fixed.value_or(0)), wanted = fixed.value_or(places);
    if (places > shr::small_decimal::max_scale) return code.slow(always);
    if (wanted == left && has_places(code, ip, form, left)) return write_even_sum<op>(code, ip, form, left);
    if (places > wanted) code.claim(rax);
    const reg sum = raised(code, digits_at(code, ip->a, left), places - left),
              right = right_digits(code, ip, form, places);
    code.emit(wide(op), sum, right);
    code.release(right);
    if (op.byte == subtract.byte && places == wanted) {
        const reg sign = code.spare();
        code.emit(wide(subtract_borrow), sign, sign);
        split_sign(code, {sum, sign}, places);
        put_decimal(code, ip->c, {sum, sign});
        return code.expect_places(ip->c, places);
    }
    code.slow(is_below);
    code.slow(is_negative);
    put_ended(code, ip->c, sum, places, wanted, end_as);
}

// ---- products and quotients

reg multiply_digits(writer& code, reg left, reg right) {
    const reg product = code.spare();
    code.emit(wide(load), product, left);
    code.emit(wide(join), product, right);
    code.slow(is_negative);
    code.emit(wide(load), product, left);
    code.emit(wide(multiply), product, right);
    code.slow(overflows);
    code.release(left);
    code.release(right);
    return product;
}

void write_product(writer& code, const rt_instruction* ip, operand_form form, std::optional<unsigned> fixed,
                   ending end_as) {
    const unsigned left = code.likely_places(ip->a), right = right_places(code, ip, form),
                   places = left + right;
    if (places > shr::small_decimal::max_scale) return code.slow(always);
    if (places > fixed.value_or(places)) code.claim(rax);
    const reg digits = digits_at(code, ip->a, left);
    const reg product = multiply_digits(code, digits, right_digits(code, ip, form, right));
    put_ended(code, ip->c, product, places, fixed.value_or(places), end_as);
}

// The number and the divisor have 63 bits.
void divide_by_number(writer& code, reg number, reg divisor, ending end_as) {
    const reg kept = code.spare(), rest = code.spare();
    code.emit(wide(load), kept, at_frame);
    code.emit(wide(load), rax, number);
    code.emit(differ, rdx, rdx);
    code.emit(wide(divide_rax), rax, divisor);
    code.emit(wide(load), rest, rdx);
    code.emit(wide(load), at_frame, kept);
    if (end_as != ending::rounded) return;
    // One more from half the divisor on.
    code.emit(wide(add), rest, rest);
    code.emit(wide(compare), rest, divisor);
    code.emit_number(wide(subtract_borrow), rax, -1);
}

// The dividend gets the places of both the result and the divisor; the divisor those that it has too many.
// There is an emitter for a fixed number of places alone.
void write_quotient(writer& code, const rt_instruction* ip, operand_form form, std::optional<unsigned> fixed,
                    ending end_as) {
    constexpr std::int64_t end = power_of_ten[shr::small_decimal::max_scale];
    const unsigned wanted = *fixed;
    const unsigned left = code.likely_places(ip->a), right = right_places(code, ip, form),
                   places = std::max(wanted + right, left), more = places - wanted - right;
    if (places - left > shr::small_decimal::max_scale) return code.slow(always);
    code.claim(rax);
    const reg dividend = raised(code, digits_at(code, ip->a, left), places - left);
    if (form == from_instruction) {
        const std::int64_t divisor = constant_with(ip, right + more).value_or(end);
        if (divisor < 2 || divisor >= end) return code.slow(always);
        divide_by(code, dividend, static_cast<std::uint64_t>(divisor), end_as);
        return put_digits(code, ip->c, dividend, wanted);
    }
    const reg divisor = right_digits(code, ip, form, right + more), tested = code.spare();
    code.emit(load_address, tested, memory{divisor, -1});
    code.emit(wide(compare), tested, code.constant(end - 1));
    code.slow(is_not_below);
    code.release(tested);
    divide_by_number(code, dividend, divisor, end_as);
    put_digits(code, ip->c, rax, wanted);
}

// Writes an operation whose result has so many places, if these are fixed.
using operation_writer = void (*)(writer& code, const rt_instruction* ip, operand_form form,
                                  std::optional<unsigned> places, ending end_as);

void add_arithmetic(emitter_table& table, std::uint16_t opcode, operation_writer write) {
    if (opcode != op_div_dec)
        add_operation(
            table, opcode,
            [=](writer& code, const rt_instruction* ip, operand_form form) {
                write(code, ip, form, {}, ending::rounded);
            },
            may_come_back);
    for (operand_form form : {from_slot, from_instruction})
        // No constant that becomes another operation.
        add_ended(table, find_operation(opcode)->run[form][plain], &shr_dec_zero, [=](ending end_as) {
            return [=](writer& code, const rt_instruction* ip) {
                write(code, ip, form, fixed_places(ip, form), end_as);
            };
        });
}

}  // namespace

void add_decimals(emitter_table& table) {
    add_arithmetic(table, op_add_dec, write_sum<add>);
    add_arithmetic(table, op_sub_dec, write_sum<subtract>);
    add_arithmetic(table, op_mult_dec, write_product);
    add_arithmetic(table, op_div_dec, write_quotient);
}

}  // namespace engine::machine
