/*
 * Reads numbers from text and writes them as text. Reading starts with one scan into digits,
 * exponent and sign, from which whole numbers are cut and clamped, and doubles are computed
 * directly or, when that could be inexact, read again from all digits. Writing first makes the
 * plain text of the number, then copies it or sends it through a compiled mask. An empty plain
 * text stands for null on that path, so each format function passes length 0 for it.
 */
#include "shr/number.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <limits>
#include <string>

#include "shr/texts/maskcode.h"
#include "shr/texts/numbertext.h"

using namespace shr;

namespace {

using scanned = scanned_number<char16_t>;

scanned scan(const char16_t* text) { return number_scanner<char16_t>::scan(text); }

// Blanks may follow the number, but nothing else.
bool whole_text(const scanned& number) { return number.begin && *skip_blanks(number.end) == 0; }

// Cuts towards zero: 1.9 is 19 with exponent -1, and 19 / 10 gives 1.
std::int64_t clamp_to_whole(const scanned& number, std::int64_t smallest, std::int64_t largest) {
    u128 size = number.digits;
    // The first test keeps the index inside the table; so small a number is 0 anyway. Upwards,
    // 10^19 exceeds the limits of 64 bits and serves as "too large", and a product of two factors
    // up to 10^19 still fits 128 bits.
    if (number.exponent < 0)
        size = number.exponent <= -powers_of_ten ? 0 : size / power_of_ten[-number.exponent];
    else if (size && number.exponent > 0)
        size = number.exponent > 19 || size > power_of_ten[19] ? power_of_ten[19]
                                                               : size * power_of_ten[number.exponent];
    if (number.negative) {
        // Negated in 128 bits, because the smallest 64-bit number has no positive counterpart in
        // 64 bits.
        const u128 limit = static_cast<u128>(-static_cast<__int128>(smallest));
        return size >= limit ? smallest : -static_cast<std::int64_t>(size);
    }
    return size >= static_cast<u128>(largest) ? largest : static_cast<std::int64_t>(size);
}

template <typename Whole>
Whole to_whole(const char16_t* text) {
    return static_cast<Whole>(
        clamp_to_whole(scan(text), std::numeric_limits<Whole>::min(), std::numeric_limits<Whole>::max()));
}

// Reads all digits of a number whose few leading ones don't settle the nearest double.
double read_exactly(const scanned& number) {
    std::string digits;
    // from_chars accepts neither group commas nor a plus in front, so both are left out.
    for (const char16_t* at = number.begin; at != number.end; at++)
        if (*at != u',' && *at != u'+') digits += static_cast<char>(*at);
    double value = 0;
    const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    // In this case from_chars leaves `value` as it was, so the result must be made up here.
    if (read.ec != std::errc::result_out_of_range) return value;
    // The size tells whether the number is too small or too large for a double.
    const double size = number.digits && number.exponent > 0 ? std::numeric_limits<double>::infinity() : 0.0;
    return number.negative ? -size : size;
}

// Writes a double: the shortest digits, placed by their exponent.
std::size_t write_double(char* text, double value) {
    if (std::isnan(value)) return static_cast<std::size_t>(std::copy_n("NaN", 3, text) - text);
    if (std::isinf(value)) {
        const std::string_view word = value < 0 ? "-Infinity" : "Infinity";
        return static_cast<std::size_t>(std::copy(word.begin(), word.end(), text) - text);
    }
    // Drops the sign of a negative zero, which to_chars would write as "-0".
    if (value == 0) value = 0;
    const double size = std::fabs(value);
    const bool plain = size == 0 || (size >= 1e-6 && size < 1e21);
    const auto form = plain ? std::chars_format::fixed : std::chars_format::scientific;
    char* end = std::to_chars(text, text + shr_number_text_size, value, form).ptr;
    // An exponent of one digit is written without a zero before it.
    if (!plain && end[-2] == '0' && !is_digit(end[-3])) {
        // to_chars writes at least two exponent digits, so "1e-07" becomes "1e-7". In "1e+100" a
        // digit stands before that zero, and the text stays.
        end[-2] = end[-1];
        end--;
    }
    return static_cast<std::size_t>(end - text);
}

template <typename Unit>
std::uint32_t put_text(char16_t* text, std::uint32_t size, const Unit* from, std::size_t length) {
    // With size 0 there is no room even for the terminating 0, and `size - 1` would wrap around.
    if (size == 0) return 0;
    length = std::min<std::size_t>(length, size - 1);
    std::copy_n(from, length, text);
    text[length] = 0;
    return static_cast<std::uint32_t>(length);
}

// `digits` is the text that the number has without a mask; it is empty for null.
template <typename Unit>
std::uint32_t put_number(char16_t* text, std::uint32_t size, const char16_t* compiled, const Unit* digits,
                         std::size_t length) {
    if (!compiled) return put_text(text, size, digits, length);
    char16_t usual[shr_number_text_size];
    mask::writer out(text, size);
    // put_text also ends `usual` with 0, which digit_row needs when it reads an exponent.
    mask::write_number(out, compiled, {usual, put_text(usual, std::size(usual), digits, length)});
    return out.finish();
}

}  // namespace

bool shr_is_number(const char16_t* text) { return whole_text(scan(text)); }

double shr_text_to_double(const char16_t* text) {
    const scanned number = scan(text);
    if (!number.begin) return 0;
    // Up to 2^53 each whole number is exact in a double, and so is each power of ten up to 10^22.
    // Beyond either limit a second rounding could creep in.
    if (number.digits > (u128(1) << 53) || std::abs(number.exponent) > 22) return read_exactly(number);
    // Both numbers are exact, so the result is rounded once.
    const auto digits = static_cast<double>(static_cast<std::uint64_t>(number.digits));
    const auto power = static_cast<double>(power_of_ten[std::abs(number.exponent)]);
    const double size = number.exponent < 0 ? digits / power : digits * power;
    return number.negative ? -size : size;
}

std::int64_t shr_text_to_longlong(const char16_t* text) { return to_whole<std::int64_t>(text); }
std::int32_t shr_text_to_long(const char16_t* text) { return to_whole<std::int32_t>(text); }

std::uint32_t shr_format_double(char16_t* text, std::uint32_t size, const char16_t* mask, double value,
                                int mode) {
    char digits[shr_number_text_size];
    // For null the value isn't looked at, and `digits` stays unset, which the length 0 makes
    // harmless.
    return put_number(text, size, mask, digits, mode == shr_format_null ? 0 : write_double(digits, value));
}

std::uint32_t shr_format_longlong(char16_t* text, std::uint32_t size, const char16_t* mask,
                                  std::int64_t value, int mode) {
    char digits[shr_number_text_size];
    // to_chars writes no terminating 0, so the length comes from the end pointer.
    const char* end = mode == shr_format_null ? digits : std::to_chars(digits, std::end(digits), value).ptr;
    return put_number(text, size, mask, digits, static_cast<std::size_t>(end - digits));
}

std::uint32_t shr_format_decimal(char16_t* text, std::uint32_t size, const char16_t* mask,
                                 const shr_dec* value, int mode) {
    char16_t digits[shr_dec_text_size];
    // `value` isn't used for null.
    const std::uint32_t length = mode == shr_format_null ? 0 : shr_dec_to_string(digits, value);
    return put_number(text, size, mask, digits, length);
}
