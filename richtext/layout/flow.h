// A story laid out on an endless sheet: the position of each line. Pages show one part of it after the other
// (papers.h).
//
// The cells of a table row begin side by side, so a later paragraph is not always below an earlier one. `top`
// and `bottom` are those of the whole row then, so they never decrease.
#pragma once

#include <limits>

#include "../document/tables.h"
#include "lines.h"
#include "tabs.h"

namespace rich_text {

struct laid_paragraph {
    std::vector<text_line> lines;
    std::int32_t top = 0, bottom = 0;  // with the space before and after it, or of the whole row
    std::int32_t text_top = 0;         // of the first line
    std::int32_t left = 0;             // of the text
    std::int32_t width = 0;
    std::uint32_t first_line = 0;  // its number in the story

    std::int32_t line_top(std::size_t line) const { return below(text_top, lines[line].top); }
    std::int32_t text_bottom() const { return below(line_top(lines.size() - 1), lines.back().height); }
};

inline constexpr std::int32_t the_end = std::numeric_limits<std::int32_t>::max();
struct stretch {
    std::int32_t top = 0, bottom = 0;

    friend bool operator==(const stretch&, const stretch&) = default;
};
constexpr std::int32_t height_of(const stretch& of) { return of.bottom - of.top; }

// The result of a change: the part that is new, and how far what follows has moved down.
struct moved_text {
    stretch changed;
    std::int32_t down = 0;
};

class flow {
  public:
    explicit flow(font_table& fonts) : fonts_(fonts) {}

    void lay_out(const story& of, const text_room& in);
    // Paragraphs [from, from + added) of the story have replaced `removed` ones.
    moved_text lay_out_again(const story& of, std::size_t from, std::size_t removed, std::size_t added);

    const text_room& room() const { return room_; }
    std::int32_t height() const { return height_above(paragraphs_.size()); }
    std::size_t lines() const { return lines_above(paragraphs_.size()); }
    std::size_t size() const { return paragraphs_.size(); }
    const laid_paragraph& operator[](std::size_t paragraph) const { return paragraphs_[paragraph]; }

    // Returns the first paragraph that reaches below `y`, or the last one.
    std::size_t paragraph_below(std::int32_t y) const;
    std::size_t paragraph_of_line(std::size_t line) const;
    // Returns the first paragraph that begins at or below `y`, or size().
    std::size_t first_at(std::int32_t y) const;
    // Returns the last paragraph of a cell that ends above `y`, or its first.
    std::size_t last_above(std::int32_t y, const paragraphs& in_cell) const;

  private:
    std::size_t lay_out_block(const story& of, std::size_t first);
    class row_maker;
    void lay_out_row(const story& of, std::size_t first, std::size_t end);
    static paragraphs whole_rows(const story& of, paragraphs in);
    void move_rest(std::size_t first, std::int32_t down);
    std::int32_t height_above(std::size_t paragraph) const {
        return paragraph > 0 ? paragraphs_[paragraph - 1].bottom : 0;
    }
    std::uint32_t lines_above(std::size_t paragraph) const {
        if (paragraph == 0) return 0;
        const laid_paragraph& last = paragraphs_[paragraph - 1];
        return last.first_line + static_cast<std::uint32_t>(last.lines.size());
    }

    font_table& fonts_;
    text_room room_;
    std::vector<laid_paragraph> paragraphs_;
};

// Returns the paragraph's line with this unit.
std::size_t line_of(const laid_paragraph& in, std::size_t unit);

}  // namespace rich_text
