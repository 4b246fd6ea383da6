// Decimals, as amounts mostly are: from 0 on, with digits that fill one word, and with as many places as
// expected (writer::likely_places). All others are left to their steps.
//
// The first half of a decimal has the digits. The second one tells the places, and is the same for all such
// numbers that have as many.
#include <bit>

#include "../opcodes.h"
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

// Makes sure of the places that the number at the slot probably has.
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
unsigned right_places(writer& code, const rt_instruction* ip, operand_form form) {
    return form == from_slot ? code.likely_places(ip->b) : places_of_constant(ip);
}

// A copy with more places, which still fits 63 bits.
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
// The right operand, with so many places.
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

// ---- arithmetic

// Of the result, when they are fixed.
unsigned fixed_places(const rt_instruction* ip, operand_form form) {
    return static_cast<unsigned>(form == from_slot ? static_cast<std::int32_t>(ip->bits) : ip->b);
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
    code.release(kept);
}

// The digits have 63 bits.
void put_ended(writer& code, std::int32_t slot, reg digits, unsigned places, unsigned wanted, ending end_as) {
    if (places > wanted)
        divide_by(code, digits, static_cast<std::uint64_t>(power_of_ten[places - wanted]), end_as);
    put_digits(code, slot, places < wanted ? raised(code, digits, wanted - places) : digits, wanted);
}

// The difference has its sign in the form.
void put_difference(writer& code, std::int32_t slot, reg difference, unsigned places) {
    const reg sign = code.spare();
    code.emit(wide(subtract_borrow), sign, sign);
    code.emit(wide(differ), difference, sign);
    code.emit(wide(subtract), difference, sign);
    code.shift(wide(shift_left), sign, 63);
    code.emit(wide(join), sign, code.constant(form_of(places)));
    put_decimal(code, slot, {difference, sign});
    code.expect_places(slot, places);
}

// Both operands get the larger number of places, or those of the result.
template <const opcode& op>
void write_sum(writer& code, const rt_instruction* ip, operand_form form, std::optional<unsigned> fixed,
               ending end_as) {
    const unsigned left = code.likely_places(ip->a), most = std::max(left, right_places(code, ip, form)),
                   places = std::max(most, fixed.value_or(0)), wanted = fixed.value_or(places);
    if (places > shr::small_decimal::max_scale) return code.slow(always);
    if (places > wanted) code.claim(rax);
    const reg sum = raised(code, digits_at(code, ip->a, left), places - left),
              right = right_digits(code, ip, form, places);
    code.emit(wide(op), sum, right);
    code.release(right);
    if (op.byte == subtract.byte && places == wanted) return put_difference(code, ip->c, sum, places);
    code.slow(is_below);
    code.slow(is_negative);
    put_ended(code, ip->c, sum, places, wanted, end_as);
}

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

// ---- other types, comparisons, moves

// A whole number.
emitter conversions(std::uint16_t type, bool has_places) {
    return [=](writer& code, const rt_instruction* ip) {
        const unsigned places = has_places ? static_cast<unsigned>(ip->b) : 0;
        const reg number = code.spare();
        extend(code, number, code.number(place_of(ip->a, type)), type);
        put_digits(code, ip->c, raised(code, number, places), places);
    };
}

// A multiple of ten is even, and its half is one of five: times the inverse of five it gets smaller, and all
// other numbers get larger than any multiple can.
void strip_zeros(writer& code, const halves& number, std::int32_t places) {
    constexpr std::uint64_t inverse = 0xCCCC'CCCC'CCCC'CCCD, largest = ~std::uint64_t{0} / 5;
    const reg tenth = code.spare();
    const assembler::label done = code.new_label();
    for (; places; --places) {
        code.emit(wide(load), tenth, number.digits);
        code.shift(wide(shift_right), tenth, 1);
        code.jump(is_below, done);
        code.emit(wide(multiply), tenth, code.constant(inverse));
        code.emit(wide(compare), tenth, code.constant(largest));
        code.jump(is_above, done);
        code.emit(wide(load), number.digits, tenth);
        code.emit(wide(subtract), number.form,
                  code.constant(std::uint64_t{1} << shr::small_decimal::flags_shift));
    }
    code.place(done);
}
emitter moved_points(std::uint16_t type, bool is_ended) {
    return [=](writer& code, const rt_instruction* ip) {
        const reg digits = code.spare(), form = code.spare();
        extend(code, digits, code.number(ip->a), type);
        code.emit(wide(multiply), digits, code.constant(ip->bits));
        code.emit(wide(test), digits, digits);
        code.slow(is_negative);
        code.load_number(form, form_of(static_cast<unsigned>(ip->b)));
        if (!is_ended) strip_zeros(code, {digits, form}, ip->b);
        put_decimal(code, ip->c, {digits, form});
        code.expect_places(ip->c, static_cast<std::uint64_t>(ip->b));
    };
}

