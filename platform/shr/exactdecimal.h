// Computes with decimals as whole numbers of 128 bits with a scale. Where the result has no room, the
// functions return false and write nothing.
#pragma once

#include "shr/decimalparts.h"
#include "shr/smalldecimal.h"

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

// Cuts or rounds a long number to fewer places. Returns false when the digits are too many, or too close to
// the border between two results for this quick way.
template <small_decimal::rounding how>
inline bool shorten(small_decimal::parts& result, const shr_dec& value, unsigned places) {
    const decimal_parts number = shr::take_apart(&value);
    const int dropped = number.scale - static_cast<int>(places), length = bit_length(number.magnitude);
    if (dropped <= 0 || !length) return false;
    // The first 64 bits of the number give the quotient and at least `certain` bits of its fraction.
    constexpr int certain = 20, least = 24, most = 62;
    const int fraction = 62 + length_of_power[dropped] - length;
    if (fraction < least || fraction > most) return false;
    const auto first = static_cast<std::uint64_t>(number.magnitude << (128 - length) >> 64),
               reciprocal = static_cast<std::uint64_t>(reciprocals[dropped] >> 64);
    auto quotient = static_cast<std::uint64_t>(u128(first) * reciprocal >> 65);
    if (how == small_decimal::rounding::rounded) quotient += std::uint64_t{1} << (fraction - 1);
    const std::uint64_t moved = quotient + (std::uint64_t{1} << (fraction - certain - 1));
    if (!(moved >> (fraction - certain) << (64 - certain))) return false;
    const auto digits = static_cast<std::int64_t>(quotient >> fraction);
    result = {number.negative ? -digits : digits, places};
    return true;
}

// Computes a sum or difference rounded to `places`. One of the numbers must have no more places than that.
template <bool (*operation)(small_decimal::parts&, small_decimal::parts)>
inline bool compute_rounded(shr_dec& result, const shr_dec& a, const shr_dec& b, unsigned places) {
    constexpr auto shorten_it = shorten<small_decimal::rounding::rounded>;
    const auto is_short = [places](const shr_dec& value, small_decimal::parts& taken) {
        return small_decimal::take_apart(value, taken) && taken.scale <= places;
    };
    small_decimal::parts left, right;
    return (is_short(a, left) ? shorten_it(right, b, places)
                              : is_short(b, right) && shorten_it(left, a, places)) &&
           operation(left, right) && small_decimal::put_together(result, left);
}

// ---- for numbers that smalldecimal.h can't take. Digits may get lost; false means that there is no result.

bool add(shr_dec& result, const shr_dec& a, const shr_dec& b);
bool subtract(shr_dec& result, const shr_dec& a, const shr_dec& b);
bool multiply(shr_dec& result, const shr_dec& a, const shr_dec& b);
bool divide(shr_dec& result, const shr_dec& a, const shr_dec& b);

}  // namespace shr::exact_decimal
