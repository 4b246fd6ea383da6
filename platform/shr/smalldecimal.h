// Decimals whose digits fit a machine word, as nearly all amounts do. Their arithmetic is inline, and gives
// the very bytes that decimal.h gives. Each function answers false, and writes nothing, when a number is too
// large for it: the caller then asks decimal.h. A result may be the record of an operand.
#pragma once

#include <array>
#include <cstring>

#include "shr/decimal.h"

namespace shr::small_decimal {

// The most places of operands; it is a mask, too.
inline constexpr unsigned max_scale = 15;

inline constexpr auto power_of_ten = [] {
    std::array<std::int64_t, max_scale + 1> table{1};
    for (unsigned i = 1; i <= max_scale; ++i) table[i] = table[i - 1] * 10;
    return table;
}();

// In the upper half of the record.
inline constexpr unsigned flags_shift = 48;
inline constexpr std::uint64_t always_set = 0x200, negative = 0x8000;

struct parts {
    std::int64_t digits;
    unsigned scale;
};

inline bool take_apart(const shr_dec& value, parts& taken) {
    std::int64_t low, high;
    std::memcpy(&low, value.magnitude, sizeof low);
    std::memcpy(&high, value.magnitude + sizeof low, sizeof high);
    if (low < 0 || high & ~((always_set | negative | max_scale) << flags_shift)) return false;
    taken = {high < 0 ? -low : low, static_cast<unsigned>(high >> flags_shift) & max_scale};
    return true;
}

inline bool put_together(shr_dec& result, std::int64_t digits, unsigned scale) {
    auto bits = static_cast<std::uint64_t>(digits);
    const std::uint64_t low = digits < 0 ? -bits : bits;
    const std::uint64_t high = (always_set | scale) << flags_shift | (bits & negative << flags_shift);
    std::memcpy(&result, &low, sizeof low);
    std::memcpy(result.magnitude + sizeof low, &high, sizeof high);
    return true;
}

inline bool raise(parts& number, unsigned scale) {
    const unsigned more = scale - number.scale;
    number.scale = scale;
    return !__builtin_mul_overflow(number.digits, power_of_ten[more], &number.digits);
}

// Both get the larger scale.
inline bool align(const shr_dec& a, const shr_dec& b, parts& left, parts& right) {
    if (!take_apart(a, left) || !take_apart(b, right)) return false;
    if (left.scale == right.scale) return true;
    return left.scale < right.scale ? raise(left, right.scale) : raise(right, left.scale);
}

inline bool add(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    parts left, right;
    return align(a, b, left, right) && !__builtin_add_overflow(left.digits, right.digits, &left.digits) &&
           put_together(result, left.digits, left.scale);
}

inline bool subtract(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    parts left, right;
    return align(a, b, left, right) && !__builtin_sub_overflow(left.digits, right.digits, &left.digits) &&
           put_together(result, left.digits, left.scale);
}

inline bool multiply(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    parts left, right;
    return take_apart(a, left) && take_apart(b, right) &&
           !__builtin_mul_overflow(left.digits, right.digits, &left.digits) &&
           put_together(result, left.digits, left.scale + right.scale);
}

// When the quotient has few places, as after a division by 4 or 100. It has no zeros at its end.
inline bool divide(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    constexpr unsigned places = 4;
    parts left, right;
    if (!take_apart(a, left) || !take_apart(b, right) || !right.digits || left.scale + places < right.scale ||
        __builtin_mul_overflow(left.digits, power_of_ten[places], &left.digits))
        return false;
    std::int64_t whole = left.digits / right.digits;
    if (whole * right.digits != left.digits) return false;
    if (!whole) return put_together(result, 0, 0);
    unsigned scale = left.scale + places - right.scale;
    for (; scale > 3 && whole % 10000 == 0; scale -= 4) whole /= 10000;
    for (; scale > 1 && whole % 100 == 0; scale -= 2) whole /= 100;
    if (scale > 0 && whole % 10 == 0) whole /= 10, --scale;
    return put_together(result, whole, scale);
}

// The quotient, rounded to so many places. The full one has so many more that rounding it once before makes
// no half of what is none, as long as the divisor has no more digits than these.
inline bool divide_rounding(shr_dec& result, const shr_dec& a, const shr_dec& b, unsigned places) {
    constexpr std::int64_t end = power_of_ten[max_scale];
    parts left, right;
    if (!take_apart(a, left) || !take_apart(b, right) || !right.digits || places > max_scale) return false;
    const unsigned wanted = places + right.scale;
    if (wanted >= left.scale ? wanted - left.scale > max_scale || !raise(left, wanted)
                             : !raise(right, right.scale + left.scale - wanted))
        return false;
    if (right.digits >= end || right.digits <= -end) return false;
    const std::int64_t whole = left.digits / right.digits, rest = left.digits % right.digits,
                       size = right.digits < 0 ? -right.digits : right.digits;
    const std::int64_t last = (rest < 0 ? -rest : rest) * 2 >= size;
    return put_together(result, whole + ((left.digits ^ right.digits) < 0 ? -last : last), places);
}

// Dividing by what the compiler knows takes a multiplication.
inline std::int64_t drop_digits(std::int64_t digits, unsigned count) {
    switch (count) {
        case 1: return digits / 10;
        case 2: return digits / 100;
        case 3: return digits / 1000;
        case 4: return digits / 10000;
        default: return digits / power_of_ten[count];
    }
}

inline bool round(shr_dec& result, const shr_dec& value, unsigned places) {
    parts number;
    if (!take_apart(value, number) || places > max_scale) return false;
    if (number.scale == places) return put_together(result, number.digits, places);
    if (number.scale < places) return raise(number, places) && put_together(result, number.digits, places);
    const unsigned dropped = number.scale - places;
    const std::int64_t half = power_of_ten[dropped] / 2;
    return !__builtin_add_overflow(number.digits, number.digits < 0 ? -half : half, &number.digits) &&
           put_together(result, drop_digits(number.digits, dropped), places);
}

}  // namespace shr::small_decimal
