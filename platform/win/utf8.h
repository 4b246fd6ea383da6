// Text for the system's own calls, which take UTF-8, and character by character, as others count them.
#pragma once

#include <string>
#include <string_view>

namespace win {

// What is damaged becomes U+FFFD.
std::string to_utf8(std::u16string_view text);
std::u16string from_utf8(std::string_view bytes);
// These store whole characters as long as there is room, and give the length of all. Without a result they
// only count.
std::size_t to_utf8(std::u16string_view text, char* result, std::size_t room);
std::size_t from_utf8(std::string_view bytes, char16_t* result, std::size_t room);
std::u32string characters(std::u16string_view text);
std::u16string units(std::u32string_view characters);

}  // namespace win
