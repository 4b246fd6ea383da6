// Marks and arrows made of thin lines, and boxes with round corners, from which all parts are drawn.
#pragma once

#include <initializer_list>

#include "draw/painter.h"

namespace gui::theme {

inline constexpr draw::size round_corner{4, 4};

// Returns the area of this size in the middle of another.
constexpr draw::rectangle middle_of(const draw::rectangle& area, draw::size inner) {
    const int left = area.left + (area.width() - inner.width) / 2,
              top = area.top + (area.height() - inner.height) / 2;
    return {left, top, left + inner.width, top + inner.height};
}

inline void box(draw::painter& on, const draw::rectangle& area, const draw::pen& line,
                const draw::brush& ground, draw::size corner = round_corner) {
    on.shape(draw::shape_kind::rounded, area, line, ground, corner);
}

// Draws a line through points that count tenths of a unit from the corner of `area`.
void stroke(draw::painter& on, const draw::rectangle& area, std::initializer_list<draw::point> tenths,
            draw::colour ink, int width_in_tenths = 13);

enum class towards : unsigned char { up, down, left, right };
void arrow(draw::painter& on, const draw::rectangle& area, towards where, draw::colour ink);
void cross(draw::painter& on, const draw::rectangle& area, draw::colour ink);
void tick(draw::painter& on, const draw::rectangle& area, draw::colour ink);

}  // namespace gui::theme
