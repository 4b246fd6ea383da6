// Sums, products and comparisons of decimals of any size, inline. Like those of smalldecimal.h they give the
// very bytes that decimal.h gives, and answer false, writing nothing, where that has to look closer: here
// when digits get lost. A result may be the record of an operand.
#pragma once

#include "shr/decimalparts.h"

namespace shr::exact_decimal {

using i128 = __int128;

// The record in two words, of which the second one has the flags in front.
struct words {
    std::uint64_t low, high;

    explicit words(const shr_dec& value) {
        std::memcpy(&low, value.magnitude, sizeof low);
        std::memcpy(&high, value.magnitude + sizeof low, sizeof high);
    }
    u128 magnitude() const { return u128(high << 16 >> 16) << 64 | low; }
    unsigned scale() const { return static_cast<std::uint8_t>(high >> 48); }
    bool is_negative() const { return high >> 63; }
};

inline bool put_together(shr_dec& result, u128 magnitude, unsigned scale, bool is_negative) {
    if (magnitude >= magnitude_end || scale > unsigned{shr_dec_max_scale}) return false;
    shr::put_together(&result, magnitude, static_cast<int>(scale), is_negative);
    return true;
}

struct parts {
    i128 digits;
    unsigned scale;
};
inline parts take_apart(const shr_dec& value) {
    const words all(value);
    const auto magnitude = static_cast<i128>(all.magnitude());
    return {all.is_negative() ? -magnitude : magnitude, all.scale()};
}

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
inline bool align(const shr_dec& a, const shr_dec& b, parts& left, parts& right) {
    left = take_apart(a);
    right = take_apart(b);
    return align(left, right);
}

inline bool put_together(shr_dec& result, const parts& number) {
    const bool is_negative = number.digits < 0;
    return put_together(result, static_cast<u128>(is_negative ? -number.digits : number.digits), number.scale,
                        is_negative);
}
inline bool add(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    parts left, right;
    return align(a, b, left, right) && put_together(result, {left.digits + right.digits, left.scale});
}
inline bool subtract(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    parts left, right;
    return align(a, b, left, right) && put_together(result, {left.digits - right.digits, left.scale});
}
inline bool multiply(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    const words left(a), right(b);
    return !((left.high | right.high) << 16) &&
           put_together(result, u128(left.low) * right.low, left.scale() + right.scale(),
                        left.is_negative() != right.is_negative());
}

}  // namespace shr::exact_decimal
