// The numbers that texts name, by the grammar of shr/number.h or as people of the user's country write them.
// A point alone begins the places everywhere. What is none gives 0.
#pragma once

#include "shr/country.h"
#include "shr/number.h"
#include "shr/smalldecimal.h"
#include "values/numbers.h"

namespace text_numbers {

constexpr std::uint32_t longest = 100;

// Nearly all such texts are a few digits, perhaps with a sign in front and a point.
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
    return digits || !negative;  // there is a -0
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

// The text itself, or `own` in its place. ICU is not asked for a text without signs of a country.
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
    // Types that hold more digits than a double read the text themselves.
    if constexpr (type == type_decimal)
        shr_dec_from_string(&number, text);
    else if constexpr (type == type_longlong)
        number = shr_text_to_longlong(text);
    else
        number = numbers::convert<numbers::number<type>>(shr_text_to_double(text));
    return number;
}

}  // namespace text_numbers
