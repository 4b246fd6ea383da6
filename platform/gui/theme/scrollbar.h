// The parts of a scroll bar: where they stand, what lies under a point, and how they look. For scroll bars
// that belong to a window, and for those that are controls.
#pragma once

#include <cstdint>

#include "gui/theme/theme.h"

namespace gui::theme {

struct scroll_range {
    int least = 0, most = 100;
    std::uint32_t page = 0;  // 0: the thumb has a fixed length
    int position = 0;

    // The last position that the thumb can reach.
    int last() const;
    bool scrolls() const { return last() > least; }
};

enum class scroll_part : std::uint8_t { none, back, page_back, thumb, page_forward, forward };

struct scroll_layout {
    bool upright;
    draw::rectangle whole, back, forward, track;  // the arrows at both ends, and what lies between
    draw::rectangle thumb;                        // empty when there is no room or nothing to scroll

    scroll_part at(draw::point) const;
    draw::rectangle area(scroll_part) const;
    // Returns the scroll position for a thumb whose upper or left edge is dragged to `edge`.
    int position_at(int edge, const scroll_range&) const;
};
scroll_layout lay_out_scroll_bar(const draw::rectangle& area, bool upright, const scroll_range&);

struct scroll_look {
    bool enabled = true, focused = false;
    scroll_part hot = scroll_part::none, pressed = scroll_part::none;
};
void paint_scroll_bar(draw::painter&, const scroll_layout&, const scroll_look&);

}  // namespace gui::theme
