#include "gui/controls/dropped.h"

#include <algorithm>
#include <utility>

#include "gui/control.h"
#include "gui/typing.h"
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

// What the field around this window has dropped down.
static HWND open_around(HWND inner) {
    for (HWND each = inner; each; each = GetAncestor(each, GA_PARENT))
        if (const auto* const field = control_of<dropping_field>(each)) return field->dropped();
    return nullptr;
}

static void tell(HWND open, void (dropped_window::*what)()) {
    if (auto* const its = control_of<dropped_window>(open)) keep_control(open, [=] { (its->*what)(); });
}

// Who has pressed a row there has chosen it, whatever opens before he lets go.
static std::function<void()> end_press(HWND open) {
    const click pressed = mine().last_click;
    if (pressed.window != open || pressed.button != 1 || !is_held(open)) return nullptr;
    const draw::point place = pressed.place - inner_on_screen(open).corner();
    return [=] {
        if (IsWindowEnabled(open)) SendMessageW(open, WM_LBUTTONUP, 0, pack(place.x, place.y));
    };
}

void hide_dropped(HWND from) {
    const HWND open = open_around(from);
    const auto* const its = control_of<dropped_window>(open);
    if (!its || lies_in(its->opener(), GetFocus())) return;
    const HWND field = its->opener();
    const auto take = end_press(open);
    ShowWindow(open, SW_HIDE);
    if (take) post_call(open, take);
    when_left(field, [=] {
        if (take) take();
        leave_dropped(field);
    });
}

void show_dropped(HWND focus) {
    if (const HWND open = open_around(focus); IsWindowEnabled(open)) tell(open, &dropped_window::show_there);
}

void leave_dropped(HWND field) { tell(open_around(field), &dropped_window::leave); }

void take_marked(HWND focus) { tell(open_around(focus), &dropped_window::take_marked); }

bool put_aside(HWND dropped) {
    const auto* const its = control_of<dropped_window>(dropped);
    if (!its || open_around(its->opener()) != dropped) return false;
    ShowWindow(dropped, SW_HIDE);
    return true;
}

// If no other window gets the focus, it comes back at once.
bool lend_pointer(HWND dropped) {
    const auto* const its = control_of<dropped_window>(dropped);
    const HWND field = its ? its->opener() : nullptr;
    return put_aside(dropped) && post_call(field, [] { show_dropped(GetFocus()); });
}

void follow_moved_field(HWND moved) {
    const HWND open = mine().capture;
    const auto* const its = control_of<dropped_window>(open);
    if (!its || !lies_in(moved, its->opener())) return;
    // It stays where it is beside a field that is out of sight, such as an item of a Gridlet.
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
    if (!IsWindowVisible(dropped)) return true;
    if (!has_scrolled || holder) return false;
    SetCapture(dropped);
    return true;
}

}  // namespace gui
