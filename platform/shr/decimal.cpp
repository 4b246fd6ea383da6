#include "shr/decimal.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>

#include "shr/decimalparts.h"
#include "shr/exactdecimal.h"

namespace shr {

namespace {

// Returns the bits that do not fit a magnitude.
u128 overhang(const u256& value) {
    return value.high << (128 - magnitude_bits) | value.low >> magnitude_bits;
}

// How many digits a number of a given bit length must lose to fit a magnitude: `least`, or one more when its
// first 128 bits are above `border`.
struct excess {
    int least;
    u128 border;
};
constexpr auto excess_of = [] {
    std::array<excess, 2 * magnitude_bits + 1> table{};
    for (int bits = 0; bits <= 2 * magnitude_bits; ++bits) {
        int least = 0;
        while (bit_length(power_of_ten[least]) < bits - magnitude_bits) ++least;
        const u128 power = power_of_ten[least];
        const int length = bit_length(power);
        table[bits] = {least, length == bits - magnitude_bits ? (power << (128 - length)) - 1 : ~u128(0)};
    }
    return table;
}();

// Drops digits until magnitude and scale fit, rounding once. Returns null and writes nothing when the number
// is too large even without places. Inline, since passing 256 bits in memory would stall the processor.
[[gnu::always_inline]] inline shr_dec* fit(shr_dec* result, const u256& magnitude, int scale, bool negative) {
    const int bits = bit_length(magnitude);
    if (bits <= magnitude_bits && scale <= shr_dec_max_scale)
        return put_together(result, magnitude.low, scale, negative);
    if (!bits) return put_together(result, 0, 0, false);
    const u128 first = first_bits(magnitude, bits);
    const excess& known = excess_of[bits];
    int drop = std::max(known.least + (first > known.border), scale - shr_dec_max_scale);
    for (;; drop++) {
        if (drop > scale) return nullptr;
        if (drop >= powers_of_ten) return put_together(result, 0, 0, false);
        const u128 rounded = drop_digits(magnitude, first, bits, drop);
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

// Adds numbers when their sum loses digits or needs more than 128 bits on the way. `a` has the larger scale.
[[gnu::noinline]] shr_dec* long_sum(shr_dec* result, const decimal_parts& a, const decimal_parts& b) {
    const u256 own{0, a.magnitude}, other = multiply(b.magnitude, power_of_ten[a.scale - b.scale]);
    if (a.negative == b.negative) return fit(result, add(own, other), a.scale, a.negative);
    if (less(own, other)) return fit(result, subtract(other, own), a.scale, b.negative);
    return fit(result, subtract(own, other), a.scale, a.negative);
}

// `a` has the larger scale. Inline for the same reason as fit().
[[gnu::always_inline]] inline shr_dec* sum(shr_dec* result, const decimal_parts& a, const decimal_parts& b) {
    const int more = a.scale - b.scale;
    const u128 other = b.magnitude * power_of_ten[more];
    const bool is_less = a.magnitude < other;
    const u128 magnitude = a.negative == b.negative ? a.magnitude + other
                           : is_less                ? other - a.magnitude
                                                    : a.magnitude - other;
    // Two numbers of up to 127 bits may have a difference that fits a magnitude.
    if (b.magnitude >> 15 < largest_before[more] && magnitude < magnitude_end)
        return put_together(result, magnitude, a.scale, is_less ? b.negative : a.negative);
    return long_sum(result, a, b);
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

// Divides numbers of 64 bits; `scale` is the difference of their scales. The first division gives 18 digits,
// all that many quotients have, the second one the rest. Returns false when quotient() has to be used.
[[gnu::always_inline]] inline bool divide_short(shr_dec* result, std::uint64_t a, std::uint64_t b, int scale,
                                                bool negative) {
    constexpr auto before_16 = static_cast<std::uint64_t>(largest_before[16]),
                   before_15 = static_cast<std::uint64_t>(largest_before[15]);
    const int digits = (63 + std::countl_zero(a) - std::countl_zero(b)) * 1233 >> 12;
    scale += digits;
    if (static_cast<unsigned>(scale) > unsigned{shr_dec_max_scale}) return false;
    std::uint64_t rest = 0, first = divide(a * power_of_ten[digits], b, rest);
    if (!rest) {
        strip_zeros(first, scale);
        put_together(result, first, scale, negative);
        return true;
    }
    const int more = std::min(16 - (first > before_16) - (first > before_15), shr_dec_max_scale - scale);
    const auto power = static_cast<std::uint64_t>(power_of_ten[more]);
    std::uint64_t next = divide(u128(rest) * power, b, rest);
    next += rest >= b - rest;
    u128 whole = u128(first) * power + next;
    if (whole >= magnitude_end) return false;
    scale += more;
    if (!more || next % 10 == 0) strip_zeros(whole, scale);
    put_together(result, whole, scale, negative);
    return true;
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
    small_decimal::parts few;
    if (places >= 0 &&
        (rounding
             ? exact_decimal::shorten<small_decimal::rounding::rounded>
             : exact_decimal::shorten<small_decimal::rounding::truncated>)(few, *value,
                                                                           static_cast<unsigned>(places))) {
        small_decimal::put_together(*result, few);
        return result;
    }
    const int drop = parts.scale - places;
    u128 left = 0;
    if (drop <= 34) {
        const u128 whole = parts.magnitude + (rounding ? power_of_ten[drop] / 2 : 0),
                   unit = power_of_ten[drop];
        // Dividing 64 bits is one instruction, dividing 128 bits a function.
        left = (whole | unit) >> 64 ? whole / unit
                                    : static_cast<std::uint64_t>(whole) / static_cast<std::uint64_t>(unit);
    }
    if (places >= 0) return put_together(result, left, places, parts.negative);
    return from_digits(result, left, left ? -places : 0, parts.negative);
}

}  // namespace
}  // namespace shr

using namespace shr;

bool exact_decimal::add(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    const decimal_parts left = shr::take_apart(&a), right = shr::take_apart(&b);
    return left.scale < right.scale ? sum(&result, right, left) : sum(&result, left, right);
}
bool exact_decimal::subtract(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    const decimal_parts left = shr::take_apart(&a);
    decimal_parts right = shr::take_apart(&b);
    right.negative = !right.negative;
    return left.scale < right.scale ? sum(&result, right, left) : sum(&result, left, right);
}
bool exact_decimal::multiply(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    const decimal_parts left = shr::take_apart(&a), right = shr::take_apart(&b);
    return fit(&result, shr::multiply(left.magnitude, right.magnitude), left.scale + right.scale,
               left.negative != right.negative);
}
bool exact_decimal::divide(shr_dec& result, const shr_dec& a, const shr_dec& b) {
    const decimal_parts left = shr::take_apart(&a), right = shr::take_apart(&b);
    if (!right.magnitude) return false;
    if (!left.magnitude) return shr::put_together(&result, 0, 0, false);
    return (!((left.magnitude | right.magnitude) >> 64) &&
            divide_short(&result, static_cast<std::uint64_t>(left.magnitude),
                         static_cast<std::uint64_t>(right.magnitude), left.scale - right.scale,
                         left.negative != right.negative)) ||
           quotient(&result, left, right);
}

shr_dec* shr_dec_add(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    return made_or_failed(result, exact_decimal::add(*result, *a, *b));
}
shr_dec* shr_dec_sub(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    return made_or_failed(result, exact_decimal::subtract(*result, *a, *b));
}
shr_dec* shr_dec_mul(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    return made_or_failed(result, exact_decimal::multiply(*result, *a, *b));
}
shr_dec* shr_dec_div(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    return made_or_failed(result, exact_decimal::divide(*result, *a, *b));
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
// - exact_decimal::compute_rounded (exactdecimal.h)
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
