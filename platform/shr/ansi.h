// "ANSI" is the code page of the user's locale, which LC_ALL, LC_CTYPE or LANG names: the first of them that
// is set. With OV_DEFAULT_LOCALE=system it is that of the machine's own locale. Without a language, in the
// locale "C", it is UTF-8. The variables are looked at once.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace shr {

// The machine's own locale, where the environment asks for that; else empty, which means the user's.
std::string wanted_locale(std::string_view category = "LC_CTYPE");
// That of LC_NUMERIC, for example: the machine's own or the user's. "C" when nothing is set.
std::string locale_for(const char* category);

// As ICU knows it.
const char* ansi_name();
// The most bytes that a character takes.
unsigned ansi_width();

// Nothing when a character does not exist in the code page, or is half a surrogate pair.
std::optional<std::string> to_ansi(std::u16string_view text);
// The index of the byte that each unit begins with there and, at the end, the number of all. The second half
// of a surrogate pair has that of the next character.
std::optional<std::vector<std::uint32_t>> ansi_places(std::u16string_view text);
// Nothing when the bytes are no text there, for instance because they end within a character.
std::optional<std::u16string> from_ansi(std::string_view bytes);
// With "?" for what the other side lacks. Two take the first character off, and at least one byte.
std::string to_ansi_replacing(std::u16string_view text);
std::u16string from_ansi_replacing(std::string_view bytes);
std::string take_as_ansi(std::u16string_view& text);
std::u16string take_as_unicode(std::string_view& bytes);

}  // namespace shr
