// Steps that compute and compare numbers, by the opcodes that they stand for.
#pragma once

#include <cmath>

#include "../translation.h"
#include "shr/smalldecimal.h"

namespace engine {

// The right operand can stand in the instruction. Where no operand can be null, a plain step neither looks at
// flags nor writes them, and a marked one writes them for code that reads them later.
enum operand_form { from_slot = 0, from_instruction = 1 };
enum null_form { nullable = 0, plain = 1, marked = 2 };

struct operation_steps {
    std::uint16_t type;
    step* run[2][3];  // by operand and null form
};
// Functions of one operand, at a.
struct function_steps {
    std::uint16_t type;
    step* run[3];  // by null form
};
struct comparison_steps {
    std::uint16_t type;
    step* value[2][2];    // gives a boolean
    step* jump[2][2][2];  // jumps when the boolean is false, or true
};

// Steps whose result has so many places. A plain one writes no flags.
struct ending_steps {
    step *plain, *marked;
};

// Null for opcodes that go through their handler.
const operation_steps* find_operation(std::uint16_t opcode);
const function_steps* find_function(std::uint16_t opcode);
// Null when it is the same type, or no number.
const function_steps* find_conversion(std::uint16_t source, std::uint16_t target);
// Reads a number of the type from the text behind the instruction (textsteps.h), to c. Null for other types.
step* find_reading(std::uint16_t type);
// The steps of `ceiling`, whose opcode takes numbers of two types.
const function_steps* find_ceiling(std::uint16_t type);
// Steps for a double or a decimal.
const function_steps& steps_of_floor(std::uint16_t type);
// Of a double.
const function_steps& steps_of_sign();
const comparison_steps* find_comparison(std::uint16_t opcode);

// A double whose reciprocal is as exact as itself.
inline bool is_power_of_two(double value) {
    int exponent;
    return std::abs(std::frexp(value, &exponent)) == 0.5 && std::abs(exponent) < 1000;
}

// The decimal at a, rounded to as many places as the int at b says, to c.
step round_decimal_to;
// For the decimal at a, with b places.
const ending_steps& steps_of(shr::small_decimal::ending end_as);
// For the instruction that has just made a decimal, which takes less than ending it afterwards. Null when it
// can't.
const ending_steps* end_result(rt_instruction& made, shr::small_decimal::ending end_as, std::uint32_t places);
// For an instruction whose decimal becomes a double at once. Null for others.
const ending_steps* give_double(const rt_instruction& made);

// OR of booleans that may be null.
step either_holds;

// In front of the test at the end of a loop: an addition that counts the rounds does that test, too.
void join_counting(rt_instruction& last);
// That addition's own step; null for other steps than joined ones.
step* addition_in(step* joined);

}  // namespace engine