// A long or an int is made of what fits a long.
emitter conversions_to(std::uint16_t type) {
    return [=](writer& code, const rt_instruction* ip) {
        const unsigned places = code.likely_places(ip->a);
        code.claim(rax);
        const reg number = raised(code, digits_at(code, ip->a, places), 0);
        if (places)
            divide_by(code, number, static_cast<std::uint64_t>(power_of_ten[places]), ending::truncated);
        if (type != type_longlong) {
            code.emit(wide(compare), number, code.constant(INT32_MAX));
            code.slow(is_above);
        }
        if (type == type_int) code.emit(load_uint, number, number);
        code.put_number(place_of(ip->c, type), number);
    };
}
// Both numbers of the division are exact.
void write_double(writer& code, const rt_instruction* ip) {
    constexpr std::uint8_t exact_bits = 53;
    const unsigned places = code.likely_places(ip->a);
    const reg digits = digits_at(code, ip->a, places), upper = code.spare(), result = code.spare_real();
    code.emit(wide(load), upper, digits);
    code.shift(wide(shift_right), upper, exact_bits);
    code.slow(is_unequal);
    code.emit(differ_real, result, result);
    code.emit(wide(real_of_long), result, digits);
    if (places)
        code.emit(divide_real, result,
                  code.constant(std::bit_cast<std::uint64_t>(shr::small_decimal::real_power_of_ten[places])));
    code.put_real(ip->c, result);
}

// Ceiling and Int.
emitter whole_numbers(bool is_up) {
    return [=](writer& code, const rt_instruction* ip) {
        const unsigned places = code.likely_places(ip->a);
        const auto unit = static_cast<std::uint64_t>(power_of_ten[places]);
        code.claim(rax);
        const reg digits = raised(code, digits_at(code, ip->a, places), 0);
        if (is_up) {
            code.emit(wide(add), digits, code.constant(unit - 1));
            code.slow(is_negative);
        }
        if (places) divide_by(code, digits, unit, ending::truncated);
        put_digits(code, ip->c, digits, 0);
    };
}

// The second half is as expected, but for the sign.
void slow_but_for_sign(writer& code, reg form, unsigned places) {
    const reg other = code.spare();
    code.emit(wide(load), other, form);
    code.emit(wide(differ), other, code.constant(form_of(places)));
    code.shift(wide(shift_left), other, 1);
    code.slow(is_unequal);
    code.release(other);
}
void write_magnitude(writer& code, const rt_instruction* ip) {
    const unsigned places = code.likely_places(ip->a);
    const halves number = decimal_at(code, ip->a);
    slow_but_for_sign(code, number.form, places);
    put_digits(code, ip->c, number.digits, places);
}
void write_negation(writer& code, const rt_instruction* ip) {
    const unsigned places = code.likely_places(ip->a);
    const halves number = decimal_at(code, ip->a);
    slow_but_for_sign(code, number.form, places);
    code.emit(wide(test), number.digits, number.digits);
    code.slow(is_equal);
    const reg form = code.spare();
    code.emit(wide(load), form, number.form);
    code.emit(wide(differ), form, code.constant(std::uint64_t{1} << 63));
    put_decimal(code, ip->c, {number.digits, form});
    code.expect_places(ip->c, places);
}

// The right number is taken, with its places, where the relation to the left one holds.
operation_emitter chosen(condition takes_right) {
    return [=](writer& code, const rt_instruction* ip, operand_form form) {
        const unsigned left = code.likely_places(ip->a), right = right_places(code, ip, form),
                       most = std::max(left, right);
        if (most > shr::small_decimal::max_scale) return code.slow(always);
        const reg digits = raised(code, digits_at(code, ip->a, left), 0),
                  others = right_digits(code, ip, form, right), places = code.spare(),
                  other_places = code.spare();
        code.load_number(places, form_of(left));
        code.load_number(other_places, form_of(right));
        const reg compared = left < most ? raised(code, digits, most - left) : digits;
        code.emit(wide(compare), right < most ? raised(code, others, most - right) : others, compared);
        code.emit(wide(load_if(takes_right)), digits, others);
        code.emit(wide(load_if(takes_right)), places, other_places);
        put_decimal(code, ip->c, {digits, places});
        code.expect_places(ip->c, most);
    };
}

