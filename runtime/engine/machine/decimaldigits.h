// Decimals, as amounts mostly are: with digits that fill one word, and with as many places as expected
// (writer::likely_places). All others are left to their steps; products and quotients leave those below 0,
// too.
//
// The first half of a decimal has the digits. The second one tells sign and places, and is the same for all
// numbers from 0 on that have as many.
#pragma once

#include "numberemitters.h"
#include "shr/smalldecimal.h"

namespace engine::machine {

using shr::small_decimal::ending;
using shr::small_decimal::power_of_ten;

constexpr std::uint64_t form_of(unsigned places) {
    return (shr::small_decimal::always_set | places) << shr::small_decimal::flags_shift;
}

struct halves {
    reg digits, form;
};

halves decimal_at(writer& code, std::int32_t slot);
void put_decimal(writer& code, std::int32_t slot, const halves& number);
// Makes sure of the places that the number at the slot probably has.
reg digits_at(writer& code, std::int32_t slot, unsigned places);
void put_digits(writer& code, std::int32_t slot, reg digits, unsigned places);

// A constant with so many places. Nothing for one that doesn't fit.
std::optional<std::int64_t> signed_constant(const rt_instruction* ip, unsigned places);
// Nor for one that is below 0.
std::optional<std::int64_t> constant_with(const rt_instruction* ip, unsigned places);
unsigned places_of_constant(const rt_instruction* ip);
unsigned right_places(writer& code, const rt_instruction* ip, operand_form form);

// A copy with more places, which still fits 63 bits.
reg raised(writer& code, reg digits, unsigned more);
// The right operand, with so many places.
reg right_digits(writer& code, const rt_instruction* ip, operand_form form, unsigned places);
// By a multiplication that leaves the quotient in the upper half. The number has 63 bits, the divisor is
// above 1.
void divide_by(writer& code, reg number, std::uint64_t divisor, ending end_as);

// ---- with a sign: it stands in the form

// Sets the processor's flags: equal for a number that has so many places, whatever its sign. `other` is used.
void compare_places(writer& code, reg form, unsigned places, reg other);
// Gives the digits their sign. The number has so many places.
void apply_sign(writer& code, reg digits, reg form, unsigned places);
// Takes the sign away again. `form` has it in all its bits, and becomes the form.
void split_sign(writer& code, const halves& number, unsigned places);
// The same for a form that has nothing yet.
void split_digits(writer& code, const halves& number, unsigned places);
// The right one of two numbers with equally many places. A constant that is not below 0 needs no form.
halves right_halves(writer& code, const rt_instruction* ip, operand_form form, unsigned places);
// Both have them, or it is a constant that can.
bool has_places(writer& code, const rt_instruction* ip, operand_form form, unsigned places);
// A new number, with the sign in its digits.
void put_signed(writer& code, std::int32_t slot, reg digits, unsigned places);
void jump_if_signed(writer& code, const halves& left, const halves& right, unsigned places,
                    assembler::label to);
// Both digits are copies.
void apply_signs(writer& code, const halves& left, const halves& right, unsigned places);

// Steps whose results have so many places.
void add_ending(emitter_table& table, const ending_steps& steps, const emitter& write);
// Those that do the same as `made`, and end its result. The instruction has that constant, if it takes one.
void add_ended(emitter_table& table, step* made, const shr_dec* constant,
               const std::function<emitter(ending end_as)>& write);

}  // namespace engine::machine
