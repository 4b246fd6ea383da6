// Breaks a paragraph into lines. They keep no places of letters: those are found again for the few lines that
// are shown (pieces.h).
#pragma once

#include <cstdint>
#include <vector>

#include "../document/paragraph.h"
#include "fonts.h"
#include "lengths.h"

namespace rich_text {

struct text_line {
    std::uint32_t begin = 0, end = 0;  // with the blanks and the line end at its end
    std::int32_t top = 0;              // below the top of the first line
    std::int32_t above = 0;            // from there to the foot of the letters
    std::int32_t height = 0;
};

// What an inset or letters need of a line.
struct line_room {
    std::int32_t width = 0, above = 0, below = 0;
    std::int32_t letters = 0;  // their height, without pictures
};

struct text_room {
    std::int32_t width = 0;
    std::int32_t height = 0;  // a picture is never higher; 0 for no limit
};

// As large as it wants to be, or as it fits. Its letter has the font.
line_room room_of(const inset& shown, const letter_font& font, const text_room& in);

std::vector<text_line> break_lines(const paragraph& of, const text_room& in, font_table& fonts);

}  // namespace rich_text
