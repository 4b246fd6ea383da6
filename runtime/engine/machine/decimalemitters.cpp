// Decimals, as amounts mostly are: from 0 on, with digits that fill one word, and with as many places as
// expected. All others are left to their steps.
//
// The first half of a decimal has the digits. The second one tells the places, and is the same for all such
// numbers that have as many.
#include <bit>

#include "../opcodes.h"
#include "../translation/callsteps.h"
#include "../translation/transfersteps.h"
#include "layouts.h"
#include "numberemitters.h"
#include "shr/smalldecimal.h"

namespace engine::machine {

namespace {

using shr::small_decimal::ending;
using shr::small_decimal::power_of_ten;

constexpr unsigned usual_places = 2;

constexpr std::uint64_t form_of(unsigned places) {
    return (shr::small_decimal::always_set | places) << shr::small_decimal::flags_shift;
}

struct halves {
    reg digits, form;
};
halves decimal_at(writer& code, std::int32_t slot) {
    return {code.number(cell_of(slot)), code.number(cell_of(slot) + second_half)};
}
void put_decimal(writer& code, std::int32_t slot, const halves& number) {
    code.put_number(cell_of(slot), number.digits);
    code.put_number(cell_of(slot) + second_half, number.form);
}

void slow_without(writer& code, reg form, unsigned places) {
    const reg expected = code.spare();
    code.load_number(expected, form_of(places));
    code.emit(wide(compare), form, expected);
    code.slow(is_unequal);
    code.release(expected);
}
// For one form, or two that are joined.
void slow_if_unusual(writer& code, reg form) {
    const reg others = code.spare();
    code.load_number(others, ~form_of(shr::small_decimal::max_scale));
    code.emit(wide(test), form, others);
    code.slow(is_unequal);
    code.release(others);
}

// A constant with so many places. Nothing for one that is below 0 or doesn't fit.
std::optional<std::int64_t> constant_with(const rt_instruction* ip, unsigned places) {
    shr::small_decimal::parts number;
    if (!shr::small_decimal::take_apart(*static_cast<const shr_dec*>(ip->data), number) ||
        number.digits < 0 || number.scale > places || places > shr::small_decimal::max_scale ||
        !shr::small_decimal::raise(number, places))
        return {};
    return number.digits;
}
unsigned places_of_constant(const rt_instruction* ip) {
    return static_cast<const shr_dec*>(ip->data)->flags & UINT8_MAX;
}

// The right operand with the places of the left one, which are known for a constant alone.
reg right_digits(writer& code, const rt_instruction* ip, operand_form form, reg left_form,
                 std::optional<unsigned> places) {
    if (form == from_slot) {
        const halves right = decimal_at(code, ip->b);
        code.emit(wide(compare), left_form, right.form);
        code.slow(is_unequal);
        if (places)
            slow_without(code, left_form, *places);
        else
            slow_if_unusual(code, left_form);
        return right.digits;
    }
    const unsigned expected = places.value_or(std::max(places_of_constant(ip), usual_places));
    const std::optional<std::int64_t> digits = constant_with(ip, expected);
    const reg right = code.spare();
    if (!digits) return code.slow(always), right;
    slow_without(code, left_form, expected);
    code.load_number(right, static_cast<std::uint64_t>(*digits));
    return right;
}

// ---- arithmetic; a result with fixed places has those of the operands

using places_reader = std::optional<unsigned> (*)(const rt_instruction* ip, operand_form form);
std::optional<unsigned> any_places(const rt_instruction*, operand_form) { return {}; }
std::optional<unsigned> fixed_places(const rt_instruction* ip, operand_form form) {
    return static_cast<unsigned>(form == from_slot ? static_cast<std::int32_t>(ip->bits) : ip->b);
}

operation_emitter sums(places_reader places) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        const halves left = decimal_at(code, ip->a);
        const reg right = right_digits(code, ip, form, left.form, places(ip, form)), sum = code.spare();
        code.emit(wide(load), sum, left.digits);
        code.emit(wide(add), sum, right);
        code.slow(is_below);  // what its carry means
        put_decimal(code, ip->c, {sum, left.form});
    };
}

