// Converts UTF-16 text to UTF-8, which the system's own calls take, and to whole characters.
#pragma once

#include <string>
#include <string_view>

namespace win {

// Damaged parts become U+FFFD.
std::string to_utf8(std::u16string_view text);
std::u16string from_utf8(std::string_view bytes);
// These store whole characters as long as there is room, and return the length of the whole result. With a
// null `result` they only count.
std::size_t to_utf8(std::u16string_view text, char* result, std::size_t room);
std::size_t from_utf8(std::string_view bytes, char16_t* result, std::size_t room);
std::u32string characters(std::u16string_view text);
std::u16string units(std::u32string_view characters);

}  // namespace win
