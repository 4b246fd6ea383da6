// Fonts of symbols have their pictures at U+F000 to U+F0FF. They become the letters that look like them, so
// that they can be read without these fonts.
#pragma once

#include <cstdint>
#include <string_view>

namespace rich_text {

constexpr bool is_symbol(char16_t unit) { return unit >= 0xF000 && unit <= 0xF0FF; }
char16_t letter_of_symbol(char16_t unit, std::u16string_view face);

}  // namespace rich_text
