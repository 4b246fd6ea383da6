// Texts of known length, which need no ending 0: search, blanks, digits, case, names.
#pragma once

#include <concepts>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace shr {

// Return the first place at or after `from`, or the last place; npos without any. Empty texts aren't found.
std::size_t find(std::u16string_view text, std::u16string_view sought, std::size_t from = 0);
std::size_t find_last(std::u16string_view text, std::u16string_view sought);

bool is_ascii(std::u16string_view text);

template <typename Unit>
constexpr bool is_digit(Unit unit) {
    return unit >= '0' && unit <= '9';
}
// Whether the unit is white space of ASCII, or a no-break space.
template <typename Unit>
constexpr bool is_blank(Unit unit) {
    const auto code = static_cast<char32_t>(unit);
    return code == ' ' || (code >= '\t' && code <= '\r') || code == 0xA0;
}
// Returns a whole number as a text.
template <std::integral Number>
std::u16string digits(Number number) {
    const std::string written = std::to_string(number);
    return {written.begin(), written.end()};
}

// The text without the blanks at both ends.
std::u16string_view trimmed(std::u16string_view text);

// Names are equal without regard to case. Folded names can be compared as they are.
bool same_name(std::u16string_view a, std::u16string_view b);
std::u16string folded(std::u16string_view name);

// Remove the spaces at one end of the text or, with `all_white`, all white space there.
std::u16string_view trim_left(std::u16string_view text, bool all_white = false);
std::u16string_view trim_right(std::u16string_view text, bool all_white = false);

// Change the text character by character, in place.
void make_upper(std::span<char16_t> text);
void make_lower(std::span<char16_t> text);

}  // namespace shr

// Whether the character is Arabic or Hebrew.
bool shr_char_script(char16_t unit);
