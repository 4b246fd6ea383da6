#include "gui/controls/dropped.h"

#include <algorithm>
#include <utility>

#include "gui/window/parts.h"

namespace gui {

draw::rectangle dropped_place(const draw::rectangle& field, draw::size wanted, bool at_right) {
    draw::rectangle room = field;
    if (screen* const shown_on = open_screen())
        for (const monitor& each : shown_on->monitors())
            if (each.whole.contains(field.corner())) room = each.work;
    wanted.width = std::min(wanted.width, std::max(field.width(), room.width()));
    const int left = std::max(
        room.left, std::min(at_right ? field.right - wanted.width : field.left, room.right - wanted.width));
    const bool above = field.bottom + wanted.height > room.bottom && field.top - wanted.height >= room.top;
    return draw::rectangle::at({left, above ? field.top - wanted.height : field.bottom}, wanted);
}

void pointer_hold::take(HWND dropped) {
    pointer_ = {};
    SetCapture(dropped);
}

bool pointer_hold::marks(HWND dropped, draw::point place) {
    return pointer_.moves_to(inner_on_screen(dropped).corner() + place);
}

bool pointer_hold::press_beside(HWND dropped, draw::point place) {
    const draw::point on_screen = inner_on_screen(dropped).corner() + place;
    for (const int bar : {SB_VERT, SB_HORZ}) {
        if (!bar_layout(dropped, bar).whole.contains(on_screen - outer_on_screen(dropped).corner())) continue;
        scrolls_ = true;
        press_bar(dropped, bar, on_screen);
        return true;
    }
    return false;
}

bool pointer_hold::take_back(HWND dropped, std::intptr_t holder) {
    if (!std::exchange(scrolls_, false) || holder) return false;
    SetCapture(dropped);
    return true;
}

}  // namespace gui
