// A decimal taken apart, as its arithmetic and its conversions work with it.
#pragma once

#include <cstring>

#include "shr/decimal.h"
#include "shr/wide.h"

namespace shr {

constexpr int magnitude_bits = 112;
constexpr u128 magnitude_end = u128(1) << magnitude_bits;

// The largest magnitude that can be multiplied by 10^index.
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

// The magnitude must be below magnitude_end, and the scale at most shr_dec_max_scale.
inline shr_dec* put_together(shr_dec* result, u128 magnitude, int scale, bool negative) {
    const std::uint32_t flags =
        0x200u | static_cast<std::uint32_t>(scale) | (negative && magnitude ? 0x8000u : 0u);
    const u128 bits = magnitude | u128(flags) << magnitude_bits;
    std::memcpy(result, &bits, sizeof bits);
    return result;
}

// Whether bytes from outside are a decimal as the functions of decimal.h write it.
inline bool is_decimal(const shr_dec& bytes) {
    const decimal_parts parts = take_apart(&bytes);
    shr_dec same;
    put_together(&same, parts.magnitude, parts.scale, parts.negative);
    return std::memcmp(&same, &bytes, sizeof same) == 0;
}

// Divides multiples of 10^digits without a division. A multiple becomes the quotient when it is multiplied by
// `factor` and rotated right by `digits` bits; any other number then is above `largest`.
template <typename Number>
struct exact_division {
    static constexpr int all_bits = sizeof(Number) * 8;

    explicit constexpr exact_division(int power)
        : digits(power), factor(1), largest(~Number{0} / static_cast<Number>(power_of_ten[power])) {
        // Finds the inverse of 5^power; each round doubles the number of right bits.
        const auto fives = static_cast<Number>(power_of_ten[power] >> power);
        for (int bits = 1; bits < all_bits; bits *= 2) factor *= 2 - fives * factor;
    }
    // Returns false and changes nothing when the number is no multiple, or has fewer decimal places.
    bool divides(Number& value, int& scale) const {
        const Number product = value * factor, turned = product >> digits | product << (all_bits - digits);
        if (turned > largest || scale < digits) return false;
        value = turned;
        scale -= digits;
        return true;
    }
    int digits;
    Number factor, largest;
};
template <typename Number>
inline constexpr exact_division<Number> exact_divisions[] = {
    exact_division<Number>(16), exact_division<Number>(8), exact_division<Number>(4),
    exact_division<Number>(2), exact_division<Number>(1)};

// Removes zeros at the end of the decimal places. Most numbers have none or one.
template <typename Number>
void strip_zeros(Number& magnitude, int& scale) {
    const auto& last = exact_divisions<Number>[4];
    if (!last.divides(magnitude, scale) || !last.divides(magnitude, scale)) return;
    for (const auto& by : exact_divisions<Number>)
        while (by.divides(magnitude, scale)) {
        }
}

// Returns the absolute value, with an error of less than two units of its last bit.
inline long double to_long_double(const decimal_parts& parts) {
    return static_cast<long double>(parts.magnitude) / static_cast<long double>(power_of_ten[parts.scale]);
}

inline shr_dec* fail(shr_dec* result) {
    *result = shr_dec_zero;
    return nullptr;
}

// Returns digits * 10^exponent, or null when it is too large.
shr_dec* from_digits(shr_dec* result, u128 digits, int exponent, bool negative);

}  // namespace shr
