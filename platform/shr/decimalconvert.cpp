// Conversions between decimals and the other numbers, and their text.
#include <emmintrin.h>

#include <charconv>
#include <cmath>
#include <iterator>
#include <limits>

#include "shr/decimalparts.h"
#include "shr/texts/numbertext.h"

using namespace shr;

namespace {

void from_whole(shr_dec* result, std::int64_t value) {
    const std::uint64_t size =
        value < 0 ? 0 - static_cast<std::uint64_t>(value) : static_cast<std::uint64_t>(value);
    put_together(result, size, 0, value < 0);
}

template <typename Unit>
bool from_text(shr_dec* result, const Unit* text) {
    const scanned_number<Unit> number = number_scanner<Unit>::scan(text);
    if (!number.begin || *skip_blanks(number.end)) return fail(result);
    return from_digits(result, number.digits, number.exponent, number.negative);
}

inline constexpr double exact_powers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                          1e8,  1e9,  1e10, 1e11, 1e12, 1e13, 1e14, 1e15,
                                          1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};

// No two decimals of up to 15 digits become the same double. So a decimal that becomes this double has the
// shortest digits, but for zeros at its end.
bool from_short_double(shr_dec* result, double value) {
    constexpr double end = 1e15;
    for (int places : {2, 4}) {
        const double size = value * exact_powers[places];
        if (!(std::fabs(size) < end)) return false;
        std::int64_t digits = _mm_cvtsd_si64(_mm_set_sd(size));
        if (static_cast<double>(digits) / exact_powers[places] != value) continue;
        for (; places && digits % 10 == 0; --places) digits /= 10;
        return put_together(result, static_cast<u128>(digits < 0 ? -digits : digits), places, digits < 0);
    }
    return false;
}

// Whole numbers that the type holds exactly need no search for the shortest digits.
template <typename Float>
bool from_float(shr_dec* result, Float value) {
    constexpr Float exact = static_cast<Float>(1ll << std::numeric_limits<Float>::digits);
    if (std::fabs(value) < exact && std::trunc(value) == value) {
        from_whole(result, static_cast<std::int64_t>(value));
        return true;
    }
    if constexpr (std::is_same_v<Float, double>)
        if (from_short_double(result, value)) return true;
    char shortest[32] = {};
    std::to_chars(shortest, std::end(shortest), value, std::chars_format::scientific);
    return from_text(result, shortest);
}

// Writes the digits and gives their number.
int write_digits(char* text, u128 value) {
    const auto part = static_cast<std::uint64_t>(power_of_ten[19]);
    if (value < part)
        return static_cast<int>(std::to_chars(text, text + 20, static_cast<std::uint64_t>(value)).ptr - text);
    const int length = write_digits(text, value / part);
    auto rest = static_cast<std::uint64_t>(value % part);
    for (int i = 18; i >= 0; i--, rest /= 10) text[length + i] = static_cast<char>('0' + rest % 10);
    return length + 19;
}

// Reads the text of the decimal, which rounds once.
template <typename Float>
Float read_float(const decimal_parts& parts) {
    char text[48];
    char* end = text + write_digits(text, parts.magnitude);
    *end++ = 'e';
    end = std::to_chars(end, std::end(text), -parts.scale).ptr;
    Float size = 0;
    std::from_chars(text, end, size);
    return size;
}

// When both numbers of the division are exact, the result is rounded once. Other numbers are divided with
// more bits. Their text is read when a tiny error could change the result.
template <typename Float>
Float to_float(const shr_dec* value) {
    constexpr int exact_bits = std::numeric_limits<Float>::digits;
    constexpr int exact_power = exact_bits == 53 ? 22 : 10;
    const decimal_parts parts = take_apart(value);
    Float size = 0;
    if (bit_length(parts.magnitude) <= exact_bits && parts.scale <= exact_power) {
        size = static_cast<Float>(static_cast<std::uint64_t>(parts.magnitude)) /
               static_cast<Float>(exact_powers[parts.scale]);
    } else {
        const long double near = to_long_double(parts), little = near * 0x1p-61L;
        size = static_cast<Float>(near + little);
        if (static_cast<Float>(near - little) != size) size = read_float<Float>(parts);
    }
    return parts.negative ? -size : size;
}

std::int64_t to_whole(const shr_dec* value) {
    const decimal_parts parts = take_apart(value);
    const u128 size = parts.scale ? parts.magnitude / power_of_ten[parts.scale] : parts.magnitude;
    return static_cast<std::int64_t>(parts.negative ? 0 - size : size);
}

}  // namespace

void shr_dec_from_int(shr_dec* result, std::int16_t value) { from_whole(result, value); }
void shr_dec_from_uint(shr_dec* result, std::uint16_t value) { from_whole(result, value); }
void shr_dec_from_byte(shr_dec* result, std::uint8_t value) { from_whole(result, value); }
void shr_dec_from_long(shr_dec* result, std::int32_t value) { from_whole(result, value); }
void shr_dec_from_ulong(shr_dec* result, std::uint32_t value) { from_whole(result, value); }
void shr_dec_from_longlong(shr_dec* result, std::int64_t value) { from_whole(result, value); }
bool shr_dec_from_real(shr_dec* result, float value) { return from_float(result, value); }
bool shr_dec_from_double(shr_dec* result, double value) { return from_float(result, value); }
bool shr_dec_from_string(shr_dec* result, const char16_t* text) { return from_text(result, text); }
bool shr_dec_from_ansi(shr_dec* result, const char* text) { return from_text(result, text); }

std::int16_t shr_dec_to_int(const shr_dec* value) { return static_cast<std::int16_t>(to_whole(value)); }
std::uint16_t shr_dec_to_uint(const shr_dec* value) { return static_cast<std::uint16_t>(to_whole(value)); }
std::uint8_t shr_dec_to_byte(const shr_dec* value) { return static_cast<std::uint8_t>(to_whole(value)); }
std::int32_t shr_dec_to_long(const shr_dec* value) { return static_cast<std::int32_t>(to_whole(value)); }
std::uint32_t shr_dec_to_ulong(const shr_dec* value) { return static_cast<std::uint32_t>(to_whole(value)); }
std::int64_t shr_dec_to_longlong(const shr_dec* value) { return to_whole(value); }
float shr_dec_to_real(const shr_dec* value) { return to_float<float>(value); }
double shr_dec_to_double(const shr_dec* value) { return to_float<double>(value); }

std::uint32_t shr_dec_to_string(char16_t* text, const shr_dec* value) {
    const decimal_parts parts = take_apart(value);
    char digits[40];
    const int count = write_digits(digits, parts.magnitude);
    char16_t* at = text;
    if (parts.negative && parts.magnitude) *at++ = u'-';
    // Leading zeros make up for places that the digits don't reach.
    int digit = count <= parts.scale ? count - parts.scale - 1 : 0;
    for (; digit < count; digit++) {
        if (count - digit == parts.scale) *at++ = u'.';
        *at++ = digit < 0 ? u'0' : static_cast<char16_t>(digits[digit]);
    }
    *at = 0;
    return static_cast<std::uint32_t>(at - text);
}
