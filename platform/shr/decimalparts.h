// A decimal taken apart, as its arithmetic and its conversions work with it.
#pragma once

#include <cstring>

#include "shr/decimal.h"
#include "shr/wide.h"

namespace shr {

constexpr int magnitude_bits = 112;
constexpr u128 magnitude_end = u128(1) << magnitude_bits;

// The largest magnitude that so many more digits can follow.
inline constexpr std::array<u128, powers_of_ten> largest_before = [] {
    std::array<u128, powers_of_ten> table{};
    for (int i = 0; i < powers_of_ten; i++) table[i] = (magnitude_end - 1) / power_of_ten[i];
    return table;
}();

struct decimal_parts {
    u128 magnitude;
    int scale;
    bool negative;
};

inline decimal_parts take_apart(const shr_dec* value) {
    u128 bits;
    std::memcpy(&bits, value, sizeof bits);
    const int scale = value->flags & 0xFF;
    return {bits & (magnitude_end - 1), scale < shr_dec_max_scale ? scale : shr_dec_max_scale,
            (value->flags & 0x8000) != 0};
}

// The magnitude is below magnitude_end and the scale is one that exists.
inline shr_dec* put_together(shr_dec* result, u128 magnitude, int scale, bool negative) {
    const std::uint32_t flags =
        0x200u | static_cast<std::uint32_t>(scale) | (negative && magnitude ? 0x8000u : 0u);
    const u128 bits = magnitude | u128(flags) << magnitude_bits;
    std::memcpy(result, &bits, sizeof bits);
    return result;
}

// Its size, with an error of less than two of its last bits.
inline long double to_long_double(const decimal_parts& parts) {
    return static_cast<long double>(parts.magnitude) / static_cast<long double>(power_of_ten[parts.scale]);
}

inline shr_dec* fail(shr_dec* result) {
    *result = shr_dec_zero;
    return nullptr;
}

// digits * 10^exponent.
shr_dec* from_digits(shr_dec* result, u128 digits, int exponent, bool negative);

}  // namespace shr
