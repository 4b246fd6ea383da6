// Sums, products and comparisons of decimals of any size, inline. Like those of smalldecimal.h they give the
// very bytes that decimal.h gives, and answer false, writing nothing, where that has to look closer: here
// when digits get lost. A result may be the record of an operand.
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

// ---- with numbers that are taken apart: the result is the first of them

[[gnu::always_inline]] inline bool raise(parts& number, unsigned scale) {
    if (scale > unsigned{shr_dec_max_scale}) return false;
    const unsigned more = scale - number.scale;
    const u128 most = largest_before[more];
    if (static_cast<u128>(number.digits) + most > 2 * most) return false;
    number = {number.digits * static_cast<i128>(power_of_ten[more]), scale};
    return true;
}

// Both get the larger scale. A reference to the one that is raised would keep them out of registers.
[[gnu::always_inline]] inline bool align(parts& a, parts& b) {
    if (a.scale == b.scale) return true;
    return a.scale < b.scale ? raise(a, b.scale) : raise(b, a.scale);
}

inline bool add(parts& a, parts b) {
    if (!align(a, b)) return false;
    a.digits += b.digits;
    return true;
}
inline bool subtract(parts& a, parts b) {
    if (!align(a, b)) return false;
    a.digits -= b.digits;
    return true;
}
inline bool multiply(parts& a, parts b) {
    const auto left = static_cast<std::int64_t>(a.digits), right = static_cast<std::int64_t>(b.digits);
    if (left != a.digits || right != b.digits) return false;
    a = {i128{left} * right, a.scale + b.scale};
    return true;
}

// ---- with records

template <bool (*operation)(parts&, parts)>
inline bool compute(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    parts left = take_apart(a);
    return operation(left, take_apart(b)) && put_together(result, left);
}

// ---- for numbers that those of smalldecimal.h have left alone: digits may get lost. Only what has no result
// gives false, and writes nothing.

bool add_long(shr_dec& result, const shr_dec& a, const shr_dec& b);
bool subtract_long(shr_dec& result, const shr_dec& a, const shr_dec& b);
bool multiply_long(shr_dec& result, const shr_dec& a, const shr_dec& b);
bool divide_long(shr_dec& result, const shr_dec& a, const shr_dec& b);

}  // namespace shr::exact_decimal