// One below 0 has its sign in the form.
operation_emitter differences(places_reader places) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        const halves left = decimal_at(code, ip->a);
        const reg right = right_digits(code, ip, form, left.form, places(ip, form)), rest = code.spare(),
                  sign = code.spare();
        code.emit(wide(load), rest, left.digits);
        code.emit(wide(subtract), rest, right);
        code.emit(wide(subtract_borrow), sign, sign);
        code.emit(wide(differ), rest, sign);
        code.emit(wide(subtract), rest, sign);
        code.shift(wide(shift_left), sign, 63);
        code.emit(wide(join), sign, left.form);
        put_decimal(code, ip->c, {rest, sign});
    };
}

// By a multiplication that leaves the quotient in the upper half. The number has 63 bits, the divisor is
// above 1.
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
}

reg multiply_digits(writer& code, reg left, reg right) {
    const reg product = code.spare();
    code.emit(wide(load), product, left);
    code.emit(wide(join), product, right);
    code.slow(is_negative);
    code.emit(wide(load), product, left);
    code.emit(wide(multiply), product, right);
    code.slow(overflows);
    return product;
}

// It has the places of both numbers.
void write_product(writer& code, const rt_instruction* ip, operand_form form) {
    const halves left = decimal_at(code, ip->a);
    const reg places = code.spare();
    reg right = no_register;
    if (form == from_slot) {
        const halves other = decimal_at(code, ip->b);
        right = other.digits;
        code.emit(wide(load), places, left.form);
        code.emit(wide(join), places, other.form);
        slow_if_unusual(code, places);
        code.load_number(places, -form_of(0));
        code.emit(wide(add), places, other.form);
    } else {
        const unsigned own = places_of_constant(ip);
        const std::optional<std::int64_t> digits = constant_with(ip, own);
        if (!digits) return code.slow(always);
        slow_if_unusual(code, left.form);
        right = code.spare();
        code.load_number(right, static_cast<std::uint64_t>(*digits));
        code.load_number(places, form_of(own) - form_of(0));
    }
    code.emit(wide(add), places, left.form);
    put_decimal(code, ip->c, {multiply_digits(code, left.digits, right), places});
}

// A constant's places are dropped again; of two other numbers one must be whole.
operation_emitter products(ending end_as) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        const unsigned places = *fixed_places(ip, form);
        code.claim(rax);
        const halves left = decimal_at(code, ip->a);
        if (form == from_instruction) {
            const unsigned own = places_of_constant(ip);
            const std::optional<std::int64_t> digits = constant_with(ip, own);
            if (!digits || own > shr::small_decimal::max_scale) return code.slow(always);
            slow_without(code, left.form, places);
            const reg right = code.spare();
            code.load_number(right, static_cast<std::uint64_t>(*digits));
            const reg product = multiply_digits(code, left.digits, right);
            code.release(right);
            if (own) divide_by(code, product, static_cast<std::uint64_t>(power_of_ten[own]), end_as);
            return put_decimal(code, ip->c, {product, left.form});
        }
        const halves right = decimal_at(code, ip->b);
        const reg sum = code.spare();
        code.emit(wide(load), sum, left.form);
        code.emit(wide(join), sum, right.form);
        slow_if_unusual(code, sum);
        code.load_number(sum, -form_of(0));
        code.emit(wide(add), sum, left.form);
        code.emit(wide(add), sum, right.form);
        slow_without(code, sum, places);
        put_decimal(code, ip->c, {multiply_digits(code, left.digits, right.digits), sum});
    };
}

// By a whole constant.
operation_emitter quotients(ending end_as) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        const std::optional<std::int64_t> divisor =
            form == from_instruction ? constant_with(ip, 0) : std::nullopt;
        if (!divisor || *divisor < 2) return code.slow(always);
        code.claim(rax);
        const halves left = decimal_at(code, ip->a);
        slow_without(code, left.form, *fixed_places(ip, form));
        code.emit(wide(test), left.digits, left.digits);
        code.slow(is_negative);
        const reg quotient = code.spare();
        code.emit(wide(load), quotient, left.digits);
        divide_by(code, quotient, static_cast<std::uint64_t>(*divisor), end_as);
        put_decimal(code, ip->c, {quotient, left.form});
    };
}

// ---- other types, comparisons, moves

