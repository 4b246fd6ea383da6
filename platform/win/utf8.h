// The system's own calls take text as UTF-8.
#pragma once

#include <string>
#include <string_view>

namespace win {

std::string to_utf8(std::u16string_view text);
std::u16string from_utf8(std::string_view text);

}  // namespace win
