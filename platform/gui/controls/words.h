// Where words begin and end, for keys and double clicks.
#pragma once

#include <cstddef>
#include <string_view>

namespace gui {

std::size_t next_word(std::u16string_view text, std::size_t from);
std::size_t previous_word(std::u16string_view text, std::size_t from);

bool is_in_word(char16_t unit);  // a letter or a digit

struct text_part {
    std::size_t begin, end;
};
// Letters of one kind around a position: a word, spaces, or signs. Behind the last letter, those before it.
text_part word_around(std::u16string_view line, std::size_t position);

}  // namespace gui
