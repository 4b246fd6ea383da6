// Converts stories to text, and places to the positions that scripts use: these count UTF-16 units, where a
// paragraph's end has two, and the last paragraph none.
#pragma once

#include "contents.h"

namespace rich_text {

// Splits a text into paragraphs, at CR LF, CR, LF and U+2029. Returns at least one.
std::vector<std::u16string> split(std::u16string_view text);
// Turns the paragraph ends that split() finds into line ends within a paragraph.
std::u16string with_line_ends(std::u16string_view text);

// CR LF ends a paragraph, LF a line in it. Pictures and page numbers stay as `inset_letter`, so that text and
// positions agree.
std::u16string text_of(const story& of, range where);

std::size_t length_of(const story& of, range where);
inline std::size_t position_of(const story& in, place where) { return length_of(in, {{}, where}); }
// A position between the two units of a paragraph's end is that end.
place place_of(const story& in, std::size_t position);

}  // namespace rich_text
