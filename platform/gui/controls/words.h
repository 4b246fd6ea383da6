// Where words begin and end, for keys, double clicks and searches.
#pragma once

#include <cstddef>
#include <string_view>

namespace gui {

std::size_t next_word(std::u16string_view text, std::size_t from);
std::size_t previous_word(std::u16string_view text, std::size_t from);

struct text_part {
    std::size_t begin, end;
};
// Returns the word, number, spaces or signs that the letter at this place belongs to. At the end of the text
// that is the last letter. Empty at the end of a line.
text_part word_around(std::u16string_view text, std::size_t letter);

}  // namespace gui
