// Decimals as amounts mostly are: not below 0, with digits that a word holds, and both operands with equally
// many places. All others are left to their steps.
//
// The first half of a decimal has the digits. The second one tells sign and places, so it is the same for all
// such numbers.
#include "../opcodes.h"
#include "../translation/steps/transfersteps.h"
#include "layouts.h"
#include "numberemitters.h"

namespace engine::machine {

namespace {

using shr::small_decimal::ending;

constexpr std::uint64_t form_of(unsigned places) {
    return (shr::small_decimal::always_set | places) << shr::small_decimal::flags_shift;
}
constexpr std::uint64_t no_amount = ~form_of(shr::small_decimal::max_scale);

// Of the result, where the instruction tells.
unsigned places_of(const rt_instruction* ip, operand_form form) {
    return static_cast<unsigned>(form == from_slot ? static_cast<std::int32_t>(ip->bits) : ip->b);
}

struct halves {
    reg digits, form;
};
halves decimal_at(writer& code, std::int32_t slot) {
    return {code.number(cell_of(slot)), code.number(cell_of(slot) + second_half)};
}

// The digits of a constant with so many places.
std::optional<std::uint64_t> constant_with(const rt_instruction* ip, unsigned places) {
    shr::small_decimal::parts number;
    if (places > shr::small_decimal::max_scale ||
        !take_apart(*static_cast<const shr_dec*>(ip->data), number) || number.digits < 0 ||
        number.scale > places || !raise(number, places))
        return {};
    return static_cast<std::uint64_t>(number.digits);
}

// How many places both operands must have: those of the result, where they are known, or of a constant. That
// is compared with amounts of money, if it has fewer.
std::optional<unsigned> common_places(const rt_instruction* ip, operand_form form,
                                      std::optional<unsigned> of_result) {
    constexpr unsigned of_money = 2;
    if (of_result || form == from_slot) return of_result;
    return std::max(of_money, static_cast<const shr_dec*>(ip->data)->flags & unsigned{UINT8_MAX});
}

// The places of the numbers with so many are compared, or at least that they are such amounts.
void expect_places(writer& code, reg form, std::optional<unsigned> places) {
    if (places)
        code.emit(wide(compare), form, code.constant(form_of(*places)));
    else
        code.emit(wide(test), form, code.constant(no_amount));
    code.slow(is_unequal);
}
reg load_constant(writer& code, const rt_instruction* ip, unsigned places) {
    const std::optional<std::uint64_t> digits = constant_with(ip, places);
    if (!digits) code.slow(always);
    const reg constant = code.spare();
    code.load_number(constant, digits.value_or(0));
    return constant;
}

// How digits that are too many are taken away: by a multiplication whose upper half is the quotient.
constexpr unsigned most_dropped = 6;
struct division {
    std::uint64_t half, most, reciprocal;
};
constexpr auto divisions = [] {
    std::array<division, most_dropped + 1> all{};
    for (unsigned i = 1; i <= most_dropped; ++i) {
        const auto power = static_cast<std::uint64_t>(shr::small_decimal::power_of_ten[i]);
        all[i] = {power / 2, UINT64_MAX / power, UINT64_MAX / power + 1};
    }
    return all;
}();
// Both registers are changed, and rax is claimed. Half a unit is left out when the result is subtracted from
// a larger number.
void round_digits(writer& code, const halves& number, unsigned places, bool is_subtracted) {
    const reg way = code.spare();
    const assembler::label fits = code.new_label();
    code.shift(wide(shift_right), number.form, shr::small_decimal::flags_shift);
    code.emit_number(subtract, number.form,
                     static_cast<std::int32_t>(shr::small_decimal::always_set | places));
    code.jump(is_equal, fits);
    code.emit_number(compare, number.form, most_dropped);
    code.slow(is_above);
    code.emit(load_address, number.form, memory{number.form, 0, number.form, 1});
    code.load_pointer(way, divisions.data());
    code.emit(load_address, way, memory{way, 0, number.form, 3});
    code.emit(wide(add), number.digits, memory{way, offsetof(division, half)});
    if (is_subtracted) code.emit_number(wide(subtract), number.digits, 1);
    code.emit(wide(compare), number.digits, memory{way, offsetof(division, most)});
    code.slow(is_not_below);
    code.emit(wide(load), rax, memory{way, offsetof(division, reciprocal)});
    code.emit(wide(load), way, at_frame);
    code.emit(wide(multiply_rax), rax, number.digits);
    code.emit(wide(load), number.digits, rdx);
    code.emit(wide(load), at_frame, way);
    code.place(fits);
    code.release(way);
}
halves copied(writer& code, const halves& number) {
    const halves copy = {code.spare(), code.spare()};
    code.emit(wide(load), copy.digits, number.digits);
    code.emit(wide(load), copy.form, number.form);
    return copy;
}
void put_decimal(writer& code, std::int32_t slot, reg digits, unsigned places) {
    code.put_number(cell_of(slot), digits);
    code.put_constant(cell_of(slot) + second_half, form_of(places));
}

// A sum or difference that needs a further bit, or a sign, is left to its step. When the result is rounded,
// the right number may have more places than that.
void write_sum(writer& code, const rt_instruction* ip, operand_form form, opcode op,
               std::optional<unsigned> rounded) {
    const bool rounds = rounded && form == from_slot;
    if (rounds) code.claim(rax);
    const std::optional<unsigned> places = common_places(ip, form, rounded);
    const halves left = decimal_at(code, ip->a);
    expect_places(code, left.form, places);
    reg right = no_register;
    if (form == from_instruction) {
        right = load_constant(code, ip, *places);
    } else {
        halves other = decimal_at(code, ip->b);
        if (rounds) {
            expect_places(code, other.form, {});
            other = copied(code, other);
            round_digits(code, other, *rounded, op.byte == subtract.byte);
            code.release(other.form);
        } else {
            code.emit(wide(compare), other.form, left.form);
            code.slow(is_unequal);
        }
        right = other.digits;
    }
    const reg sum = code.changed(cell_of(ip->c), left.digits, right);
    code.emit(wide(op), sum, right);
    // Half a unit less than zero becomes a whole one.
    code.slow(rounds && op.byte == subtract.byte ? is_not_above : is_below);
    code.put_number(cell_of(ip->c), sum);
    if (ip->c != ip->a) code.put_number(cell_of(ip->c) + second_half, left.form);
}

void write_product(writer& code, const rt_instruction* ip, operand_form form,
                   std::optional<unsigned> rounded) {
    if (rounded) code.claim(rax);
    const halves left = decimal_at(code, ip->a);
    expect_places(code, left.form, {});
    const halves product = copied(code, left);
    code.release(left.digits);
    code.release(left.form);
    std::uint64_t further = shr::small_decimal::always_set;
    reg right = no_register;
    if (form == from_instruction) {
        const unsigned places = static_cast<const shr_dec*>(ip->data)->flags & UINT8_MAX;
        right = load_constant(code, ip, places);
        further -= form_of(places) >> shr::small_decimal::flags_shift;
    } else {
        const halves other = decimal_at(code, ip->b);
        expect_places(code, other.form, {});
        code.emit(wide(add), product.form, other.form);
        code.release(other.form);
        right = other.digits;
    }
    code.emit(wide(subtract), product.form, code.constant(further << shr::small_decimal::flags_shift));
    const reg signs = code.spare();
    code.emit(wide(load), signs, product.digits);
    code.emit(wide(join), signs, right);
    code.slow(is_negative);
    code.release(signs);
    code.emit(wide(multiply), product.digits, right);
    code.slow(overflows);
    code.release(right);
    if (rounded) {
        round_digits(code, product, *rounded, false);
        return put_decimal(code, ip->c, product.digits, *rounded);
    }
    code.put_number(cell_of(ip->c), product.digits);
    code.put_number(cell_of(ip->c) + second_half, product.form);
}

void write_rounded(writer& code, const rt_instruction* ip, unsigned places) {
    code.claim(rax);
    const halves number = decimal_at(code, ip->a);
    expect_places(code, number.form, {});
    const halves copy = copied(code, number);
    round_digits(code, copy, places, false);
    put_decimal(code, ip->c, copy.digits, places);
}

void compare_decimals(writer& code, const rt_instruction* ip, operand_form form) {
    const std::optional<unsigned> places = common_places(ip, form, {});
    const halves left = decimal_at(code, ip->a);
    expect_places(code, left.form, places);
    if (form == from_instruction)
        return code.emit(wide(compare), left.digits, load_constant(code, ip, *places));
    const halves right = decimal_at(code, ip->b);
    code.emit(wide(compare), right.form, left.form);
    code.slow(is_unequal);
    code.emit(wide(compare), left.digits, right.digits);
}

void write_copy(writer& code, const rt_instruction* ip) {
    const halves number = decimal_at(code, ip->a);
    code.put_number(cell_of(ip->c), number.digits);
    code.put_number(cell_of(ip->c) + second_half, number.form);
}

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

// A whole number that is not below 0.
void write_whole(writer& code, const rt_instruction* ip, std::uint16_t type, unsigned places) {
    const reg digits = code.spare();
    extend(code, digits, code.number(place_of(ip->a, type)), type);
    code.emit(wide(test), digits, digits);
    code.slow(is_negative);
    if (places > shr::small_decimal::max_scale) return code.slow(always);
    if (places) {
        code.emit(wide(multiply), digits,
                  code.constant(static_cast<std::uint64_t>(shr::small_decimal::power_of_ten[places])));
        code.slow(overflows);
    }
    put_decimal(code, ip->c, digits, places);
}

const ending_steps& rounded_steps(step* plainly) {
    rt_instruction made{plainly};
    return *end_result(made, ending::rounded, 0);
}
// `write` gets the places of the result.
void add_rounded(emitter_table& table, const ending_steps& steps, operand_form form,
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
    add_comparison(table, op_gt_dec, {compare_decimals, is_above, false, may_come_back});
    add_comparison(table, op_ge_dec, {compare_decimals, is_not_below, false, may_come_back});
    add_comparison(table, op_lt_dec, {compare_decimals, is_below, false, may_come_back});
    add_comparison(table, op_le_dec, {compare_decimals, is_not_above, false, may_come_back});
    add_rounded(table, steps_of(ending::rounded), from_instruction, write_rounded);
    table.add(store_decimal_plain, write_copy);
    table.add(load_decimal, write_constant);
    table.add(make_decimal_whole, write_whole_operand, may_come_back);
}

}  // namespace engine::machine