emitter conversions(bool has_places) {
    return [=](writer& code, const rt_instruction* ip) {
        constexpr unsigned most = 9;  // with which all longs fit
        const unsigned places = has_places ? static_cast<unsigned>(ip->b) : 0;
        if (places > most) return code.slow(always);
        const reg digits = code.spare(), form = code.spare();
        code.emit(load_long, digits, code.number(ip->a));
        code.emit(test, digits, digits);
        code.slow(is_negative);
        if (places) code.emit_number(wide(multiply), digits, static_cast<std::int32_t>(power_of_ten[places]));
        code.load_number(form, form_of(places));
        put_decimal(code, ip->c, {digits, form});
    };
}

// Zero needs no look at the places. What is below it becomes a small number, and the others follow.
void compare_with_zero(writer& code, const halves& left) {
    const reg value = code.spare(), border = code.spare();
    code.emit(wide(test), left.digits, left.digits);
    code.slow(is_negative);
    code.emit(wide(load), value, left.form);
    code.shift(wide(shift_left), value, 16);
    code.slow(is_unequal);
    code.emit(wide(load), value, left.form);
    code.shift(wide(shift_signed), value, 63);
    code.emit(wide(join), value, left.digits);
    code.load_number(border, std::uint64_t{1} << 63);
    code.emit(wide(differ), value, border);
    code.emit(wide(compare), value, border);
}
void compare_decimals(writer& code, const rt_instruction* ip, operand_form form) {
    const halves left = decimal_at(code, ip->a);
    if (form == from_instruction && constant_with(ip, usual_places) == 0)
        return compare_with_zero(code, left);
    code.emit(wide(compare), left.digits, right_digits(code, ip, form, left.form, {}));
}

void write_whole_decimal(writer& code, const rt_instruction* ip) {
    if (ip->b & value_flag::null) code.slow_if_null(ip->a);
    put_decimal(code, ip->c, decimal_at(code, ip->a));
    code.put_type(ip->c, type_decimal, value_word::heap);
    clear_flags(code, {at_frame, ip->c});
}

template <typename Write>
void add_ended(emitter_table& table, std::uint16_t opcode, const Write& write) {
    for (ending end_as : {ending::rounded, ending::truncated})
        for (operand_form form : {from_slot, from_instruction}) {
            rt_instruction made{find_operation(opcode)->run[form][plain]};
            made.data = const_cast<shr_dec*>(&shr_dec_zero);  // no constant that becomes another operation
            const ending_steps& steps = *end_result(made, end_as, 0);
            const emitter writes = [form, write = write(end_as)](writer& code, const rt_instruction* ip) {
                write(code, ip, form);
            };
            table.add(steps.plain, writes, may_come_back);
            table.add(steps.marked, with_flags(writes, marked, type_decimal, false), may_come_back);
        }
}

}  // namespace

void add_decimals(emitter_table& table) {
    add_operation(table, op_add_dec, sums(any_places), may_come_back);
    add_operation(table, op_sub_dec, differences(any_places), may_come_back);
    add_operation(table, op_mult_dec, write_product, may_come_back);
    add_ended(table, op_add_dec, [](ending) { return sums(fixed_places); });
    add_ended(table, op_sub_dec, [](ending) { return differences(fixed_places); });
    add_ended(table, op_mult_dec, products);
    add_ended(table, op_div_dec, quotients);

    const function_steps& conversion = *find_function(op_cnv_long_to_dec);
    add_function(table, conversion, conversions(false), may_come_back);
    rt_instruction made{conversion.run[plain]};
    for (ending end_as : {ending::rounded, ending::truncated}) {
        made.run = conversion.run[plain];
        const ending_steps& steps = *end_result(made, end_as, 0);
        table.add(steps.plain, conversions(true), may_come_back);
        table.add(steps.marked, with_flags(conversions(true), marked, type_decimal, false), may_come_back);
    }

    add_comparison(table, op_eq_dec, {compare_decimals, is_equal, false, may_come_back});
    add_comparison(table, op_ne_dec, {compare_decimals, is_unequal, false, may_come_back});
    add_comparison(table, op_gt_dec, {compare_decimals, is_above, false, may_come_back});
    add_comparison(table, op_ge_dec, {compare_decimals, is_not_below, false, may_come_back});
    add_comparison(table, op_lt_dec, {compare_decimals, is_below, false, may_come_back});
    add_comparison(table, op_le_dec, {compare_decimals, is_not_above, false, may_come_back});
    table.add(make_decimal_whole, write_whole_decimal);
}

}  // namespace engine::machine
