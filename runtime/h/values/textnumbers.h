// The numbers that texts name, by the grammar of shr/number.h. What is none gives 0.
#pragma once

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

template <std::uint16_t type>
numbers::number<type> read(const char16_t* text, std::uint32_t length) {
    numbers::number<type> number = numbers::zero<numbers::number<type>>;
    shr::small_decimal::parts plain;
    if (read_plain(text, length, plain) && convert<type>(plain, number)) return number;
    if (length > longest || !shr_is_number(text)) return number;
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
