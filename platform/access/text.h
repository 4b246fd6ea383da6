// Texts for screen readers, which count positions in characters, while windows count UTF-16 units.
#pragma once

#include <string>
#include <string_view>

namespace readers {

std::string utf8(std::u32string_view text);
int to_characters(std::u16string_view text, std::size_t units);
std::size_t to_units(std::u16string_view text, int characters);

enum class unit { character, word, sentence, line, paragraph };
struct span {
    int begin, end;
};
span around(std::u32string_view text, int place, unit kind);

}  // namespace readers
