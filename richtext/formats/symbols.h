// Symbol fonts have their pictures at U+F000 to U+F0FF. These become similar letters of Unicode, which can be
// read without such a font.
#pragma once

#include <string_view>

namespace rich_text {

constexpr bool is_symbol(char16_t unit) { return unit >= 0xF000 && unit <= 0xF0FF; }
char16_t letter_of_symbol(char16_t unit, std::u16string_view face);

}  // namespace rich_text
