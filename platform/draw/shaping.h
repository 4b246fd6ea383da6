// Texts whose letters change with their neighbours, go from right to left, or are in no font that was asked
// for. Pango finds the fonts, the glyphs and their order. The widths of plain letters are those of the font's
// own table, so that both ways agree. The texts shaped last are kept, since each is measured and painted
// again and again.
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
    float x, y;  // from the start of the line on its foot
};

// Letters that can't be parted, and where they stand.
struct letter_group {
    std::size_t begin, end;
    int left, right;
    bool backwards;
};

struct shaped_line {
    std::vector<shaped_glyph> glyphs;
    std::vector<letter_group> groups;  // as they stand, from the left
    int width = 0;
};

constexpr bool is_control(char16_t unit) {
    return unit < 0x20 || (unit >= 0x7F && unit < 0xA0) || unit == 0x2028 || unit == 0x2029 || unit == 0xFEFF;
}
// Whether this letter can't be drawn by itself, from left to right.
bool needs_shaping(char16_t);

std::shared_ptr<const shaped_line> shape(const scaled_font&, std::u16string_view, bool right_to_left);

}  // namespace draw
