// Where the letters of a line stand. One object serves all lines of a paragraph.
#pragma once

#include "draw/text.h"
#include "lines.h"
#include "tabs.h"
#include "wordends.h"

namespace rich_text {

// What stands for the number of a page and that of all pages.
struct page_numbers {
    std::u16string page, count;
};

// A word with the blanks behind it, or a part that looks alike. Tabs, line ends and insets are pieces of
// their own.
struct piece {
    std::size_t begin = 0, end = 0;  // units of the paragraph
    std::u16string_view text;        // what is written; empty for tabs, line ends and pictures
    const text_format* format = nullptr;
    const letter_font* font = nullptr;
    std::int32_t left = 0, width = 0;  // from the left edge of the text
    std::int32_t blank = 0;            // the part of the width that only justifies the line
    std::uint8_t level = 0;            // odd when it goes from right to left
    bool is_one = false;               // letter, whatever it shows: a tab, a line end, an inset
    bool is_tab = false;
    char16_t leader = 0;      // of a tab
    std::int32_t height = 0;  // of a picture

    bool is_backwards() const { return level % 2 != 0; }
    std::int32_t right() const { return left + width; }
    std::int32_t letters_left() const;
};

// From left to right.
struct placed_line {
    std::vector<piece> pieces;
    std::int32_t begin = 0, end = 0;  // where a caret stands before its first and behind its last letter

    std::int32_t caret(std::size_t unit) const;
    std::size_t unit_at(std::int32_t x, draw::nearest) const;  // there has to be a letter
    std::vector<draw::text_span> spans(std::size_t begin, std::size_t end) const;
};

// What only the whole text of a paragraph tells.
struct text_facts {
    explicit text_facts(const paragraph& of);

    std::vector<std::uint8_t> levels;  // of its units; empty when all go from left to right
    bool has_plain_words;
};

class letter_places {
  public:
    // Paragraph, fonts and numbers must live as long.
    letter_places(const paragraph& of, const text_room& in, font_table& fonts, const page_numbers& numbers,
                  std::shared_ptr<const text_facts> facts);

    placed_line in(const text_line& line) const;

  private:
    void part(const text_line& line, std::vector<piece>& pieces) const;
    piece make(std::size_t begin, std::size_t end, const text_format& format, bool ends_line) const;
    void measure(std::span<const piece> pieces, line_section& section) const;
    void put_in_order(std::span<piece> pieces, std::int32_t from) const;
    // Answers how far the whole line moves from the edge at which it begins.
    std::int32_t align(const text_line& line, std::span<piece> last_section, std::int32_t room) const;

    const paragraph& of_;
    const text_room in_;
    font_table& fonts_;
    const page_numbers& numbers_;
    const line_edges edges_;
    const std::shared_ptr<const text_facts> facts_;
    const std::vector<std::uint8_t>& levels_;
    const word_ends ends_;
};

}  // namespace rich_text
