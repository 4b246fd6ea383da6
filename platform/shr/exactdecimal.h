// Decimals of any size as whole numbers with a sign and a scale. What has no room there gives false, and
// writes nothing.
#pragma once

#include "shr/decimalparts.h"

namespace shr::exact_decimal {

using i128 = __int128;

struct parts {
    i128 digits;
    unsigned scale;
};

inline parts take_apart(const shr_dec& value) {
    std::uint64_t low, high;
    std::memcpy(&low, value.magnitude, sizeof low);
    std::memcpy(&high, value.magnitude + sizeof low, sizeof high);
    const auto magnitude = static_cast<i128>(u128(high << 16 >> 16) << 64 | low);
    return {high >> 63 ? -magnitude : magnitude, static_cast<std::uint8_t>(high >> 48)};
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

// ---- for numbers that smalldecimal.h has left alone: digits may get lost. Only what has no result gives
// false.

bool add(shr_dec& result, const shr_dec& a, const shr_dec& b);
bool subtract(shr_dec& result, const shr_dec& a, const shr_dec& b);
bool multiply(shr_dec& result, const shr_dec& a, const shr_dec& b);
bool divide(shr_dec& result, const shr_dec& a, const shr_dec& b);

}  // namespace shr::exact_decimal
