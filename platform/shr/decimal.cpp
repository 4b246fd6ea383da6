#include "shr/decimal.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>

#include "shr/decimalparts.h"

namespace shr {

namespace {

// Returns the bits that do not fit a magnitude.
u128 overhang(const u256& value) {
    return value.high << (128 - magnitude_bits) | value.low >> magnitude_bits;
}

// Drops digits until magnitude and scale fit, rounding once. Returns null and writes nothing when the number
// is too large even without places.
shr_dec* fit(shr_dec* result, const u256& magnitude, int scale, bool negative) {
    const int bits = bit_length(magnitude);
    if (bits <= magnitude_bits && scale <= shr_dec_max_scale)
        return put_together(result, magnitude.low, scale, negative);
    if (!bits) return put_together(result, 0, 0, false);
    // It has three digits too many for each ten bits, or somewhat more.
    int drop = std::max({1, (bits - magnitude_bits - 1) * 3 / 10, scale - shr_dec_max_scale});
    for (;; drop++) {
        if (drop > scale) return nullptr;
        if (drop >= powers_of_ten) return put_together(result, 0, 0, false);
        const u128 rounded = drop_digits(magnitude, drop);
        if (rounded >= magnitude_end) continue;
        return put_together(result, rounded, rounded ? scale - drop : 0, negative);
    }
}

shr_dec* made_or_failed(shr_dec* result, bool is_made) { return is_made ? result : fail(result); }

}  // namespace

shr_dec* from_digits(shr_dec* result, u128 digits, int exponent, bool negative) {
    if (digits == 0) return put_together(result, 0, std::clamp(-exponent, 0, shr_dec_max_scale), false);
    if (exponent <= 0) return made_or_failed(result, fit(result, {0, digits}, -exponent, negative));
    if (exponent >= powers_of_ten || digits > largest_before[exponent]) return fail(result);
    return put_together(result, digits * power_of_ten[exponent], 0, negative);
}

namespace {

// `a` has the larger scale.
shr_dec* sum(shr_dec* result, const decimal_parts& a, const decimal_parts& b) {
    const u256 own{0, a.magnitude}, other = multiply(b.magnitude, power_of_ten[a.scale - b.scale]);
    if (a.negative == b.negative) return fit(result, add(own, other), a.scale, a.negative);
    if (less(own, other)) return fit(result, subtract(other, own), a.scale, b.negative);
    return fit(result, subtract(own, other), a.scale, a.negative);
}

int compare_magnitudes(const decimal_parts& a, const decimal_parts& b) {
    if (a.scale > b.scale) return -compare_magnitudes(b, a);
    if (a.magnitude <= largest_before[b.scale - a.scale]) {
        const u128 raised = a.magnitude * power_of_ten[b.scale - a.scale];
        return (raised > b.magnitude) - (raised < b.magnitude);
    }
    return 1;
}

// Returns value * 10^digits, which must fit 256 bits.
u256 raised(u128 value, int digits) {
    const int first = std::min(digits, powers_of_ten - 1);
    u256 all = multiply(value, power_of_ten[first]);
    if (digits > first) {
        const u128 power = power_of_ten[digits - first], high = all.high * power;
        all = multiply(all.low, power);
        all.high += high;
    }
    return all;
}

// Extends the dividend by as many digits as make the quotient fill a magnitude. Returns null when the
// quotient is too large even without decimal places.
shr_dec* quotient(shr_dec* result, const decimal_parts& a, const decimal_parts& b) {
    const int bits = magnitude_bits + 1 + bit_length(b.magnitude) - bit_length(a.magnitude);
    int digits = std::min(bits * 30103 / 100000, shr_dec_max_scale - a.scale + b.scale);
    for (;; --digits) {
        const u256 dividend = raised(a.magnitude, digits);
        if (overhang(dividend) >= b.magnitude) continue;
        int scale = a.scale - b.scale + digits;
        if (scale < 0) return nullptr;
        u128 rest = 0, whole = divide(dividend, b.magnitude, rest);
        if (rest >= b.magnitude - rest) ++whole;
        if (whole == magnitude_end) {
            if (scale-- == 0) return nullptr;
            whole = (whole + 4) / 10;
        }
        strip_zeros(whole, scale);
        return put_together(result, whole, whole ? scale : 0, a.negative != b.negative);
    }
}

shr_dec* whole_power(shr_dec* result, shr_dec base, u128 exponent) {
    shr_dec power;
    bool is_one = true;
    for (; exponent; exponent >>= 1) {
        if (exponent & 1) {
            if (is_one)
                power = base;
            else if (!shr_dec_mul(&power, &power, &base))
                return fail(result);
            is_one = false;
        }
        if (exponent > 1 && !shr_dec_mul(&base, &base, &base)) return fail(result);
    }
    if (is_one) shr_dec_from_int(&power, 1);
    decimal_parts parts = take_apart(&power);
    strip_zeros(parts.magnitude, parts.scale);
    return put_together(result, parts.magnitude, parts.scale, parts.negative);
}

// Takes the reciprocal of a base below 1 first, of others last, so that no step leaves the range too early.
shr_dec* negative_power(shr_dec* result, const shr_dec* base, u128 exponent) {
    shr_dec one, turned;
    shr_dec_from_int(&one, 1);
    const decimal_parts parts = take_apart(base);
    if (!parts.magnitude) return fail(result);
    if (compare_magnitudes(parts, {1, 0, false}) < 0)
        return shr_dec_div(&turned, &one, base) ? whole_power(result, turned, exponent) : fail(result);
    if (whole_power(&turned, *base, exponent)) return shr_dec_div(result, &one, &turned);
    return put_together(result, 0, 0, false);
}

shr_dec* broken_power(shr_dec* result, const decimal_parts& base, const decimal_parts& exponent) {
    if (!base.magnitude) return exponent.negative ? fail(result) : put_together(result, 0, 0, false);
    if (base.negative) return fail(result);
    const long double size = to_long_double(exponent);
    const long double power = std::pow(to_long_double(base), exponent.negative ? -size : size);
    char text[64] = {};
    std::to_chars(text, std::end(text) - 1, power, std::chars_format::scientific, 17);
    shr_dec value;
    if (!shr_dec_from_ansi(&value, text)) return fail(result);
    decimal_parts parts = take_apart(&value);
    strip_zeros(parts.magnitude, parts.scale);
    return put_together(result, parts.magnitude, parts.scale, false);
}

shr_dec* cut(shr_dec* result, const shr_dec* value, int places, bool rounding) {
    const decimal_parts parts = take_apart(value);
    places = std::clamp(places, -35, shr_dec_max_scale);
    if (places >= parts.scale) {
        int raise = places - parts.scale;
        while (parts.magnitude > largest_before[raise]) raise--;
        return put_together(result, parts.magnitude * power_of_ten[raise], parts.scale + raise,
                            parts.negative);
    }
    const int drop = parts.scale - places;
    u128 left = 0;
    if (drop <= 34) left = (parts.magnitude + (rounding ? power_of_ten[drop] / 2 : 0)) / power_of_ten[drop];
    if (places >= 0) return put_together(result, left, places, parts.negative);
    return from_digits(result, left, left ? -places : 0, parts.negative);
}

}  // namespace
}  // namespace shr

