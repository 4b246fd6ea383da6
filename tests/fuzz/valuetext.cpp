// Number, decimal and date text from outside, masks and patterns. What is read must be written and read again
// to the same value.
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "shr/datetime.h"
#include "shr/mask.h"
#include "shr/number.h"
#include "shr/pattern.h"
#include "shr/text.h"

namespace {

// Decodes the input as UTF-8 and sends the text through the parsers of numbers and dates, the
// masks and the patterns, first as it stands and then by German rules. The raw bytes also serve as
// decimals and as values to format. Any broken promise ends in require, which aborts.
void require(bool condition) {
    if (!condition) std::abort();
}

void check_number(const std::u16string& text) {
    const double value = shr_text_to_double(text.c_str());
    shr_text_to_longlong(text.c_str());
    if (!shr_is_number(text.c_str())) return;
    char16_t again[shr_number_text_size];
    shr_format_double(again, shr_number_text_size, nullptr, value, shr_format_value);
    // Infinity and NaN are exempt: subtracted from themselves they give NaN, which is unequal to
    // 0.
    require(value - value != 0 || shr_text_to_double(again) == value);
    shr_dec decimal, other;
    if (!shr_dec_from_string(&decimal, text.c_str())) return;
    char16_t digits[shr_dec_text_size];
    shr_dec_to_string(digits, &decimal);
    // Compared as bytes, so the same representation must come back, not just an equal value.
    require(shr_dec_from_string(&other, digits) && std::memcmp(&other, &decimal, sizeof other) == 0);
}

void check_arithmetic(const std::uint8_t* data, std::size_t size) {
    shr_dec a = shr_dec_zero, b = shr_dec_zero, result, back;
    // The first 16 bytes become a, the next 16 b. Shorter input leaves the rest as in zero: with
    // 20 bytes, b gets 4.
    std::memcpy(&a, data, size < 16 ? size : 16);
    if (size > 16) std::memcpy(&b, data + 16, size < 32 ? size - 16 : 16);
    shr_dec_mul(&result, &a, &b);
    shr_dec_power(&result, &a, &b);
    // A remainder must be smaller than the divisor, whatever their signs; `back` only holds the
    // absolute value.
    if (shr_dec_mod(&result, &a, &b))
        require(shr_dec_compare(shr_dec_abs(&result, &result), shr_dec_abs(&back, &b)) < 0);
    if (shr_dec_div(&result, &a, &b)) shr_dec_to_double(&result);
    // The byte is taken as signed, so 200 asks for -56 places.
    shr_dec_round(&result, &a, static_cast<std::int8_t>(data[0]));
    require(shr_dec_compare(&a, &b) == -shr_dec_compare(&b, &a));
}

void check_dates(const std::u16string& text) {
    for (const int kind : {shr_kind_datetime, shr_kind_date, shr_kind_time}) {
        shr_datetime record, other;
        // A result other than 0 means that the text is no such date or time, which is fine.
        if (shr_datetime_parse_ex(&record, text.c_str(), kind, 0)) continue;
        require(shr_datetime_valid(&record, kind));
        char16_t again[shr_datetime_text_size];
        shr_datetime_format(again, &record, kind);
        // The text isn't expected to give microseconds back, so they are cleared before the bytes
        // are compared.
        record.microsecond = 0;
        require(!shr_datetime_parse(&other, again, kind) && std::memcmp(&other, &record, sizeof other) == 0);
    }
}

// The values to format are made of the same bytes as the mask.
void check_masks(const std::u16string& mask, const std::uint8_t* data, std::size_t size,
                 const shr::country& country) {
    // The same bytes are seen as a decimal, a double and a moment, so the formatters also get
    // values that no parser has made.
    union {
        shr_dec decimal;
        double number;
        shr_datetime moment;
    } value{};
    std::memcpy(&value, data, size < sizeof value ? size : sizeof value);
    char16_t compiled[64], text[48];
    for (const int null : {0, 1}) {
        shr_format_compile_number(compiled, mask.c_str(), 64, 0, country);
        // The returned length must match what is in the buffer, also when the mask or the result
        // is too long for it.
        require(shr_format_double(text, 48, compiled, value.number, shr_format_value + null) ==
                shr_text_length(text));
        require(shr_format_decimal(text, 48, compiled, &value.decimal, shr_format_value) ==
                shr_text_length(text));
        shr_format_compile_datetime(compiled, mask.c_str(), 64, country);
        require(shr_format_datetime(text, 48, compiled, &value.moment, null) == shr_text_length(text));
        shr_format_compile_string(compiled, mask.c_str(), 64);
        // The bound is the mask's length and the five letters of the value: a mask of 3 allows 8.
        require(shr_format_string(text, 48, compiled, u"value", null) <= mask.size() + 5);
    }
}

void check_pattern(const std::u16string& text) {
    std::vector<char16_t> compiled(shr_pattern_size(text.size()));
    const int answer = shr_pattern_compile(compiled.data(), text.c_str(), compiled.size());
    // shr_pattern_size must suffice for any text of that length. A text that is refused as a
    // pattern is fine.
    require(answer != shr_pattern_no_room);
    if (answer == shr_pattern_compiled) shr_pattern_match(text.c_str(), compiled.data());
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    const auto* bytes = reinterpret_cast<const char*>(data);
    std::u16string text(size, u'\0');
    // UTF-8 never decodes to more UTF-16 units than it has bytes, so the buffer suffices and is
    // then cut to the length.
    text.resize(shr_utf8_to_wide(text.data(), size, bytes, size));
    check_number(text);
    check_dates(text);
    check_masks(text, data, size, shr::plain_country);
    static const shr::country& german = *shr::find_country("de_DE");
    check_number(shr::number_as_plain(text, german, shr::written::by_user));
    check_number(shr::amount_as_plain(text, german, u"#,##0.00 kg"));
    check_dates(shr::date_as_plain(text, german));
    // A fixed year keeps the result independent of the clock.
    check_dates(shr::date_in_numbers(text, german, 2026));
    check_dates(shr::time_in_numbers(text, german));
    check_masks(text, data, size, german);
    check_pattern(text);
    check_arithmetic(data, size);
    return 0;
}
