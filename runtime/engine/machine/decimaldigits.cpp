#include "decimaldigits.h"

#include <bit>

#include "layouts.h"

namespace engine::machine {

halves decimal_at(writer& code, std::int32_t slot) {
    return {code.number(cell_of(slot)), code.number(cell_of(slot) + second_half)};
}
void put_decimal(writer& code, std::int32_t slot, const halves& number) {
    code.put_number(cell_of(slot), number.digits);
    code.put_number(cell_of(slot) + second_half, number.form);
}

reg digits_at(writer& code, std::int32_t slot, unsigned places) {
    const halves number = decimal_at(code, slot);
    code.emit(wide(compare), number.form, code.constant(form_of(places)));
    code.slow(is_unequal);
    code.release(number.form);
    return number.digits;
}
void put_digits(writer& code, std::int32_t slot, reg digits, unsigned places) {
    code.put_number(cell_of(slot), digits);
    code.put_constant(cell_of(slot) + second_half, form_of(places));
    code.expect_places(slot, places);
}

std::optional<std::int64_t> signed_constant(const rt_instruction* ip, unsigned places) {
    shr::small_decimal::parts number;
    if (!shr::small_decimal::take_apart(*static_cast<const shr_dec*>(ip->data), number) ||
        number.scale > places || places > shr::small_decimal::max_scale ||
        !shr::small_decimal::raise(number, places))
        return {};
    return number.digits;
}
std::optional<std::int64_t> constant_with(const rt_instruction* ip, unsigned places) {
    const std::optional<std::int64_t> digits = signed_constant(ip, places);
    return digits < 0 ? std::nullopt : digits;
}
unsigned places_of_constant(const rt_instruction* ip) {
    return static_cast<const shr_dec*>(ip->data)->flags & UINT8_MAX;
}
unsigned right_places(writer& code, const rt_instruction* ip, operand_form form) {
    return form == from_slot ? code.likely_places(ip->b) : places_of_constant(ip);
}

reg raised(writer& code, reg digits, unsigned more) {
    const reg copy = code.spare(), factor = code.spare();
    code.emit(wide(load), copy, digits);
    code.emit(wide(test), copy, copy);
    code.slow(is_negative);
    if (more > shr::small_decimal::max_scale) {
        code.slow(always);
    } else if (more) {
        code.load_number(factor, static_cast<std::uint64_t>(power_of_ten[more]));
        code.emit(wide(multiply), copy, factor);
        code.slow(overflows);
    }
    code.release(factor);
    return copy;
}
reg right_digits(writer& code, const rt_instruction* ip, operand_form form, unsigned places) {
    if (form == from_slot) {
        const unsigned own = code.likely_places(ip->b);
        const reg digits = digits_at(code, ip->b, own);
        return own == places ? digits : raised(code, digits, places - own);
    }
    const std::optional<std::int64_t> digits = constant_with(ip, places);
    if (!digits) code.slow(always);
    const reg right = code.spare();
    code.load_number(right, static_cast<std::uint64_t>(digits.value_or(0)));
    return right;
}

void divide_by(writer& code, reg number, std::uint64_t divisor, ending end_as) {
    const reg kept = code.spare();
    if (end_as == ending::rounded) {
        code.load_number(kept, divisor / 2);
        code.emit(wide(add), number, kept);
        code.slow(is_negative);
    }
    const auto shift = static_cast<std::uint8_t>(std::bit_width(divisor - 1));
    const unsigned __int128 whole = static_cast<unsigned __int128>(1) << (63 + shift);
    code.emit(wide(load), kept, at_frame);
    code.load_number(rax, static_cast<std::uint64_t>(whole / divisor) + 1);
    code.emit(wide(multiply_rax), rax, number);
    code.emit(wide(load), number, rdx);
    code.emit(wide(load), at_frame, kept);
    code.shift(wide(shift_right), number, shift - 1);
    code.release(kept);
}

// ---- with a sign: it stands in the form

void compare_places(writer& code, reg form, unsigned places, reg other) {
    code.emit(wide(load), other, form);
    code.emit(wide(differ), other, code.constant(form_of(places)));
    code.shift(wide(shift_left), other, 1);
}
void apply_sign(writer& code, reg digits, reg form, unsigned places) {
    const reg sign = code.spare();
    compare_places(code, form, places, sign);
    code.slow(is_unequal);
    code.emit(wide(test), digits, digits);
    code.slow(is_negative);
    code.emit(wide(load), sign, form);
    code.shift(wide(shift_signed), sign, 63);
    code.emit(wide(differ), digits, sign);
    code.emit(wide(subtract), digits, sign);
    code.release(sign);
}
void split_sign(writer& code, const halves& number, unsigned places) {
    code.emit(wide(differ), number.digits, number.form);
    code.emit(wide(subtract), number.digits, number.form);
    code.shift(wide(shift_left), number.form, 63);
    code.emit(wide(join), number.form, code.constant(form_of(places)));
}
void split_digits(writer& code, const halves& number, unsigned places) {
    code.emit(wide(load), number.form, number.digits);
    code.shift(wide(shift_signed), number.form, 63);
    split_sign(code, number, places);
}

halves right_halves(writer& code, const rt_instruction* ip, operand_form form, unsigned places) {
    if (form == from_slot) return decimal_at(code, ip->b);
    const std::int64_t constant = signed_constant(ip, places).value_or(0);
    const halves right = {code.spare(), constant < 0 ? code.spare() : no_register};
    code.load_number(right.digits, static_cast<std::uint64_t>(constant < 0 ? -constant : constant));
    if (constant < 0) code.load_number(right.form, form_of(places) | std::uint64_t{1} << 63);
    return right;
}
bool has_places(writer& code, const rt_instruction* ip, operand_form form, unsigned places) {
    return form == from_slot ? code.likely_places(ip->b) == places : signed_constant(ip, places).has_value();
}
void put_signed(writer& code, std::int32_t slot, reg digits, unsigned places) {
    const halves number = {digits, code.spare()};
    split_digits(code, number, places);
    put_decimal(code, slot, number);
    code.expect_places(slot, places);
}
void jump_if_signed(writer& code, const halves& left, const halves& right, unsigned places,
                    assembler::label to) {
    for (reg form : {left.form, right.form}) {
        if (form == no_register) continue;
        code.emit(wide(compare), form, code.constant(form_of(places)));
        code.jump(is_unequal, to);
    }
}
void apply_signs(writer& code, const halves& left, const halves& right, unsigned places) {
    apply_sign(code, left.digits, left.form, places);
    if (right.form != no_register) apply_sign(code, right.digits, right.form, places);
}

void add_ending(emitter_table& table, const ending_steps& steps, const emitter& write) {
    table.add(steps.plain, write, may_come_back);
    table.add(steps.marked, with_flags(write, marked, type_decimal, false), may_come_back);
}

void add_ended(emitter_table& table, step* made, const shr_dec* constant,
               const std::function<emitter(ending end_as)>& write) {
    for (ending end_as : {ending::rounded, ending::truncated}) {
        rt_instruction ended{made};
        ended.data = const_cast<shr_dec*>(constant);
        add_ending(table, *end_result(ended, end_as, 0), write(end_as));
    }
}

}  // namespace engine::machine
