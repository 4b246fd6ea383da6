// Shapes texts whose letters change with their neighbours, go from right to left, or are missing in the font.
// Pango finds the fonts, the glyphs and their order. Plain letters get the widths of the font's own table, so
// that shaped and plain texts agree. The latest texts are cached, since each is measured and painted often.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "draw/scaledfont.h"

namespace draw {

struct shaped_glyph {
    const typeface* face;
    std::uint32_t glyph;
    float x, y;  // from the start of the line, on the baseline
};

// Letters that belong together, such as a base with its accents, and their left and right edge.
struct letter_group {
    std::size_t begin, end;
    int left, right;
    bool backwards;
};

struct shaped_line {
    std::vector<shaped_glyph> glyphs;
    std::vector<letter_group> groups;  // from left to right
    int width = 0;
};

constexpr bool is_control(char16_t unit) {
    return unit < 0x20 || (unit >= 0x7F && unit < 0xA0) || unit == 0x2028 || unit == 0x2029 || unit == 0xFEFF;
}
// Whether this letter's picture or position may depend on its neighbours.
bool needs_shaping(char16_t);

std::shared_ptr<const shaped_line> shape(const scaled_font&, std::u16string_view, bool right_to_left);

}  // namespace draw
