// Arithmetic and order of items. Whole numbers are computed in 64 bits, so that no sum of amounts wraps
// around.
#pragma once

#include <cmath>
#include <string_view>

#include "shr/smalldecimal.h"
#include "shr/text.h"

namespace gridlet {

// Operations on two items of one type. They return false when there is no result, such as on overflow.
inline bool add(std::int64_t& sum, std::int64_t a, std::int64_t b) {
    // The builtin returns true on overflow and stores the wrapped sum all the same, so the caller
    // must not use it after false.
    return !__builtin_add_overflow(a, b, &sum);
}
inline bool subtract(std::int64_t& rest, std::int64_t a, std::int64_t b) {
    return !__builtin_sub_overflow(a, b, &rest);
}
inline bool multiply(std::int64_t& product, std::int64_t a, std::int64_t b) {
    return !__builtin_mul_overflow(a, b, &product);
}
inline bool add(double& sum, double a, double b) { return std::isfinite(sum = a + b); }
inline bool subtract(double& rest, double a, double b) { return std::isfinite(rest = a - b); }
inline bool multiply(double& product, double a, double b) { return std::isfinite(product = a * b); }
// Needs no test for zero: 1.0 / 0.0 is infinite and 0.0 / 0.0 is not a number, and neither is
// finite.
inline bool divide(double& part, double a, double b) { return std::isfinite(part = a / b); }
inline bool power(double& result, double a, double b) { return std::isfinite(result = std::pow(a, b)); }
inline bool add(shr_dec& sum, const shr_dec& a, const shr_dec& b) {
    // The small form is tried first, and the library computes only what that form cannot. A null
    // pointer from the library becomes false.
    return shr::small_decimal::add(sum, a, b) || shr_dec_add(&sum, &a, &b);
}
inline bool subtract(shr_dec& rest, const shr_dec& a, const shr_dec& b) {
    return shr::small_decimal::subtract(rest, a, b) || shr_dec_sub(&rest, &a, &b);
}
inline bool multiply(shr_dec& product, const shr_dec& a, const shr_dec& b) {
    return shr::small_decimal::multiply(product, a, b) || shr_dec_mul(&product, &a, &b);
}
inline bool divide(shr_dec& part, const shr_dec& a, const shr_dec& b) { return shr_dec_div(&part, &a, &b); }
inline bool power(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    return shr_dec_power(&result, &a, &b);
}

inline bool remainder(std::int64_t& rest, std::int64_t a, std::int64_t b) {
    // The smallest 64-bit number % -1 would overflow, though any remainder by -1 is 0. For b = 0
    // the rest is set to 0 as well, but the result is false.
    rest = b == 0 || b == -1 ? 0 : a % b;
    return b;
}
inline bool remainder(double& rest, double a, double b) { return std::isfinite(rest = std::fmod(a, b)); }
inline bool remainder(shr_dec& rest, const shr_dec& a, const shr_dec& b) {
    return shr_dec_mod(&rest, &a, &b);
}

template <typename T>
inline int order_of(T a, T b) {
    // Gives 1, 0 or -1. A difference a - b could overflow.
    return (a > b) - (a < b);
}
inline int order_of(const shr_dec& a, const shr_dec& b) {
    shr::small_decimal::parts left, right;
    // The digits can be compared directly only once align has succeeded; otherwise the library
    // compares the decimals.
    if (!shr::small_decimal::align(a, b, left, right)) return shr_dec_compare(&a, &b);
    return order_of(left.digits, right.digits);
}
inline int order_of(std::u16string_view a, std::u16string_view b) {
    // The lengths are not passed on, so both views must cover texts that end with a zero unit.
    return shr_text_compare(a.data(), b.data());
}

template <typename T, typename Given>
inline bool smaller(T& found, Given a, Given b) {
    // Of two equal items this takes b, while larger takes a. The result is true in either case, in
    // the same form as the operations that can fail.
    found = order_of(a, b) < 0 ? a : b;
    return true;
}
template <typename T, typename Given>
inline bool larger(T& found, Given a, Given b) {
    found = order_of(a, b) < 0 ? b : a;
    return true;
}

inline std::int64_t absolute(std::int64_t number) {
    // Negates without a sign, since negating the smallest number would overflow. That number comes
    // back unchanged and still negative.
    return number < 0 ? static_cast<std::int64_t>(0 - static_cast<std::uint64_t>(number)) : number;
}
inline double absolute(double number) { return std::fabs(number); }
inline shr_dec absolute(const shr_dec& number) {
    shr_dec size;
    return *shr_dec_abs(&size, &number);
}
inline std::int64_t ceiling(std::int64_t number) { return number; }
inline double ceiling(double number) { return std::ceil(number); }
inline shr_dec ceiling(const shr_dec& number) {
    shr_dec whole, one;
    shr_dec_truncate(&whole, &number, 0);
    shr_dec_from_longlong(&one, 1);
    // Truncation goes towards zero: 2.3 becomes 2, which is smaller, so 1 is added. For -2.3 the
    // result -2 is already the ceiling.
    return order_of(whole, number) < 0 ? *shr_dec_add(&whole, &whole, &one) : whole;
}
inline std::int64_t floor(std::int64_t number) { return number; }
inline double floor(double number) { return std::floor(number); }
inline shr_dec floor(const shr_dec& number) {
    shr_dec negated;
    // Uses floor(x) = -ceiling(-x): -2.3 is turned to 2.3, rounded up to 3 and turned back to -3.
    negated = ceiling(*shr_dec_negate(&negated, &number));
    return *shr_dec_negate(&negated, &negated);
}

}  // namespace gridlet
