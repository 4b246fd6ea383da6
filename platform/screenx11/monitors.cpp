/*
 * Keeps a list of the monitors, in units divided by the text scale, with the part of each that the
 * desktop leaves for windows. The constructor reads it once, and handle reads it again after
 * events that can change it. Each read builds a whole new list and swaps it in under the lock, so
 * get returns a copy that is either old or new, never mixed.
 */
#include "screenx11/monitors.h"

#include <xcb/randr.h>

#include <cmath>

namespace x11 {

monitor_list::monitor_list(const connection& display, const text_scale& scale)
    : connection_(display), scale_(scale) {
    const auto* const randr = xcb_get_extension_data(display, &xcb_randr_id);
    if (randr && randr->present) {
        const auto version = display.ask(xcb_randr_query_version, xcb_randr_query_version_reply, 1, 5);
        // The request for monitors came with version 1.5. Without it first_event_ stays 0, which
        // also tells read not to ask.
        if (version && (version->major_version > 1 || version->minor_version >= 5)) {
            first_event_ = randr->first_event;
            xcb_randr_select_input(display, display.root(), XCB_RANDR_NOTIFY_MASK_SCREEN_CHANGE);
        }
    }
    read();
}

std::vector<gui::monitor> monitor_list::get() {
    const std::lock_guard guard(lock_);
    return monitors_;
}

bool monitor_list::handle(const xcb_generic_event_t& event) {
    const int type = event.response_type & 0x7F;
    if (type == XCB_PROPERTY_NOTIFY) {
        const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        if (change.window != connection_.root() || (change.atom != connection_.atoms().workarea &&
                                                    change.atom != connection_.atoms().current_desktop))
            return false;
    } else if (!first_event_ || type != first_event_ + XCB_RANDR_SCREEN_CHANGE_NOTIFY) {
        return false;
    }
    read();
    return true;
}

void monitor_list::read() {
    // Edges are rounded, not sizes, so neighbours still touch. At scale 1.5, a monitor at 1367
    // with width 1367 ends at 2734 / 1.5, rounded 1823, where the next one begins; a rounded width
    // would end it at 1822.
    const auto logical = [scale = scale_.now()](int left, int top, int width, int height) {
        const auto of = [=](int pixels) { return static_cast<int>(std::lround(pixels / scale)); };
        return draw::rectangle{of(left), of(top), of(left + width), of(top + height)};
    };
    std::vector<gui::monitor> found;
    if (first_event_) {
        const auto answer =
            connection_.ask(xcb_randr_get_monitors, xcb_randr_get_monitors_reply, connection_.root(), 1);
        if (answer)
            for (auto one = xcb_randr_get_monitors_monitors_iterator(answer.get()); one.rem;
                 xcb_randr_monitor_info_next(&one))
                found.push_back({logical(one.data->x, one.data->y, one.data->width, one.data->height),
                                 {},
                                 one.data->primary != 0});
    }
    if (found.empty()) {
        // The root window is asked for its size, since the screen's data are from the time of
        // connecting. This entry also makes sure that the list isn't empty, which front below
        // needs.
        const auto whole = connection_.ask(xcb_get_geometry, xcb_get_geometry_reply, connection_.root());
        const auto& screen = connection_.screen();
        found.push_back({logical(0, 0, whole ? whole->width : screen.width_in_pixels,
                                 whole ? whole->height : screen.height_in_pixels),
                         {},
                         true});
    }
    if (std::ranges::none_of(found, &gui::monitor::primary)) found.front().primary = true;

    // The desktop tells one work area for each virtual desktop, which spans all monitors.
    const auto areas = connection_.get(connection_.root(), connection_.atoms().workarea);
    const auto desktop = connection_.get(connection_.root(), connection_.atoms().current_desktop);
    // Each desktop has four numbers, so desktop 2 starts at index 8. If the list is too short for
    // that, the first area is used.
    std::size_t first = desktop.empty() ? 0 : std::size_t{desktop[0]} * 4;
    if (first + 4 > areas.size()) first = 0;
    draw::rectangle work;
    if (areas.size() >= 4)
        work = logical(static_cast<int>(areas[first]), static_cast<int>(areas[first + 1]),
                       static_cast<int>(areas[first + 2]), static_cast<int>(areas[first + 3]));
    // A monitor that the work area doesn't touch, or all of them when no area is known, counts as
    // free in whole.
    for (gui::monitor& one : found) {
        one.work = one.whole & work;
        if (one.work.empty()) one.work = one.whole;
    }
    // Locked only now, so get doesn't wait for the display's answers.
    const std::lock_guard guard(lock_);
    monitors_ = std::move(found);
}

}  // namespace x11
