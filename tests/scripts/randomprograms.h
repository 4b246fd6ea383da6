// Random programs that compute with all types, pass structures, arrays and references to their parts, change
// data in use, and fail anywhere. The function `run` of the class `random` returns a log.
#pragma once

#include <string>

namespace random_programs {

struct program {
    std::string source;
    bool may_end_rings;  // no destructor shows when objects end that only refer to each other
};
program make_program(unsigned seed);
// Loops over decimals with few or many places, near the limits of rounding and of 64 bits.
program make_sums(unsigned seed);
// Loops over numbers of all types, near the limits of each.
program make_numbers(unsigned seed);

}  // namespace random_programs