// A decimal that has the places, or is whole.
void write_places(writer& code, const rt_instruction* ip) {
    const auto places = static_cast<unsigned>(ip->b);
    const halves number = decimal_at(code, ip->a);
    const reg digits = code.spare(), form = code.spare();
    const assembler::label fits = code.new_label();
    code.emit(wide(load), digits, number.digits);
    code.emit(wide(load), form, number.form);
    code.emit(wide(differ), form, code.constant(form_of(places)));
    code.shift(wide(shift_left), form, 1);
    code.emit(wide(load), form, number.form);
    code.jump(is_equal, fits);
    code.emit(wide(compare), form, code.constant(form_of(0)));
    code.slow(is_unequal);
    code.emit(wide(load), digits, raised(code, digits, places));
    code.load_number(form, form_of(places));
    code.place(fits);
    put_decimal(code, ip->c, {digits, form});
    code.expect_places(ip->c, places);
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
    if (form == from_instruction && constant_with(ip, usual_places) == 0)
        return compare_with_zero(code, decimal_at(code, ip->a));
    const unsigned own = code.likely_places(ip->a), places = std::max(own, right_places(code, ip, form));
    const reg digits = digits_at(code, ip->a, own),
              left = own == places ? digits : raised(code, digits, places - own);
    code.emit(wide(compare), left, right_digits(code, ip, form, places));
}

void write_constant(writer& code, const rt_instruction* ip) {
    std::uint64_t digits, rest;
    std::memcpy(&digits, ip->data, sizeof digits);
    std::memcpy(&rest, static_cast<const std::byte*>(ip->data) + second_half, sizeof rest);
    code.put_constant(cell_of(ip->c), digits);
    code.put_constant(cell_of(ip->c) + second_half, rest);
    code.put_type(ip->c, type_decimal, value_word::heap);
    code.expect_places(ip->c, places_of_constant(ip));
}

void write_whole_decimal(writer& code, const rt_instruction* ip) {
    if (ip->b & value_flag::null) code.slow_if_null(ip->a);
    put_decimal(code, ip->c, decimal_at(code, ip->a));
    code.put_type(ip->c, type_decimal, value_word::heap);
    clear_flags(code, {at_frame, ip->c});
}

// Writes an operation whose result has so many places, if these are fixed.
using operation_writer = void (*)(writer& code, const rt_instruction* ip, operand_form form,
                                  std::optional<unsigned> places, ending end_as);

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

void add_functions(emitter_table& table) {
#define WHOLE(name, type)                                                                                 \
    add_function(table, *find_function(op_cnv_##name##_to_dec), conversions(type, false), may_come_back); \
    add_ended(table, find_function(op_cnv_##name##_to_dec)->run[plain], nullptr,                          \
              [](ending) { return conversions(type, true); })
    WHOLE(int, type_int);
    WHOLE(uint, type_uint);
    WHOLE(long, type_long);
    WHOLE(ulong, type_ulong);
    WHOLE(longlong, type_longlong);
#undef WHOLE
    for (std::uint16_t type : {type_int, type_long, type_longlong})
        add_function(table, *find_conversion(type_decimal, type), conversions_to(type), may_come_back);
    add_function(table, *find_function(op_cnv_dec_to_double), write_double, may_come_back);
    add_function(table, *find_ceiling(type_decimal), whole_numbers(true), may_come_back);
    add_function(table, steps_of_floor(type_decimal), whole_numbers(false), may_come_back);
    add_function(table, *find_function(op_abs_dec), write_magnitude, may_come_back);
    add_function(table, *find_function(op_negate_dec), write_negation, may_come_back);
}

}  // namespace

void add_decimals(emitter_table& table) {
    add_arithmetic(table, op_add_dec, write_sum<add>);
    add_arithmetic(table, op_sub_dec, write_sum<subtract>);
    add_arithmetic(table, op_mult_dec, write_product);
    add_arithmetic(table, op_div_dec, write_quotient);
    add_functions(table);
    add_operation(table, op_min_dec, chosen(is_below), may_come_back);
    add_operation(table, op_max_dec, chosen(is_above), may_come_back);
    for (ending end_as : {ending::rounded, ending::truncated})
        add_ending(table, steps_of(end_as), write_places);
    for (std::uint16_t type : {type_long, type_int})
        for (bool is_ended : {false, true})
            add_ending(table, steps_of_moved_point(type, is_ended), moved_points(type, is_ended));

    add_comparison(table, op_eq_dec, {compare_decimals, is_equal, false, may_come_back});
    add_comparison(table, op_ne_dec, {compare_decimals, is_unequal, false, may_come_back});
    add_comparison(table, op_gt_dec, {compare_decimals, is_above, false, may_come_back});
    add_comparison(table, op_ge_dec, {compare_decimals, is_not_below, false, may_come_back});
    add_comparison(table, op_lt_dec, {compare_decimals, is_below, false, may_come_back});
    add_comparison(table, op_le_dec, {compare_decimals, is_not_above, false, may_come_back});
    table.add(load_decimal, write_constant);
    table.add(make_decimal_whole, write_whole_decimal);
}

}  // namespace engine::machine
