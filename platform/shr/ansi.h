// "ANSI" is the code page of the user's locale: the first of LC_ALL, LC_CTYPE and LANG that is set, or the
// machine's own locale with OV_DEFAULT_LOCALE=system. In the locale "C" it is UTF-8. It is found once.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace shr {

// Returns the machine's own locale when OV_DEFAULT_LOCALE asks for it. Empty means the user's locale.
std::string wanted_locale(std::string_view category = "LC_CTYPE");
// Returns the machine's or the user's locale for a category such as LC_NUMERIC; "C" when none is set.
std::string locale_for(const char* category);

// The code page's name in ICU.
const char* ansi_name();
// The most bytes that a character takes in the code page.
unsigned ansi_width();

// Returns nothing when a character does not exist in the code page, or is half a surrogate pair.
std::optional<std::string> to_ansi(std::u16string_view text);
// Returns, for each UTF-16 unit, the index of its first byte in the code page and, at the end, the number of
// bytes. The second half of a surrogate pair has the index of the next character.
std::optional<std::vector<std::uint32_t>> ansi_places(std::u16string_view text);
// Returns nothing when the bytes are no text in the code page, as when they end within a character.
std::optional<std::u16string> from_ansi(std::string_view bytes);
// These write "?" for a character that can't be converted. The last two convert the first character alone and
// remove it from their argument: at least one byte.
std::string to_ansi_replacing(std::u16string_view text);
std::u16string from_ansi_replacing(std::string_view bytes);
std::string take_as_ansi(std::u16string_view& text);
std::u16string take_as_unicode(std::string_view& bytes);

}  // namespace shr
