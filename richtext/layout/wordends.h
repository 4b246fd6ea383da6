// Finds where lines may end: behind blanks, tabs and hyphens. ICU does so for scripts with other rules.
#pragma once

#include <cstddef>
#include <string_view>

struct UBreakIterator;

namespace rich_text {

inline constexpr char16_t soft_hyphen = u'\x00AD';  // shown only at the end of a line

class word_ends {
  public:
    // Whether the text needs no ICU.
    static bool are_plain(std::u16string_view text);
    explicit word_ends(std::u16string_view text) : word_ends(text, are_plain(text)) {}
    word_ends(std::u16string_view text, bool are_plain);  // valid until the thread makes another one

    // Returns the end of the word that begins at `place`, including blanks or a soft hyphen behind it. Tabs,
    // line ends and insets count as words.
    std::size_t after(std::size_t place) const;

  private:
    const std::u16string_view text_;
    UBreakIterator* found_ = nullptr;  // null when ICU isn't needed
};

// Returns the end of [begin, end) without the blanks there.
std::size_t without_blanks(std::u16string_view text, std::size_t begin, std::size_t end);

}  // namespace rich_text
