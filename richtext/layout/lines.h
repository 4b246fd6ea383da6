// Breaks a paragraph into lines. Positions of letters are not kept, but computed for the few lines that are
// shown (pieces.h).
#pragma once

#include <cstdint>
#include <vector>

#include "../document/paragraph.h"
#include "fonts.h"
#include "lengths.h"

namespace rich_text {

struct text_line {
    std::uint32_t begin = 0, end = 0;  // including blanks and a line end
    std::int32_t top = 0;              // below the top of the first line
    std::int32_t above = 0;            // from `top` to the baseline
    std::int32_t height = 0;
};

// The room that an inset or letters need in a line.
struct line_room {
    std::int32_t width = 0, above = 0, below = 0;
    std::int32_t letters = 0;  // the height without pictures
};

struct text_room {
    std::int32_t width = 0;
    std::int32_t height = 0;  // the limit for pictures; 0 for none
};

// Pictures that are too large are shrunk to fit. `font` is that of the letter that stands for the inset.
line_room room_of(const inset& shown, const letter_font& font, const text_room& in);

std::vector<text_line> break_lines(const paragraph& of, const text_room& in, font_table& fonts);

}  // namespace rich_text
