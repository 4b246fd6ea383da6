// Reads numbers from texts, in the grammar of shr/number.h or as written in the user's country. A single
// point always begins the decimal places. A text that is no number gives 0.
#pragma once

#include "shr/country.h"
#include "shr/number.h"
#include "shr/smalldecimal.h"
#include "values/numbers.h"

namespace text_numbers {

constexpr std::uint32_t longest = 100;

// Reads the most common texts: a few digits, perhaps with a minus sign and a point. False for others.
inline bool read_plain(const char16_t* text, std::uint32_t length, shr::small_decimal::parts& number) {
    constexpr std::uint32_t most = shr::small_decimal::max_scale;
    const bool negative = length && *text == u'-';
    std::uint32_t at = negative, point = length;
    if (length > most || at == length || text[at] == u'.') return false;
    std::int64_t digits = 0;
    for (; at < length; ++at) {
        const unsigned digit = static_cast<unsigned>(text[at]) - u'0';
        if (digit < 10)
            digits = digits * 10 + digit;
        else if (text[at] == u'.' && point == length)
            point = at;
        else
            return false;
    }
    number = {negative ? -digits : digits, point == length ? 0 : length - point - 1};
    return digits || !negative;  // -0 is left to the slower way, since a double has one
}

template <std::uint16_t type>
inline bool convert(const shr::small_decimal::parts& plain, numbers::number<type>& number) {
    if constexpr (type == type_decimal) return shr::small_decimal::put_together(number, plain);
    if constexpr (type == type_double) return shr::small_decimal::to_double(number, plain);
    if constexpr (type == type_int || type == type_long || type == type_longlong) {
        const std::int64_t whole = plain.digits / shr::small_decimal::power_of_ten[plain.scale];
        if (type != type_longlong && whole != static_cast<std::int32_t>(whole)) return false;
        number = static_cast<numbers::number<type>>(whole);
        return true;
    }
    return false;
}

// Returns the text, or its plain form in `own` if it has signs of the user's country. Only those need ICU.
inline const char16_t* plain_text(const char16_t* text, std::u16string& own) {
    const std::u16string_view given(text);
    const bool has_groups = given.find(u'.') != given.rfind(u'.');
    if (!has_groups && given.find_first_not_of(u"0123456789.+-eE") == given.npos) return text;
    if (shr::user_country().is_plain) return text;
    own = shr::number_as_plain(given, shr::user_country(), shr::written::by_programs);
    return own.c_str();
}

inline bool is_number(const char16_t* text) {
    std::u16string own;
    return text && shr_is_number(plain_text(text, own));
}

template <std::uint16_t type>
numbers::number<type> read(const char16_t* text, std::uint32_t length) {
    numbers::number<type> number = numbers::zero<numbers::number<type>>;
    shr::small_decimal::parts plain;
    if (read_plain(text, length, plain) && convert<type>(plain, number)) return number;
    if (length > longest) return number;
    std::u16string own;
    text = plain_text(text, own);
    if (!shr_is_number(text)) return number;
    // Decimals and longlongs hold more digits than a double, so they are read from the text itself.
    if constexpr (type == type_decimal)
        shr_dec_from_string(&number, text);
    else if constexpr (type == type_longlong)
        number = shr_text_to_longlong(text);
    else
        number = numbers::convert<numbers::number<type>>(shr_text_to_double(text));
    return number;
}

}  // namespace text_numbers
