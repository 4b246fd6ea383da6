// How items look. Places are as people see them, in mirrored windows, too.
#pragma once

#include "draw/painter.h"
#include "gui/ribbon/layout.h"
#include "gui/theme/theme.h"

namespace gui::ribbon {

constexpr draw::rectangle mirrored(const draw::rectangle& area, int width) {
    return {width - area.right, area.top, width - area.left, area.bottom};
}

// The part of a button that opens its menu while the rest of it acts; {} when all of it does the same.
draw::rectangle arrow_part(const cell& which, const item& what);

struct item_state {
    theme::state how = theme::state::normal;  // hot, pressed, disabled
    bool on_arrow = false;                    // the pointer is over the part with the arrow
    bool mirrored = false;
};
void paint_item(draw::painter& on, const measures&, const cell& which, const draw::rectangle& place,
                const item_state& state);

// A picture in the middle of an area, as large as it fits there; one of pixels is never enlarged.
void put_picture(draw::painter& on, const draw::picture& which, const draw::rectangle& area, bool enabled);

}  // namespace gui::ribbon
