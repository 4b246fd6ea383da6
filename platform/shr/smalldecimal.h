// Decimals whose digits fit a machine word, as nearly all amounts do. Their arithmetic is inline, and gives
// the same bytes as decimal.h. Each function returns false, and writes no record, when a number is too large
// for it: the caller then uses decimal.h. A result may be the record of an operand.
#pragma once

#include <array>
#include <cstring>

#include "shr/decimal.h"

namespace shr::small_decimal {

// The largest scale of operands; also used as a bit mask.
inline constexpr unsigned max_scale = 15;

inline constexpr auto power_of_ten = [] {
    std::array<std::int64_t, max_scale + 1> table{1};
    for (unsigned i = 1; i <= max_scale; ++i) table[i] = table[i - 1] * 10;
    return table;
}();

inline constexpr auto real_power_of_ten = [] {
    std::array<double, max_scale + 1> table{};
    for (unsigned i = 0; i <= max_scale; ++i) table[i] = static_cast<double>(power_of_ten[i]);
    return table;
}();

// Bits in the upper half of the record.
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

inline bool put_together(shr_dec& result, const parts& number) {
    return put_together(result, number.digits, number.scale);
}

// ---- with numbers that are taken apart: the result replaces the first, which a failure may spoil

inline bool raise(parts& number, unsigned scale) {
    const unsigned more = scale - number.scale;
    number.scale = scale;
    return !__builtin_mul_overflow(number.digits, power_of_ten[more], &number.digits);
}

// Both get the larger scale.
inline bool align(parts& a, parts& b) {
    if (a.scale == b.scale) return true;
    return a.scale < b.scale ? raise(a, b.scale) : raise(b, a.scale);
}

inline bool add(parts& a, parts b) {
    return align(a, b) && !__builtin_add_overflow(a.digits, b.digits, &a.digits);
}
inline bool subtract(parts& a, parts b) {
    return align(a, b) && !__builtin_sub_overflow(a.digits, b.digits, &a.digits);
}
inline bool multiply(parts& a, parts b) {
    a.scale += b.scale;
    return !__builtin_mul_overflow(a.digits, b.digits, &a.digits);
}

inline bool find_remainder(parts& a, parts b) {
    if (!align(a, b) || !b.digits) return false;
    // The processor faults when it divides the smallest number by -1.
    a.digits = b.digits == -1 ? 0 : a.digits % b.digits;
    return true;
}

// Returns one of the numbers with its own scale; the first when they are equal.
inline bool find_smaller(parts& a, parts b) {
    parts left = a, right = b;
    if (!align(left, right)) return false;
    if (right.digits < left.digits) a = b;
    return true;
}
inline bool find_larger(parts& a, parts b) {
    parts left = a, right = b;
    if (!align(left, right)) return false;
    if (right.digits > left.digits) a = b;
    return true;
}

inline void strip_zeros(parts& number) {
    for (; number.scale > 3 && number.digits % 10000 == 0; number.scale -= 4) number.digits /= 10000;
    for (; number.scale > 0 && number.digits % 10 == 0; --number.scale) number.digits /= 10;
}

// For whole exponents. The result has no zeros at the end of its places.
inline bool raise_to(parts& a, parts b) {
    constexpr std::int64_t most = 16;
    if (b.scale || b.digits < 0 || b.digits > most) return false;
    parts power{1, 0};
    for (; b.digits; --b.digits)
        if (!multiply(power, a)) return false;
    if (power.scale > max_scale) return false;
    strip_zeros(power);
    a = power;
    return true;
}

// For quotients with few places, as after division by 4 or 100; without zeros at the end of the places.
inline bool divide(parts& a, parts b) {
    constexpr unsigned places = 4;
    if (!b.digits || a.scale + places < b.scale ||
        __builtin_mul_overflow(a.digits, power_of_ten[places], &a.digits))
        return false;
    std::int64_t whole = a.digits / b.digits;
    if (whole * b.digits != a.digits) return false;
    a = {whole, whole ? a.scale + places - b.scale : 0};
    strip_zeros(a);
    return true;
}

// How surplus digits are dropped.
enum class rounding { rounded, truncated };

// Finds the quotient with so many places, as a whole number, and the remainder. `b` may be raised to a larger
// scale for that.
inline bool divide_whole(std::int64_t& quotient, std::int64_t& rest, parts a, parts& b, unsigned places) {
    constexpr std::int64_t end = power_of_ten[max_scale];
    if (!b.digits || places > max_scale) return false;
    const unsigned wanted = places + b.scale;
    if (wanted >= a.scale ? wanted - a.scale > max_scale || !raise(a, wanted)
                          : !raise(b, b.scale + a.scale - wanted))
        return false;
    if (b.digits >= end || b.digits <= -end) return false;
    quotient = a.digits / b.digits;
    rest = a.digits % b.digits;
    return true;
}

// Divides and rounds in one step. The result is the same as when a full quotient is rounded afterwards, as
// long as the divisor has at most max_scale digits.
template <rounding how>
inline bool divide(parts& a, parts b, unsigned places) {
    std::int64_t whole, rest;
    const bool is_negative = (a.digits ^ b.digits) < 0;
    if (!divide_whole(whole, rest, a, b, places)) return false;
    const std::int64_t size = b.digits < 0 ? -b.digits : b.digits;
    const std::int64_t last = how == rounding::rounded && (rest < 0 ? -rest : rest) * 2 >= size;
    a = {whole + (is_negative ? -last : last), places};
    return true;
}

template <rounding how>
[[gnu::always_inline]] inline bool drop(std::int64_t& digits, std::int64_t unit) {
    const std::int64_t half = how == rounding::rounded ? unit / 2 : 0;
    if (__builtin_add_overflow(digits, digits < 0 ? -half : half, &digits)) return false;
    digits /= unit;
    return true;
}

template <rounding how = rounding::rounded>
inline bool set_places(parts& number, unsigned places) {
    if (number.scale == places) return true;
    if (places > max_scale) return false;
    if (number.scale < places) return raise(number, places);
    const unsigned dropped = number.scale - places;
    number.scale = places;
    // Dividing by a constant takes only a multiplication.
    if (dropped == 2) return drop<how>(number.digits, 100);
    if (dropped == 1) return drop<how>(number.digits, 10);
    if (dropped == 4) return drop<how>(number.digits, 10000);
    return dropped <= max_scale && drop<how>(number.digits, power_of_ten[dropped]);
}

inline bool negate(parts& number) {
    number.digits = -number.digits;
    return true;
}
inline bool make_positive(parts& number) {
    if (number.digits < 0) number.digits = -number.digits;
    return true;
}
// These return the next whole number that is not below, or not above.
inline bool round_up(parts& number) {
    const std::int64_t unit = power_of_ten[number.scale], whole = number.digits / unit;
    number = {whole + (number.digits > whole * unit), 0};
    return true;
}
inline bool round_down(parts& number) {
    const std::int64_t unit = power_of_ten[number.scale], whole = number.digits / unit;
    number = {whole - (number.digits < whole * unit), 0};
    return true;
}

// Rounds the shortest digits that stand for a double. No two decimals of up to 15 digits become the same
// double, and a larger one becomes no smaller double. So where the product is too close to the border between
// two results to tell, the number is compared with that border as a double.
template <rounding how = rounding::rounded>
inline bool set_places(parts& result, double value, unsigned places) {
    constexpr double largest = 1e13, doubtful = 0.01, half = how == rounding::rounded ? 0.5 : 0;
    if (places > max_scale) return false;
    const double size = value < 0 ? -value : value, power = real_power_of_ten[places],
                 sum = size * power + half;
    if (!(sum < largest)) return false;
    auto digits = static_cast<std::int64_t>(sum);
    const auto border = static_cast<double>(static_cast<std::int64_t>(sum + 0.5));
    if (sum - border < doubtful && border - sum < doubtful)
        digits = static_cast<std::int64_t>(border) - (size < (border - half) / power);
    result = {value < 0 ? -digits : digits, places};
    return true;
}

// Both numbers of the division are exact, so the result is rounded once.
inline bool to_double(double& result, const parts& number) {
    constexpr std::int64_t exact = std::int64_t{1} << 53;
    if (number.digits > exact || number.digits < -exact || number.scale > max_scale) return false;
    result = static_cast<double>(number.digits) / real_power_of_ten[number.scale];
    return true;
}
// Returns the quotient as a double. A decimal quotient has so many digits that rounding to them first would
// change nothing, as long as the divisor is that short.
inline bool divide_to_double(double& result, parts a, parts b) {
    constexpr std::int64_t exact = std::int64_t{1} << 53, end = 1 << 28;
    if (!align(a, b) || a.digits > exact || a.digits < -exact || b.digits >= end || b.digits <= 0)
        return false;
    result = static_cast<double>(a.digits) / static_cast<double>(b.digits);
    return true;
}

// ---- with records

template <bool (*operation)(parts&, parts)>
inline bool compute(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    parts left, right;
    return take_apart(a, left) && take_apart(b, right) && operation(left, right) &&
           put_together(result, left);
}
inline bool add(shr_dec& result, const shr_dec& a, const shr_dec& b) { return compute<add>(result, a, b); }
inline bool subtract(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    return compute<subtract>(result, a, b);
}
inline bool multiply(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    return compute<multiply>(result, a, b);
}
inline bool round(shr_dec& result, const shr_dec& value, unsigned places) {
    parts number;
    return take_apart(value, number) && set_places(number, places) && put_together(result, number);
}
inline bool align(const shr_dec& a, const shr_dec& b, parts& left, parts& right) {
    return take_apart(a, left) && take_apart(b, right) && align(left, right);
}

}  // namespace shr::small_decimal
