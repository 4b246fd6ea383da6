/*
 * Makes the text of a list number in digits, Roman numerals or letters. Roman numerals and letters
 * are built as capitals, and the small forms come from shifting these afterwards.
 */
#include "listmarks.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "shr/textview.h"

namespace rich_text {

namespace {

// Takes the largest value that fits, again and again. Pairs such as CM have entries of their own,
// so no digit occurs four times: 944 gives CM, XL and IV.
std::u16string roman(std::int32_t number) {
    constexpr std::pair<std::int32_t, std::u16string_view> digits[] = {
        {1000, u"M"}, {900, u"CM"}, {500, u"D"}, {400, u"CD"}, {100, u"C"}, {90, u"XC"}, {50, u"L"},
        {40, u"XL"},  {10, u"X"},   {9, u"IX"},  {5, u"V"},    {4, u"IV"},  {1, u"I"},
    };
    std::u16string text;
    for (const auto& [value, digit] : digits)
        for (; number >= value; number -= value) text += digit;
    return text;
}

// Returns A to Z, then AA, BB and so on, as office programs number lists.
std::u16string letters(std::int32_t number) {
    // The number must be at least 1. For 28, 27 / 26 + 1 gives two letters and 27 % 26 gives B, so
    // the result is BB.
    constexpr std::int32_t count = 26;
    return std::u16string((number - 1) / count + 1, static_cast<char16_t>(u'A' + (number - 1) % count));
}

}  // namespace

std::u16string numbered(std::int32_t number, numbering as) {
    constexpr std::int32_t most = 1000;  // beyond this, Roman numbers and letters become too long
    const bool is_digits = as == numbering::digits || number < 1 || number > most;
    const bool is_roman = as == numbering::capital_roman || as == numbering::small_roman;
    std::u16string text;
    if (is_digits)
        text = shr::digits(number);
    else
        text = is_roman ? roman(number) : letters(number);
    if (as == numbering::small_roman || as == numbering::small_letters)
        for (char16_t& each : text)
            if (each >= u'A') each += u'a' - u'A';
    return text;
}

}  // namespace rich_text
