// Where the lines of a paragraph may end: behind blanks, tabs and hyphens. Scripts that part their lines
// elsewhere are left to ICU.
#pragma once

#include <cstddef>
#include <string_view>

struct UBreakIterator;

namespace rich_text {

inline constexpr char16_t soft_hyphen = u'\x00AD';  // seen only where a line ends

class word_ends {
  public:
    // Whether blanks and hyphens tell enough.
    static bool are_plain(std::u16string_view text);
    explicit word_ends(std::u16string_view text) : word_ends(text, are_plain(text)) {}
    word_ends(std::u16string_view text, bool are_plain);  // counts until its thread makes another one

    // The end of the word that begins at `place`, with the blanks or the soft hyphen behind it. Tabs, line
    // ends and insets are words of their own.
    std::size_t after(std::size_t place) const;

  private:
    const std::u16string_view text_;
    UBreakIterator* found_ = nullptr;  // null for plain ones
};

// [begin, end) without the blanks at its end.
std::size_t without_blanks(std::u16string_view text, std::size_t begin, std::size_t end);

}  // namespace rich_text
