// Windows and user objects that scroll what they hold. Their attributes tell how far a line and a page go;
// the places of all that moves follow in its fields.
#include "controls/controls.h"
#include "gui/window.h"
#include "sysfunc/units.h"
#include "windows/windows.h"

namespace {

constexpr std::int32_t lines_of_range = 100, usual_lines_of_page = 10;

struct steps {
    std::int32_t line, page, range;  // in pixels
};

// Without units a line is a hundredth of what shows, and one can go as far as the window is large.
steps steps_of(const FN_CTLDATA& holder, bool across) {
    const visible_fields fields(holder);
    const std::int32_t units =
        FN_ConvertUnits(fields.number(across ? attribute::unitspercolumn : attribute::unitsperline),
                        across ? x_units_to_pixels : y_units_to_pixels);
    std::int32_t lines = fields.number(across ? attribute::columnsperpage : attribute::linesperpage);
    if (lines < 1 || lines > lines_of_range) lines = usual_lines_of_page;
    if (units > 0) return {units, units * lines, units * lines_of_range};
    RECT inner{}, outer{};
    GetClientRect(holder.window, &inner);
    GetWindowRect(holder.window, &outer);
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
    FN_DrawObjectsScroll(*holder, by);
    std::vector<HWND> all;
    for (HWND each = GetWindow(window, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
        all.push_back(each);
    for (HWND each : all) {
        RECT place{};
        // Toolbars have no record, and stay.
        if (GetParent(each) != window || !FN_CtlDataFromHwnd(each) || !GetWindowRect(each, &place)) continue;
        POINT corner{place.left, place.top};
        ScreenToClient(window, &corner);
        SetWindowPos(each, nullptr, corner.x + by.x, corner.y + by.y, 0, 0,
                     SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
}

}  // namespace

// They alone have no window, and paint themselves anew where a field is assigned.
void FN_DrawObjectsScroll(FN_CTLDATA& holder, draw::point by) {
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

void FN_WndUpdateScrollRanges(FN_CTLDATA& record) {
    const kept_control holder(&record);
    for (const bool across : {true, false}) {
        if (!holder || !holder->object) return;
        const auto style = static_cast<std::uint32_t>(GetWindowLongPtrW(holder->window, GWL_STYLE));
        if (!(style & (across ? WS_HSCROLL : WS_VSCROLL))) continue;
        SCROLLINFO range{};
        range.fMask = SIF_RANGE;
        range.nMax = steps_of(*holder, across).range;
        const int bar = across ? SB_HORZ : SB_VERT;
        const std::int32_t before = position_of(holder->window, bar),
                           after = SetScrollInfo(holder->window, bar, &range, true);
        // What lies beyond the new end comes back into view.
        if (before != after && holder)
            move_contents(holder, across ? draw::point{before - after, 0} : draw::point{0, before - after});
    }
}

void FN_WndOnScroll(FN_CTLDATA& record, std::uint32_t message, WPARAM what) {
    const kept_control holder(&record);
    if (!record.object || !record.window) return;
    const bool across = message == WM_HSCROLL;
    const int bar = across ? SB_HORZ : SB_VERT;
    const std::int32_t before = position_of(record.window, bar);
    SCROLLINFO wanted{};
    wanted.fMask = SIF_POS;
    wanted.nPos = wanted_position(steps_of(record, across), before, what);
    const std::int32_t by = before - SetScrollInfo(record.window, bar, &wanted, true);
    if (by && holder) move_contents(holder, across ? draw::point{by, 0} : draw::point{0, by});
}
