// Windows and user objects that scroll their controls. Attributes say how far a line and a page scroll, and
// the controls' fields follow their places. A window too large for the screen also scrolls.
#include "controls/controls.h"
#include "gui/window.h"
#include "menus/menus.h"
#include "opening.h"
#include "sysfunc/units.h"
#include "systemtypes/controls.h"
#include "systemtypes/events.h"
#include "windows/windows.h"

namespace {

constexpr std::int32_t lines_of_range = 100, usual_lines_of_page = 10;

struct steps {
    std::int32_t line, page, range;  // all in pixels
};

// Attached to a window that is too large for the screen: how far its visible controls reach.
struct cut_contents {
    draw::size all;
    HWND status_bar = nullptr;  // stays in place, and covers the controls behind it
    std::int32_t range(bool across, std::int32_t room) const {
        constexpr std::int32_t margin = 8;
        const std::int32_t length = across ? all.width : all.height;
        return length > room ? length + margin : 0;
    }
};

// Without units in the attributes, a line is a hundredth of the inner area, and the range the window's size.
steps steps_of(const FN_CTLDATA& holder, bool across) {
    const visible_fields fields(holder);
    RECT inner{}, outer{};
    GetClientRect(holder.window, &inner);
    GetWindowRect(holder.window, &outer);
    if (const auto* const cut = holder.attached.find<cut_contents>()) {
        constexpr std::int32_t line_of_text = 20;
        const std::int32_t room = across ? inner.right : inner.bottom;
        return {line_of_text, std::max(line_of_text, room - line_of_text), cut->range(across, room)};
    }
    const std::int32_t units =
        FN_ConvertUnits(fields.number(across ? attribute::unitspercolumn : attribute::unitsperline),
                        across ? x_units_to_pixels : y_units_to_pixels);
    std::int32_t lines = fields.number(across ? attribute::columnsperpage : attribute::linesperpage);
    if (lines < 1 || lines > lines_of_range) lines = usual_lines_of_page;
    if (units > 0) return {units, units * lines, units * lines_of_range};
    const std::int32_t line = std::max(1, (across ? inner.right : inner.bottom) / lines_of_range);
    return {line, line * lines, across ? outer.right - outer.left : outer.bottom - outer.top};
}

std::int32_t position_of(HWND window, int bar) {
    SCROLLINFO now{};
    now.fMask = SIF_POS;
    return GetScrollInfo(window, bar, &now) ? now.nPos : 0;
}

std::int32_t wanted_position(const steps& by, std::int32_t now, WPARAM what) {
    const auto dragged = static_cast<std::int32_t>(what >> 16);
    switch (what & 0xFFFF) {
        case SB_LINEUP: return now - by.line;
        case SB_LINEDOWN: return now + by.line;
        case SB_PAGEUP: return now - by.page;
        case SB_PAGEDOWN: return now + by.page;
        case SB_THUMBTRACK: return dragged;
        case SB_TOP: return 0;
        case SB_BOTTOM: return by.range;
        default: return now;
    }
}

void move_contents(const kept_control& holder, draw::point by) {
    const HWND window = holder->window;
    const auto* const cut = holder->attached.find<cut_contents>();
    const HWND status_bar = cut ? cut->status_bar : nullptr;
    windows::scroll_shapes(*holder, by);
    std::vector<HWND> all;
    for (HWND each = GetWindow(window, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
        all.push_back(each);
    for (HWND each : all) {
        // Toolbars have no record, and aren't scrolled.
        if (GetParent(each) != window || each == status_bar || !app::record_of(each)) continue;
        const draw::rectangle place = gui::area_of(each, window).moved(by);
        SetWindowPos(each, nullptr, place.left, place.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
}

void scroll_to(const kept_control& holder, bool across, std::int32_t position) {
    const int bar = across ? SB_HORZ : SB_VERT;
    const std::int32_t before = position_of(holder->window, bar);
    SCROLLINFO wanted{};
    wanted.fMask = SIF_POS;
    wanted.nPos = position;
    const std::int32_t by = before - SetScrollInfo(holder->window, bar, &wanted, true);
    if (by && holder) move_contents(holder, across ? draw::point{by, 0} : draw::point{0, by});
}

void measure(FN_CTLDATA& window, cut_contents& cut) {
    const draw::point scrolled{position_of(window.window, SB_HORZ), position_of(window.window, SB_VERT)};
    cut = {};
    const toolbar_room tools = toolbars::room_in(window);
    draw::size beyond{tools.right, tools.bottom};
    for (const FN_CTLDATA* const each : window.parts) {
        if (!each->window || !each->object || !visible_fields(*each).is_true(attribute::visible)) continue;
        const draw::rectangle place = gui::area_of(each->window, window.window);
        if (each->class_id() == system_type::statusbar::id) {
            cut.status_bar = each->window;
            beyond.height += place.height();
            continue;
        }
        cut.all = {std::max(cut.all.width, place.right + scrolled.x),
                   std::max(cut.all.height, place.bottom + scrolled.y)};
    }
    cut.all = {cut.all.width + beyond.width, cut.all.height + beyond.height};
}

// Returns the area between the toolbars and the status bar.
draw::rectangle room_for_controls(FN_CTLDATA& window) {
    RECT inner{}, bar{};
    GetClientRect(window.window, &inner);
    const toolbar_room tools = toolbars::room_in(window);
    const auto* const cut = window.attached.find<cut_contents>();
    if (cut && cut->status_bar) GetClientRect(cut->status_bar, &bar);
    return {tools.left, tools.top, inner.right - tools.right, inner.bottom - tools.bottom - bar.bottom};
}

}  // namespace

// A window with a script for `resize` places its controls itself, so it doesn't scroll.
void windows::scroll_if_cut(const kept_control& window) {
    const window_kind kind = window->as_window->kind;
    const bool stands_alone =
        kind == window_kind::main || kind == window_kind::popup || kind == window_kind::response;
    RECT outer{}, inner{};
    GetWindowRect(window->window, &outer);
    GetClientRect(window->window, &inner);
    const draw::rectangle room = gui::room_on_screen({outer.left, outer.top});
    const bool is_cut = outer.right - outer.left >= room.width() || outer.bottom - outer.top >= room.height();
    if (!stands_alone || !is_cut || window->events->slot_of(ovm_size) != no_event ||
        gui::style_of(window->window).style & (WS_HSCROLL | WS_VSCROLL))
        return;
    // Even if all controls fit now, hidden ones may be shown later.
    cut_contents& cut = window->attached.get<cut_contents>();
    measure(*window, cut);
    if (cut.all.width <= inner.right && cut.all.height <= inner.bottom) return;
    if (cut.status_bar)
        SetWindowPos(cut.status_bar, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    if (!window) return;
    // The scroll bars must be on the screen.
    const int width = std::min(outer.right - outer.left + GetSystemMetrics(SM_CXVSCROLL), room.width()),
              left = std::min(outer.left, room.right - width);
    SetWindowPos(window->window, nullptr, left, outer.top, width, outer.bottom - outer.top,
                 SWP_NOZORDER | SWP_NOACTIVATE);
    if (window) windows::update_scroll_ranges(*window);
}

void windows::bring_into_view(FN_CTLDATA& control) {
    const kept_control window(control.window_around());
    if (!window || !window->window || window->window == control.window) return;
    for (const bool across : {true, false}) {
        if (!window || !(gui::style_of(window->window).style & (across ? WS_HSCROLL : WS_VSCROLL))) continue;
        const draw::rectangle room = room_for_controls(*window),
                              place = gui::area_of(control.window, window->window);
        const std::int32_t before = across ? place.left - room.left : place.top - room.top,
                           beyond = across ? place.right - room.right : place.bottom - room.bottom;
        if (const std::int32_t by = std::min(std::max(beyond, 0), before))
            scroll_to(window, across, position_of(window->window, across ? SB_HORZ : SB_VERT) + by);
    }
}

// Drawing objects have no windows, so assigning a field repaints them.
void windows::scroll_shapes(FN_CTLDATA& holder, draw::point by) {
    const auto move = [](const visible_fields& fields, attribute name, std::int32_t pixels, bool across) {
        if (!fields.has(name)) return;
        const std::int32_t now =
            FN_ConvertUnits(fields.number(name), across ? x_units_to_pixels : y_units_to_pixels);
        fields.set(name, FN_ConvertUnits(now + pixels, across ? x_pixels_to_units : y_pixels_to_units));
    };
    for (FN_CTLDATA* each : holder.parts) {
        if (each->window || !each->object) continue;
        const visible_fields fields(*each);
        for (const attribute name : {attribute::x, attribute::beginx, attribute::endx})
            move(fields, name, by.x, true);
        for (const attribute name : {attribute::y, attribute::beginy, attribute::endy})
            move(fields, name, by.y, false);
        each->family.assigned(*each, attribute::x);
    }
}

void windows::update_scroll_ranges(FN_CTLDATA& record) {
    const kept_control holder(&record);
    auto* const cut = holder->attached.find<cut_contents>();
    if (cut && holder->object) measure(*holder, *cut);
    for (const bool across : {true, false}) {
        if (!holder || !holder->object) return;
        const auto style = static_cast<std::uint32_t>(GetWindowLongPtrW(holder->window, GWL_STYLE));
        const bool is_cut = holder->attached.find<cut_contents>();
        if (!is_cut && !(style & (across ? WS_HSCROLL : WS_VSCROLL))) continue;
        SCROLLINFO range{};
        range.fMask = SIF_RANGE;
        range.nMax = steps_of(*holder, across).range;
        if (is_cut) {  // with a page size the bar is hidden when all fits
            RECT inner{};
            GetClientRect(holder->window, &inner);
            range.fMask |= SIF_PAGE;
            range.nPage = static_cast<std::uint32_t>(across ? inner.right : inner.bottom);
        }
        const int bar = across ? SB_HORZ : SB_VERT;
        const std::int32_t before = position_of(holder->window, bar),
                           after = SetScrollInfo(holder->window, bar, &range, true);
        // When the range has become shorter, the controls move back into view.
        if (before != after && holder)
            move_contents(holder, across ? draw::point{before - after, 0} : draw::point{0, before - after});
    }
}

void windows::take_scroll(FN_CTLDATA& record, std::uint32_t message, WPARAM what) {
    const kept_control holder(&record);
    if (!record.object || !record.window) return;
    const bool across = message == WM_HSCROLL;
    const std::int32_t now = position_of(record.window, across ? SB_HORZ : SB_VERT);
    scroll_to(holder, across, wanted_position(steps_of(record, across), now, what));
}
