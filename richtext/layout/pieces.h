// Computes the positions of letters in a line. One object serves all lines of a paragraph.
#pragma once

#include "draw/text.h"
#include "lines.h"
#include "tabs.h"
#include "wordends.h"

namespace rich_text {

// The texts that insets show for the page number and the page count.
struct page_numbers {
    std::u16string page, count;
};

// A word with the blanks behind it, or a part of it with one format. Tabs, line ends and insets are separate
// pieces.
struct piece {
    std::size_t begin = 0, end = 0;  // position in the paragraph
    std::u16string_view text;        // the text to write; empty for tabs, line ends and pictures
    const text_format* format = nullptr;
    const letter_font* font = nullptr;
    std::int32_t left = 0, width = 0;  // from the text's left edge
    std::int32_t blank = 0;            // the part of the width that justification adds
    std::uint8_t level = 0;            // odd for text from right to left
    bool is_one = false;               // a single letter: a tab, a line end or an inset
    bool is_tab = false;
    char16_t leader = 0;      // only for tabs
    std::int32_t height = 0;  // only for pictures

    bool is_backwards() const { return level % 2 != 0; }
    std::int32_t right() const { return left + width; }
    std::int32_t letters_left() const { return is_backwards() ? left + blank : left; }
};

// The pieces of a line, from left to right.
struct placed_line {
    std::vector<piece> pieces;
    std::int32_t begin = 0, end = 0;  // caret positions before the first and behind the last letter

    std::int32_t caret(std::size_t unit) const;
    std::size_t unit_at(std::int32_t x, draw::nearest) const;  // the line must not be empty
    std::vector<draw::text_span> spans(std::size_t begin, std::size_t end) const;
};

// Facts that need the whole text of a paragraph.
struct text_facts {
    explicit text_facts(const paragraph& of);

    std::vector<std::uint8_t> levels;  // ICU's direction levels; empty when all text goes from left to right
    bool has_plain_words;
};

class letter_places {
  public:
    // Paragraph, fonts and numbers must outlive the object.
    letter_places(const paragraph& of, const text_room& in, font_table& fonts, const page_numbers& numbers,
                  std::shared_ptr<const text_facts> facts);

    placed_line in(const text_line& line) const;

  private:
    void part(const text_line& line, std::vector<piece>& pieces) const;
    piece make(std::size_t begin, std::size_t end, const text_format& format, bool ends_line) const;
    void measure(std::span<const piece> pieces, line_section& section) const;
    void put_in_order(std::span<piece> pieces, std::int32_t from) const;
    // Returns how far the line moves away from the edge where it begins.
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
