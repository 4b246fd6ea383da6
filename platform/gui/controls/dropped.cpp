#include "gui/controls/dropped.h"

#include <algorithm>
#include <utility>

#include "gui/control.h"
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

// Returns the window that the field around this one has dropped down.
static HWND open_around(HWND inner) {
    for (HWND each = inner; each; each = GetAncestor(each, GA_PARENT))
        if (const auto* const field = control_of<dropping_field>(each)) return field->dropped();
    return nullptr;
}

static void tell(HWND open, void (dropped_window::*what)()) {
    if (auto* const its = control_of<dropped_window>(open)) keep_control(open, [=] { (its->*what)(); });
}

void close_dropped(HWND left) {
    const HWND open = open_around(left);
    const auto* const its = control_of<dropped_window>(open);
    if (its && !lies_in(its->opener(), GetFocus())) tell(open, &dropped_window::leave);
}

void leave_dropped(HWND field) { tell(open_around(field), &dropped_window::leave); }

bool has_dropped(HWND field) { return open_around(field); }

void follow_moved_field(HWND moved) {
    const HWND open = mine().capture;
    const auto* const its = control_of<dropped_window>(open);
    if (!its || !lies_in(moved, its->opener())) return;
    // The window stays where it is when its field is out of sight, such as one that a table has scrolled
    // away.
    const draw::point place = outer_on_screen(its->opener()).corner();
    if (outer_on_screen(top_of(moved)).contains(place)) tell(open, &dropped_window::show_there);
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
    const bool has_scrolled = std::exchange(scrolls_, false);
    if (!has_scrolled || holder) return false;
    SetCapture(dropped);
    return true;
}

}  // namespace gui
