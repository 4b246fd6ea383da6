// Decimals and other types, what compares decimals, and what moves them.
#include <bit>

#include "../opcodes.h"
#include "../translation/steps/transfersteps.h"
#include "decimaldigits.h"
#include "layouts.h"

namespace engine::machine {

namespace {

// Of whole numbers.
emitter conversions(std::uint16_t type, bool has_places) {
    return [=](writer& code, const rt_instruction* ip) {
        const unsigned places = has_places ? static_cast<unsigned>(ip->b) : 0;
        const reg number = code.spare();
        extend(code, number, code.number(place_of(ip->a, type)), type);
        if (places) {
            code.emit(wide(multiply), number,
                      code.constant(static_cast<std::uint64_t>(power_of_ten[places])));
            code.slow(overflows);
        }
        put_signed(code, ip->c, number, places);
    };
}

// A multiple of ten is even, and its half is one of five: times the inverse of five it gets smaller, and all
// other numbers get larger than any multiple can.
void strip_zeros(writer& code, const halves& number, unsigned places) {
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
// By 10, 100 ..., when few places come of it: most other quotients have too many digits.
void write_tenths(writer& code, const rt_instruction* ip, operand_form form) {
    constexpr unsigned most = 4;
    if (form == from_slot) return code.slow(always);
    const std::optional<std::int64_t> divisor = constant_with(ip, places_of_constant(ip));
    const auto* power = std::ranges::find(power_of_ten, divisor.value_or(0));
    const auto more = static_cast<unsigned>(power - power_of_ten.begin()) - places_of_constant(ip),
               left = code.likely_places(ip->a), places = left + more;
    if (power == power_of_ten.end() || more > most || places > most) return code.slow(always);
    const halves tenths = {code.spare(), code.spare()};
    code.emit(wide(load), tenths.digits, digits_at(code, ip->a, left));
    code.load_number(tenths.form, form_of(places));
    strip_zeros(code, tenths, places);
    put_decimal(code, ip->c, tenths);
    code.expect_places(ip->c, places);
}
// Of a whole number and a constant. Its digits are a product (steps_of_moved_point).
emitter moved_points(std::uint16_t type, bool is_ended) {
    return [=](writer& code, const rt_instruction* ip) {
        const auto places = static_cast<unsigned>(ip->b);
        const halves number = {code.spare(), code.spare()};
        extend(code, number.digits, code.number(ip->a), type);
        code.emit(wide(multiply), number.digits, code.constant(ip->bits));
        split_digits(code, number, places);
        if (!is_ended) strip_zeros(code, number, places);
        put_decimal(code, ip->c, number);
        code.expect_places(ip->c, places);
    };
}

// The double with so many places, as a whole number that is below the limit; `back` is the same as a double.
reg nearest_digits(writer& code, reg number, unsigned places, std::int64_t limit, reg back) {
    const reg digits = code.spare(), moved = code.spare();
    code.emit(copy_real, back, number);
    code.emit(multiply_real, back,
              code.constant(std::bit_cast<std::uint64_t>(shr::small_decimal::real_power_of_ten[places])));
    code.emit(wide(nearest_long), digits, back);
    code.emit(wide(load), moved, digits);
    code.emit(wide(add), moved, code.constant(static_cast<std::uint64_t>(limit)));
    code.emit(wide(compare), moved, code.constant(static_cast<std::uint64_t>(2 * limit)));
    code.slow(is_above);
    code.release(moved);
    return digits;
}
// A double that stands for an amount with two places. Others have more digits.
void write_decimal_of_double(writer& code, const rt_instruction* ip) {
    constexpr unsigned places = 2;
    const reg real = code.real(ip->a), back = code.spare_real(), form = code.spare();
    const halves number = {nearest_digits(code, real, places, power_of_ten[15], back), form};
    code.emit(differ_real, back, back);
    code.emit(wide(real_of_long), back, number.digits);
    code.emit(divide_real, back,
              code.constant(std::bit_cast<std::uint64_t>(shr::small_decimal::real_power_of_ten[places])));
    code.emit(compare_real, back, real);
    code.slow(is_unequal);
    split_digits(code, number, places);
    strip_zeros(code, number, places);
    put_decimal(code, ip->c, number);
    code.expect_places(ip->c, places);
}
// The nearest number with so many places, unless it is nearly as far to the next one.
void write_rounded_double(writer& code, const rt_instruction* ip) {
    constexpr double far = 0.49;
    const auto places = static_cast<unsigned>(ip->b);
    const reg size = code.spare_real(), back = code.spare_real();
    const reg digits = nearest_digits(code, code.real(ip->a), places, power_of_ten[13], size);
    code.emit(differ_real, back, back);
    code.emit(wide(real_of_long), back, digits);
    code.emit(subtract_real, size, back);
    code.emit(load_real, back, code.constant(~(std::uint64_t{1} << 63)));
    code.emit(intersect_real, size, back);
    code.emit(compare_real, size, code.constant(std::bit_cast<std::uint64_t>(far)));
    code.slow(is_above);
    put_signed(code, ip->c, digits, places);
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
    const halves number = decimal_at(code, ip->a);
    const reg digits = code.spare(), upper = code.spare(), result = code.spare_real();
    code.emit(wide(load), upper, number.digits);
    code.shift(wide(shift_right), upper, exact_bits);
    code.slow(is_unequal);
    code.emit(wide(load), digits, number.digits);
    apply_sign(code, digits, number.form, places);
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

void write_magnitude(writer& code, const rt_instruction* ip) {
    const unsigned places = code.likely_places(ip->a);
    const halves number = decimal_at(code, ip->a);
    compare_places(code, number.form, places, code.spare());
    code.slow(is_unequal);
    put_digits(code, ip->c, number.digits, places);
}
void write_negation(writer& code, const rt_instruction* ip) {
    const unsigned places = code.likely_places(ip->a);
    const halves number = decimal_at(code, ip->a);
    const reg form = code.spare();
    compare_places(code, number.form, places, form);
    code.slow(is_unequal);
    code.emit(wide(test), number.digits, number.digits);
    code.slow(is_equal);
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
    compare_places(code, number.form, places, form);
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
// Signed digits are moved up, so that the smallest one becomes 0.
void compare_even(writer& code, const rt_instruction* ip, operand_form form, unsigned places) {
    const halves left = decimal_at(code, ip->a), right = right_halves(code, ip, form, places);
    const reg digits = code.spare(), others = code.spare();
    const assembler::label are_signed = code.new_label(), are_ready = code.new_label();
    code.emit(wide(load), digits, left.digits);
    code.emit(wide(load), others, right.digits);
    jump_if_signed(code, left, right, places, are_signed);
    code.jump(always, are_ready);
    code.place(are_signed);
    apply_signs(code, {digits, left.form}, {others, right.form}, places);
    for (reg each : {digits, others}) code.emit(wide(differ), each, code.constant(std::uint64_t{1} << 63));
    code.place(are_ready);
    code.emit(wide(compare), digits, others);
}
void compare_decimals(writer& code, const rt_instruction* ip, operand_form form) {
    if (form == from_instruction && constant_with(ip, places_of_constant(ip)) == 0)
        return compare_with_zero(code, decimal_at(code, ip->a));
    const unsigned own = code.likely_places(ip->a), places = std::max(own, right_places(code, ip, form));
    if (has_places(code, ip, form, own)) return compare_even(code, ip, form, own);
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
    const function_steps& of_double = *find_function(op_cnv_double_to_dec);
    add_function(table, of_double, write_decimal_of_double, may_come_back);
    rt_instruction rounded{of_double.run[plain]};
    add_ending(table, *end_result(rounded, ending::rounded, 0), write_rounded_double);
    add_function(table, *find_ceiling(type_decimal), whole_numbers(true), may_come_back);
    add_function(table, steps_of_floor(type_decimal), whole_numbers(false), may_come_back);
    add_function(table, *find_function(op_abs_dec), write_magnitude, may_come_back);
    add_function(table, *find_function(op_negate_dec), write_negation, may_come_back);
}

}  // namespace

void add_decimal_moves(emitter_table& table) {
    add_functions(table);
    add_operation(table, op_div_dec, write_tenths, may_come_back);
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
