// Random programs that compute with all types, pass structures, arrays and references to their parts around,
// change what others are using, and fail anywhere. The class `random` has the function `run`, which answers
// what it has seen.
#pragma once

#include <string>

namespace random_programs {

struct program {
    std::string source;
    bool may_end_rings;  // objects that only each other lead to, without a difference that scripts see
};
program make_program(unsigned seed);
// Loops over decimals with many or few places, near the borders of what is rounded and of what fits a word.
program make_sums(unsigned seed);
// The same over numbers of all types, near the borders of each.
program make_numbers(unsigned seed);

}  // namespace random_programs