using namespace shr;

shr_dec* shr_dec_add(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    const decimal_parts left = take_apart(a), right = take_apart(b);
    return made_or_failed(result,
                          left.scale < right.scale ? sum(result, right, left) : sum(result, left, right));
}
shr_dec* shr_dec_sub(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    shr_dec negated;
    return shr_dec_add(result, a, shr_dec_negate(&negated, b));
}
shr_dec* shr_dec_mul(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    const decimal_parts left = take_apart(a), right = take_apart(b);
    return made_or_failed(result, fit(result, multiply(left.magnitude, right.magnitude),
                                      left.scale + right.scale, left.negative != right.negative));
}
shr_dec* shr_dec_div(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    const decimal_parts left = take_apart(a), right = take_apart(b);
    if (!right.magnitude) return fail(result);
    if (!left.magnitude) return put_together(result, 0, 0, false);
    return made_or_failed(result, quotient(result, left, right));
}

shr_dec* shr_dec_mod(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    const decimal_parts left = take_apart(a), right = take_apart(b);
    if (!right.magnitude) return fail(result);
    if (left.scale >= right.scale) {
        const u256 divisor = multiply(right.magnitude, power_of_ten[left.scale - right.scale]);
        const u128 rest = divisor.high ? left.magnitude : left.magnitude % divisor.low;
        return put_together(result, rest, left.scale, left.negative);
    }
    // The dividend gets its missing places a few at a time, so that the remainder stays in 128 bits.
    u128 rest = left.magnitude % right.magnitude;
    for (int missing = right.scale - left.scale; missing > 0; missing -= 4)
        rest = rest * power_of_ten[std::min(missing, 4)] % right.magnitude;
    return put_together(result, rest, right.scale, left.negative);
}

