// Decimals as whole numbers of 128 bits with a scale. Where the result has no room, the functions return
// false and write nothing.
#pragma once

#include "shr/decimalparts.h"

namespace shr::exact_decimal {

using i128 = __int128;

struct parts {
    i128 digits;
    unsigned scale;
};

inline parts take_apart(const shr_dec& value) {
    const decimal_parts its = shr::take_apart(&value);
    const auto magnitude = static_cast<i128>(its.magnitude);
    return {its.negative ? -magnitude : magnitude, static_cast<unsigned>(its.scale)};
}

inline bool put_together(shr_dec& result, const parts& number) {
    const bool is_negative = number.digits < 0;
    const auto magnitude = static_cast<u128>(is_negative ? -number.digits : number.digits);
    if (magnitude >= magnitude_end || number.scale > unsigned{shr_dec_max_scale}) return false;
    shr::put_together(&result, magnitude, static_cast<int>(number.scale), is_negative);
    return true;
}

inline bool raise(parts& number, unsigned scale) {
    if (scale > unsigned{shr_dec_max_scale}) return false;
    const unsigned more = scale - number.scale;
    const u128 most = largest_before[more];
    if (static_cast<u128>(number.digits) + most > 2 * most) return false;
    number = {number.digits * static_cast<i128>(power_of_ten[more]), scale};
    return true;
}

}  // namespace shr::exact_decimal
