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

// Both get the larger scale.
inline bool align(parts& a, parts& b) {
    if (a.scale == b.scale) return true;
    parts& shorter = a.scale < b.scale ? a : b;
    const unsigned scale = a.scale < b.scale ? b.scale : a.scale, more = scale - shorter.scale;
    if (scale > unsigned{shr_dec_max_scale}) return false;
    const auto most = static_cast<i128>(largest_before[more]);
    if (shorter.digits > most || shorter.digits < -most) return false;
    shorter = {shorter.digits * static_cast<i128>(power_of_ten[more]), scale};
    return true;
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

// As shr_dec_div, for numbers that smalldecimal.h has left alone.
shr_dec* divide(shr_dec* result, const shr_dec& a, const shr_dec& b);

}  // namespace shr::exact_decimal
