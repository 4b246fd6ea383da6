// Text as files hold it: the four encodings, their byte-order marks, characters and lines.
//
// Bytes need no alignment, and no text here is longer than 2 GB. A line ends with CR LF, CR or LF.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace shr {

// Scripts use these numbers. For ANSI see ansi.h.
enum class encoding : std::uint32_t { ansi, utf16le, utf8, utf16be };

// The number of bytes of an ASCII character. No UTF-16 unit comes from fewer.
constexpr std::size_t unit_size(encoding which) {
    return which == encoding::utf16le || which == encoding::utf16be ? 2 : 1;
}
inline constexpr std::size_t longest_character = 4, longest_mark = 3;

// Returns an empty text for ANSI, which has none.
std::string_view byte_order_mark(encoding which);
encoding encoding_by_mark(std::string_view bytes, encoding unmarked = encoding::ansi);

// Invalid bytes become U+FFFD; a byte-order mark is a character like others. `text` has room for most_units.
struct decoded {
    std::size_t length;
    bool has_bad_utf8;
};
decoded decode(encoding which, std::string_view bytes, char16_t* text);
std::u16string decode(encoding which, std::string_view bytes);
constexpr std::size_t most_units(encoding which, std::size_t bytes) {
    return unit_size(which) == 2 ? (bytes + 1) / 2 : bytes;
}
// Appends the text. Returns false when it is too long or ANSI lacks a character.
[[nodiscard]] bool encode(encoding which, std::u16string_view text, std::string& bytes);

// Returns the longest beginning of whole characters that keeps both limits. The bytes must go on to the end
// of the character that passes a limit.
struct text_extent {
    std::size_t bytes, units;
};
text_extent whole_characters(encoding which, std::string_view bytes, text_extent most);

// Returns the number of bytes before the first line end, or of all.
std::size_t line_length(encoding which, std::string_view bytes, bool zero_ends_it = false);
// Returns the size of the line end that the bytes begin with; 0 when they are empty.
std::size_t line_end_size(encoding which, std::string_view bytes);
// Returns CR LF in the encoding.
std::string_view line_end(encoding which);

}  // namespace shr
