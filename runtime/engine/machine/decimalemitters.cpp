// Decimals such as most amounts: the digits fit in a word, and both operands have equally many places. Whole
// numbers get the places of the other operand, and a number that is rounded may have more. Only sums and
// comparisons take numbers below 0. All others are left to their steps.
//
// The first half of a decimal has the digits. The second one has sign and places, so one comparison shows
// whether a number is such an amount.
#include "../opcodes.h"
#include "../translation/steps/transfersteps.h"
#include "layouts.h"
#include "numberemitters.h"

namespace engine::machine {

namespace {

using shr::small_decimal::rounding;

constexpr std::uint64_t form_of(unsigned places) {
    return (shr::small_decimal::always_set | places) << shr::small_decimal::flags_shift;
}
constexpr std::uint64_t no_amount = ~form_of(shr::small_decimal::max_scale);

// Returns the decimal places of the result, for instructions that tell them.
unsigned places_of(const rt_instruction* ip, operand_form form) {
    return static_cast<unsigned>(form == from_slot ? static_cast<std::int32_t>(ip->bits) : ip->b);
}

struct halves {
    reg digits, form;
};
halves decimal_at(writer& code, std::int32_t slot) {
    return {code.number(cell_of(slot)), code.number(cell_of(slot) + second_half)};
}

unsigned places_of_constant(const rt_instruction* ip) {
    return static_cast<const shr_dec*>(ip->data)->flags & unsigned{UINT8_MAX};
}
// The digits of a constant with so many places.
std::optional<std::int64_t> constant_with(const rt_instruction* ip, unsigned places) {
    shr::small_decimal::parts number;
    if (places > shr::small_decimal::max_scale ||
        !take_apart(*static_cast<const shr_dec*>(ip->data), number) || number.scale > places ||
        !raise(number, places))
        return {};
    return number.digits;
}
reg load_constant(writer& code, const rt_instruction* ip, unsigned places) {
    const std::optional<std::int64_t> digits = constant_with(ip, places);
    if (!digits) code.slow(always);
    const reg constant = code.spare();
    code.load_number(constant, static_cast<std::uint64_t>(digits.value_or(0)));
    return constant;
}

// Returns how many places both operands must have: those of the result, if known, or of a constant. With a
// constant there are at least 2, since the other operand is mostly an amount of money.
std::optional<unsigned> common_places(const rt_instruction* ip, operand_form form,
                                      std::optional<unsigned> of_result) {
    constexpr unsigned of_money = 2;
    if (of_result || form == from_slot) return of_result;
    return std::max(of_money, places_of_constant(ip));
}

// Sets the flags to equal if the number is not below 0 and has so many places, or any if none are given.
void compare_form(writer& code, reg form, std::optional<unsigned> places) {
    if (places)
        code.emit(wide(compare), form, code.constant(form_of(*places)));
    else
        code.emit(wide(test), form, code.constant(no_amount));
}

// Surplus digits are removed by a multiplication with the reciprocal, whose upper half is the quotient.
constexpr unsigned most_dropped = 6;
struct division {
    std::uint64_t half, most, reciprocal;
};
constexpr auto divisions = [] {
    std::array<division, most_dropped + 1> all{};
    for (unsigned i = 1; i <= most_dropped; ++i) {
        const auto power = static_cast<std::uint64_t>(shr::small_decimal::power_of_ten[i]);
        all[i] = {power / 2, UINT64_MAX / power - power / 2, UINT64_MAX / power + 1};
    }
    return all;
}();
// Rounds a number that is not below 0. All three registers and rax are changed. Half a unit is rounded down
// if the result is subtracted from a larger number.
void round_digits(writer& code, const halves& number, reg way, unsigned places, bool is_subtracted,
                  assembler::label slow) {
    const assembler::label fits = code.new_label();
    code.shift(wide(shift_right), number.form, shr::small_decimal::flags_shift);
    code.emit_number(subtract, number.form,
                     static_cast<std::int32_t>(shr::small_decimal::always_set | places));
    code.assembler::jump(is_equal, fits);
    code.emit_number(compare, number.form, most_dropped);
    code.assembler::jump(is_above, slow);
    code.emit(load_address, number.form, memory{number.form, 0, number.form, 1});
    code.load_pointer(way, divisions.data());
    code.emit(load_address, way, memory{way, 0, number.form, 3});
    code.emit(wide(compare), number.digits, memory{way, offsetof(division, most)});
    code.assembler::jump(is_not_below, slow);
    code.emit(wide(add), number.digits, memory{way, offsetof(division, half)});
    if (is_subtracted) code.emit_number(wide(subtract), number.digits, 1);
    code.emit(wide(load), rax, memory{way, offsetof(division, reciprocal)});
    code.emit(wide(load), way, at_frame);
    code.emit(wide(multiply_rax), rax, number.digits);
    code.emit(wide(load), number.digits, rdx);
    code.emit(wide(load), at_frame, way);
    code.place(fits);
}
halves copied(writer& code, const halves& number) {
    const halves copy = {code.spare(), code.spare()};
    code.emit(wide(load), copy.digits, number.digits);
    code.emit(wide(load), copy.form, number.form);
    return copy;
}
void put_decimal(writer& code, std::int32_t slot, const halves& number) {
    code.put_number(cell_of(slot), number.digits);
    code.put_number(cell_of(slot) + second_half, number.form);
}

// ---- with a sign, which the digits have while they are computed with

constexpr std::uint64_t sign = std::uint64_t{1} << 63;

// The processor's flags tell whether the digits are below 0.
void put_signed(writer& code, std::int32_t slot, const halves& number) {
    code.detour(is_negative, [&code, number](assembler::label) {
        code.emit(wide(negate), rax, number.digits);
        code.emit(wide(join), number.form, code.constant(sign));
    });
    put_decimal(code, slot, number);
}

// Gives a whole number that is not below 0 so many places.
void raise_whole(writer& code, const halves& number, unsigned places, assembler::label slow) {
    if (places > shr::small_decimal::max_scale) return code.assembler::jump(always, slow);
    compare_form(code, number.form, 0);
    code.assembler::jump(is_unequal, slow);
    code.emit(wide(multiply), number.digits,
              code.constant(static_cast<std::uint64_t>(shr::small_decimal::power_of_ten[places])));
    code.assembler::jump(overflows, slow);
    code.load_number(number.form, form_of(places));
}

struct wanted_places {
    std::optional<unsigned> of_both;    // places of both operands; none: any equal number
    std::optional<unsigned> of_result;  // places of the result, if it is rounded
    bool raises_whole;                  // a whole left number may be given `of_both` places
};
// The left form tells how many places both have. The right operand has been rounded to them, if need be.
struct operands {
    halves left;
    reg right;
};
operands take_operands(writer& code, const rt_instruction* ip, operand_form form, const wanted_places& wanted,
                       bool is_subtracted) {
    const std::optional<unsigned> places = wanted.of_both, rounded = wanted.of_result;
    const bool rounds = rounded && form == from_slot, raises = places && wanted.raises_whole;
    if (rounds) code.claim(rax);
    const halves kept = decimal_at(code, ip->a), left = copied(code, kept);
    for (reg each : {kept.digits, kept.form}) code.release(each);
    code.emit(wide(test), left.digits, left.digits);
    code.slow(is_negative);
    compare_form(code, left.form, places);
    code.detour(is_unequal, [&code, left, places, raises](assembler::label slow) {
        const assembler::label is_signed = code.new_label(), done = code.new_label();
        code.emit(wide(differ), left.form, code.constant(sign));
        compare_form(code, left.form, places);
        code.assembler::jump(is_equal, is_signed);
        if (raises) {
            code.emit(wide(differ), left.form, code.constant(sign));
            raise_whole(code, left, *places, slow);
        }
        code.assembler::jump(always, raises ? done : slow);
        code.place(is_signed);
        code.emit(wide(negate), rax, left.digits);
        code.place(done);
    });
    if (form == from_instruction)
        return {left, load_constant(code, ip, places.value_or(shr::small_decimal::max_scale))};

    const halves other = decimal_at(code, ip->b), right = copied(code, other);
    for (reg each : {other.digits, other.form}) code.release(each);
    const reg way = code.spare();
    code.emit(wide(test), right.digits, right.digits);
    code.slow(is_negative);
    code.emit(wide(compare), right.form, left.form);
    code.detour(is_unequal, [=, &code](assembler::label slow) {
        const assembler::label is_signed = code.new_label(), done = code.new_label();
        code.emit(wide(load), way, right.form);
        code.emit(wide(differ), way, code.constant(sign));
        code.emit(wide(compare), way, left.form);
        code.assembler::jump(rounds ? is_equal : is_unequal, rounds ? is_signed : slow);
        if (rounds) {
            compare_form(code, right.form, {});
            code.assembler::jump(is_unequal, slow);
            code.emit(wide(test), left.digits, left.digits);
            code.assembler::jump(is_negative, slow);
            round_digits(code, right, way, *rounded, is_subtracted, slow);
            // If the result is not above 0, half a unit must be rounded in the other direction.
            code.emit(wide(compare), left.digits, right.digits);
            if (is_subtracted) code.assembler::jump(is_not_above, slow);
            code.assembler::jump(always, done);
        }
        code.place(is_signed);
        code.emit(wide(negate), rax, right.digits);
        code.place(done);
    });
    for (reg each : {right.form, way}) code.release(each);
    return {left, right.digits};
}

void write_sum(writer& code, const rt_instruction* ip, operand_form form, opcode op,
               std::optional<unsigned> rounded) {
    const std::optional<unsigned> places = common_places(ip, form, rounded);
    const bool raises_whole = rounded || (places && places == places_of_constant(ip));
    const auto [left, right] =
        take_operands(code, ip, form, {places, rounded, raises_whole}, op.byte == subtract.byte);
    code.emit(wide(op), left.digits, right);
    code.slow(overflows);
    put_signed(code, ip->c, left);
}

void compare_decimals(writer& code, const rt_instruction* ip, operand_form form) {
    // Zero can be compared with numbers of any places.
    const bool is_zero = form == from_instruction && constant_with(ip, shr::small_decimal::max_scale) == 0;
    const std::optional<unsigned> places = is_zero ? std::nullopt : common_places(ip, form, {});
    const auto [left, right] = take_operands(code, ip, form, {places, {}, true}, false);
    code.emit(wide(compare), left.digits, right);
}

// ---- without a sign

void write_product(writer& code, const rt_instruction* ip, operand_form form,
                   std::optional<unsigned> rounded) {
    if (rounded) code.claim(rax);
    const halves left = decimal_at(code, ip->a);
    compare_form(code, left.form, {});
    code.slow(is_unequal);
    const halves product = copied(code, left);
    for (reg each : {left.digits, left.form}) code.release(each);
    std::uint64_t further = shr::small_decimal::always_set;
    reg right = no_register;
    if (form == from_instruction) {
        const unsigned places = places_of_constant(ip);
        right = load_constant(code, ip, places);
        further -= form_of(places) >> shr::small_decimal::flags_shift;
    } else {
        const halves other = decimal_at(code, ip->b);
        compare_form(code, other.form, {});
        code.slow(is_unequal);
        code.emit(wide(add), product.form, other.form);
        code.release(other.form);
        right = other.digits;
    }
    code.emit(wide(subtract), product.form, code.constant(further << shr::small_decimal::flags_shift));
    const reg way = code.spare();
    code.emit(wide(load), way, product.digits);
    code.emit(wide(join), way, right);
    code.slow(is_negative);
    code.emit(wide(multiply), product.digits, right);
    code.slow(overflows);
    if (rounded) {
        round_digits(code, product, way, *rounded, false, code.slow_way());
        code.load_number(product.form, form_of(*rounded));
    }
    put_decimal(code, ip->c, product);
}

void write_rounded(writer& code, const rt_instruction* ip, unsigned places) {
    code.claim(rax);
    const halves number = copied(code, decimal_at(code, ip->a));
    const reg way = code.spare();
    compare_form(code, number.form, places);
    code.detour(is_unequal, [=, &code](assembler::label slow) {
        const assembler::label fits = code.new_label();
        code.emit(wide(load), way, number.form);
        code.emit(wide(differ), way, code.constant(sign));
        compare_form(code, way, places);
        code.assembler::jump(is_equal, fits);
        compare_form(code, number.form, {});
        code.assembler::jump(is_unequal, slow);
        code.emit(wide(test), number.digits, number.digits);
        code.assembler::jump(is_negative, slow);
        round_digits(code, number, way, places, false, slow);
        code.load_number(number.form, form_of(places));
        code.place(fits);
    });
    put_decimal(code, ip->c, number);
}

void write_copy(writer& code, const rt_instruction* ip) { put_decimal(code, ip->c, decimal_at(code, ip->a)); }

void write_constant(writer& code, const rt_instruction* ip) {
    std::uint64_t parts[2];
    std::memcpy(parts, ip->data, sizeof parts);
    code.put_constant(cell_of(ip->c), parts[0]);
    code.put_constant(cell_of(ip->c) + second_half, parts[1]);
    code.put_type(ip->c, type_decimal, value_word::heap);
}
void write_whole_operand(writer& code, const rt_instruction* ip) {
    if (ip->b & value_flag::null) code.slow_if_null(ip->a);
    write_copy(code, ip);
    code.put_type(ip->c, type_decimal, value_word::heap);
    clear_flags(code, {at_frame, ip->c});
}

void write_whole(writer& code, const rt_instruction* ip, std::uint16_t type, unsigned places) {
    if (places > shr::small_decimal::max_scale) return code.slow(always);
    const halves number = {code.spare(), code.spare()};
    extend(code, number.digits, code.number(place_of(ip->a, type)), type);
    code.load_number(number.form, form_of(places));
    if (places) {
        code.emit(wide(multiply), number.digits,
                  code.constant(static_cast<std::uint64_t>(shr::small_decimal::power_of_ten[places])));
        code.slow(overflows);
    }
    code.emit(wide(test), number.digits, number.digits);
    put_signed(code, ip->c, number);
}

const step_pair& rounded_steps(step* plainly) {
    rt_instruction made{plainly};
    return *merged_with_rounding(made, rounding::rounded, 0);
}
// `write` gets the places of the result.
void add_rounded(emitter_table& table, const step_pair& steps, operand_form form,
                 const std::function<void(writer& code, const rt_instruction* ip, unsigned places)>& write) {
    const emitter rounded = [=](writer& code, const rt_instruction* ip) {
        write(code, ip, places_of(ip, form));
    };
    table.add(steps.plain, rounded, may_come_back);
    table.add(steps.marked, with_flags(rounded, marked, type_decimal, false), may_come_back);
}

using decimal_emitter =
    std::function<void(writer& code, const rt_instruction* ip, operand_form form, std::optional<unsigned>)>;
void add_decimal_operation(emitter_table& table, std::uint16_t opcode, const decimal_emitter& write) {
    add_operation(
        table, opcode,
        [=](writer& code, const rt_instruction* ip, operand_form form) { write(code, ip, form, {}); },
        may_come_back);
    for (operand_form form : {from_slot, from_instruction})
        add_rounded(
            table, rounded_steps(find_operation(opcode)->run[form][plain]), form,
            [=](writer& code, const rt_instruction* ip, unsigned places) { write(code, ip, form, places); });
}

void add_whole(emitter_table& table, std::uint16_t type) {
    const function_steps& steps = *find_conversion(type, type_decimal);
    add_function(
        table, steps, [=](writer& code, const rt_instruction* ip) { write_whole(code, ip, type, 0); },
        may_come_back);
    add_rounded(table, rounded_steps(steps.run[plain]), from_instruction,
                [=](writer& code, const rt_instruction* ip, unsigned places) {
                    write_whole(code, ip, type, places);
                });
}

}  // namespace

void add_decimals(emitter_table& table) {
    for (const auto& [code, op] : {std::pair{op_add_dec, add}, {op_sub_dec, subtract}})
        add_decimal_operation(
            table, code,
            [op = op](writer& to, const rt_instruction* ip, operand_form form,
                      std::optional<unsigned> places) { write_sum(to, ip, form, op, places); });
    add_decimal_operation(table, op_mult_dec, write_product);
    for (std::uint16_t type : {type_int, type_uint, type_long, type_ulong, type_longlong})
        add_whole(table, type);
    add_comparison(table, op_eq_dec, {compare_decimals, is_equal, false, may_come_back});
    add_comparison(table, op_ne_dec, {compare_decimals, is_unequal, false, may_come_back});
    add_comparison(table, op_gt_dec, {compare_decimals, is_greater, false, may_come_back});
    add_comparison(table, op_ge_dec, {compare_decimals, is_not_less, false, may_come_back});
    add_comparison(table, op_lt_dec, {compare_decimals, is_less, false, may_come_back});
    add_comparison(table, op_le_dec, {compare_decimals, is_not_greater, false, may_come_back});
    add_rounded(table, steps_of(rounding::rounded), from_instruction, write_rounded);
    table.add(store_decimal_plain, write_copy);
    table.add(load_decimal, write_constant);
    table.add(make_decimal_whole, write_whole_operand, may_come_back);
}

}  // namespace engine::machine
