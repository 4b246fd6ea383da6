// Text for the system's own calls, which take UTF-8, and character by character, as others count them.
#pragma once

#include <string>
#include <string_view>

namespace win {

std::string to_utf8(std::u16string_view text);
std::u16string from_utf8(std::string_view text);
std::u32string characters(std::u16string_view text);
std::u16string units(std::u32string_view characters);

}  // namespace win
