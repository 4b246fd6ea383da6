// Rounds decimals that are kept as whole numbers.
#pragma once

#include "shr/exactdecimal.h"

namespace com {

using shr::exact_decimal::i128;

// Returns the digits with `wanted` instead of `places` decimal places. Halves go to the even digit.
inline i128 rounded(i128 digits, unsigned places, unsigned wanted) {
    if (wanted >= places) return digits;
    const auto divisor = static_cast<i128>(shr::power_of_ten[places - wanted]);
    const i128 quotient = digits / divisor, rest = digits % divisor;
    const i128 twice = rest < 0 ? -rest * 2 : rest * 2;
    const bool is_up = twice > divisor || (twice == divisor && quotient % 2 != 0);
    return quotient + (is_up ? (digits < 0 ? -1 : 1) : 0);
}

}  // namespace com
