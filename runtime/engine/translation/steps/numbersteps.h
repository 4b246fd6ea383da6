// Steps that compute and compare numbers, by the opcodes that they stand for.
#pragma once

#include <cmath>

#include "../translation.h"
#include "shr/smalldecimal.h"

namespace engine {

// Where the right operand stands, and what is known of nulls. Where no operand can be null, a plain step
// neither reads nor writes flags, and a marked one writes them for code that reads them later.
enum operand_form { from_slot = 0, from_instruction = 1 };
enum null_form { nullable = 0, plain = 1, marked = 2 };

struct operation_steps {
    std::uint16_t type;
    step* run[2][3];  // indexed by operand_form and null_form
};
// Steps for functions of one operand, which lies at a.
struct function_steps {
    std::uint16_t type;
    step* run[3];  // indexed by null_form
};
struct comparison_steps {
    std::uint16_t type;
    step* value[2][2];    // gives a boolean
    step* jump[2][2][2];  // jumps when the result is false, or true
};

// One piece of work in two forms.
struct step_pair {
    step *plain, *marked;  // the marked one also writes the flags of the result
};

// These two return null for opcodes that run through their handler.
const operation_steps* find_operation(std::uint16_t opcode);
const function_steps* find_function(std::uint16_t opcode);
// Returns null when both types are the same, or one is no number.
const function_steps* find_conversion(std::uint16_t source, std::uint16_t target);
// Returns the step that reads a number of the type from the text behind the instruction (textsteps.h), and
// writes it to c. Null for other types.
step* find_reading(std::uint16_t type);
// Returns the steps of the function Ceiling, whose opcode takes numbers of two types.
const function_steps* find_ceiling(std::uint16_t type);
// Returns steps that round down. The type is double or decimal.
const function_steps& steps_of_floor(std::uint16_t type);
// Returns steps that give the sign of a double.
const function_steps& steps_of_sign();
const comparison_steps* find_comparison(std::uint16_t opcode);

// Whether the reciprocal of the double is as exact as the double.
inline bool is_power_of_two(double value) {
    int exponent;
    return std::abs(std::frexp(value, &exponent)) == 0.5 && std::abs(exponent) < 1000;
}

// Rounds the decimal at a to as many places as the int at b says, and writes it to c.
step round_decimal_to;
// Returns the steps that round or cut the decimal at a to b places.
const step_pair& steps_of(shr::small_decimal::rounding how);
// Returns steps that do the work of `made`, and round or cut its decimal at once. Null when there are none.
const step_pair* merged_with_rounding(rt_instruction& made, shr::small_decimal::rounding how,
                                      std::uint32_t places);
// Returns steps that do the work of `made`, and make its decimal a double at once. Null when there are none.
const step_pair* merged_with_conversion(const rt_instruction& made);

// `or` of the booleans at a and b, which may be null.
step either_holds;

}  // namespace engine