shr_dec* shr_dec_power(shr_dec* result, const shr_dec* base, const shr_dec* exponent) {
    const decimal_parts parts = take_apart(exponent);
    u128 whole = parts.magnitude;
    if (parts.scale) {
        if (whole % power_of_ten[parts.scale]) return broken_power(result, take_apart(base), parts);
        whole /= power_of_ten[parts.scale];
    }
    return parts.negative && whole ? negative_power(result, base, whole) : whole_power(result, *base, whole);
}

shr_dec* shr_dec_min(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    *result = shr_dec_compare(b, a) < 0 ? *b : *a;
    return result;
}

shr_dec* shr_dec_max(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    *result = shr_dec_compare(b, a) > 0 ? *b : *a;
    return result;
}

shr_dec* shr_dec_abs(shr_dec* result, const shr_dec* value) {
    const decimal_parts parts = take_apart(value);
    return put_together(result, parts.magnitude, parts.scale, false);
}

shr_dec* shr_dec_negate(shr_dec* result, const shr_dec* value) {
    const decimal_parts parts = take_apart(value);
    return put_together(result, parts.magnitude, parts.scale, !parts.negative);
}

// Works for every decimal. These quicker ways must give the same result:
// - small_decimal::round and rounded endings (smalldecimal.h)
// - round_digits of machine code (engine/machine/decimalemitters.cpp)
// - drop_digits (wide.h), by which sums, products and read digits lose digits; quotients are rounded above
// - masks, which round the digits of a text (texts/masknumber.cpp, texts/plainmask.cpp)
// Only com::rounded differs: it rounds halves to the even digit, as automation does.
shr_dec* shr_dec_round(shr_dec* result, const shr_dec* value, int places) {
    // Most numbers have so many places already.
    const decimal_parts parts = take_apart(value);
    if (parts.scale == places) return put_together(result, parts.magnitude, parts.scale, parts.negative);
    return cut(result, value, places, true);
}

shr_dec* shr_dec_truncate(shr_dec* result, const shr_dec* value, int places) {
    return cut(result, value, places, false);
}

std::int16_t shr_dec_compare(const shr_dec* a, const shr_dec* b) {
    const decimal_parts left = take_apart(a), right = take_apart(b);
    const bool left_negative = left.negative && left.magnitude,
               right_negative = right.negative && right.magnitude;
    if (left_negative != right_negative) return left_negative ? -1 : 1;
    const int order = left.scale == right.scale
                          ? (left.magnitude > right.magnitude) - (left.magnitude < right.magnitude)
                          : compare_magnitudes(left, right);
    return static_cast<std::int16_t>(left_negative ? -order : order);
}
