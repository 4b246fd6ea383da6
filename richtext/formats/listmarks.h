// Numbers and bullets of lists, which become text.
#pragma once

#include <cstdint>
#include <string>

namespace rich_text {

enum class numbering : std::uint8_t { digits, capital_roman, small_roman, capital_letters, small_letters };

std::u16string numbered(std::int32_t number, numbering as);

}  // namespace rich_text
