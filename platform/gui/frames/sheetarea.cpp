#include "gui/frames/sheetarea.h"

#include <algorithm>
#include <cmath>

#include "draw/painter.h"
#include "gui/controls/scrolling.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr std::uint32_t unmoved = SWP_NOMOVE | SWP_NOSIZE;
constexpr std::uint32_t usual_sheet =
    WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX | WS_VISIBLE;
constexpr int cascade_step = 26;

void place(HWND window, const draw::rectangle& area) {
    SetWindowPos(window, nullptr, area.left, area.top, area.width(), area.height(),
                 SWP_NOZORDER | SWP_NOACTIVATE);
}

}  // namespace

std::unique_ptr<control> make_sheet_area(HWND window) { return std::make_unique<sheet_area>(window); }

std::vector<HWND> sheet_area::sheets(std::uint32_t without) const {
    std::vector<HWND> found;
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* const record = win::the_desk().find(window());
    for (const win::window* each = record ? record->first_child : nullptr; each; each = each->next)
        if (each->part && !each->ending && each->style & WS_VISIBLE && !(each->style & without))
            found.push_back(each->handle);
    return found;
}

void sheet_area::bring_up(HWND sheet, HWND old, bool was_large) {
    SetWindowPos(sheet, HWND_TOP, 0, 0, 0, 0, unmoved | SWP_NOACTIVATE);
    // The new active sheet is maximised instead of the old one.
    if (was_large && facts_of(sheet).has(WS_MAXIMIZEBOX)) ShowWindow(sheet, SW_MAXIMIZE);
    if (was_large && !is_ending(old)) ShowWindow(old, SW_RESTORE);
}

// A press inside of a sheet makes it the active one.
void sheet_area::press(draw::point inside) {
    const HWND pressed = ChildWindowFromPoint(window(), {inside.x, inside.y});
    if (pressed && pressed != window()) activate(pressed);
}

// The active sheet has become an icon: another one that is open takes its place.
void sheet_area::leave_icon() {
    const std::vector<HWND> others = sheets(WS_DISABLED | WS_MINIMIZE);
    if (!others.empty()) activate(others.front());
}

void sheet_area::go_on(HWND from, bool back) {
    if (!from) from = active();
    const std::vector<HWND> others = sheets(WS_DISABLED);
    if (others.size() < 2) return;
    if (back) return activate(others.back());
    const auto found = std::ranges::find(others, from);
    const HWND next = found == others.end() || found + 1 == others.end() ? others.front() : *(found + 1);
    activate(next);
    if (IsWindow(from) && active() != from)
        SetWindowPos(from, HWND_BOTTOM, 0, 0, 0, 0, unmoved | SWP_NOACTIVATE);
}

draw::rectangle sheet_area::cascaded(int number) const {
    const draw::rectangle room = room_beside_icons();
    const int steps = std::max(1, room.height() / 4 / cascade_step + 1);
    const draw::size size{room.width() * 3 / 4, room.height() * 3 / 4};
    return draw::rectangle::at({number % steps * cascade_step, number % steps * cascade_step}, size);
}

HWND sheet_area::make(const MDICREATESTRUCTW& wish) {
    MDICREATESTRUCTW complete = wish;
    const draw::rectangle usual = cascaded(made_++);
    if (wish.x == CW_USEDEFAULT || wish.y == CW_USEDEFAULT) complete.x = usual.left, complete.y = usual.top;
    if (wish.cx == CW_USEDEFAULT || wish.cy == CW_USEDEFAULT)
        complete.cx = usual.width(), complete.cy = usual.height();
    const std::uint32_t style = wish.style ? wish.style : usual_sheet;
    const bool large = style & WS_MAXIMIZE || (facts_of(active()).has(WS_MAXIMIZE) && style & WS_MAXIMIZEBOX);
    const HWND made =
        CreateWindowExW(WS_EX_MDICHILD, wish.szClass, wish.szTitle,
                        (style & ~(WS_MAXIMIZE | WS_MINIMIZE | WS_POPUP)) | WS_CHILD, complete.x, complete.y,
                        complete.cx, complete.cy, window(), nullptr, wish.hOwner, &complete);
    if (!made || gone()) return made;
    if (area().empty()) early_.push_back({made, made_ - 1, wish.cx != CW_USEDEFAULT});
    if (style & WS_MINIMIZE)
        ShowWindow(made, SW_MINIMIZE);
    else if (large && style & WS_VISIBLE)
        ShowWindow(made, SW_MAXIMIZE);
    if (!gone() && IsWindow(made) && style & WS_VISIBLE) activate(made);
    return IsWindow(made) ? made : nullptr;
}

draw::rectangle sheet_area::room_beside_icons() const {
    draw::rectangle room = area();
    for (HWND each : sheets())
        if (const facts found = facts_of(each); found.has(WS_MINIMIZE))
            room.bottom = std::min(room.bottom, std::max(room.top, found.outer.top));
    return room;
}

void sheet_area::restore_all() {
    for (HWND each : sheets(WS_MINIMIZE))
        if (facts_of(each).has(WS_MAXIMIZE)) ShowWindow(each, SW_RESTORE);
}

// Places the sheets in bands, of which the first ones may have one sheet less than the others.
void sheet_area::tile(std::uint32_t how) {
    restore_all();
    if (gone()) return;
    const std::vector<HWND> tiled = sheets(WS_MINIMIZE | (how & MDITILE_SKIPDISABLED ? WS_DISABLED : 0));
    const int count = static_cast<int>(tiled.size());
    if (!count) return;
    const draw::rectangle room = room_beside_icons();
    // Bands are rows, or columns with MDITILE_HORIZONTAL.
    const bool wide = !(how & MDITILE_HORIZONTAL);
    const int bands = std::max(1, static_cast<int>(std::sqrt(count)));
    for (int band = 0, next = 0; band < bands; ++band) {
        const int in_band = count / bands + (band >= bands - count % bands);
        const auto part = [](int length, int number, int of) { return length * number / of; };
        for (int i = 0; i < in_band; ++i, ++next) {
            const int across = wide ? room.width() : room.height(),
                      along = wide ? room.height() : room.width();
            const int from = part(along, band, bands), to = part(along, band + 1, bands);
            const int begin = part(across, i, in_band), end = part(across, i + 1, in_band);
            const HWND sheet = tiled[static_cast<std::size_t>(next)];
            if (IsWindow(sheet))
                place(sheet,
                      wide ? draw::rectangle{begin, from, end, to} : draw::rectangle{from, begin, to, end});
        }
    }
}

void sheet_area::cascade(std::uint32_t how) {
    restore_all();
    if (gone()) return;
    std::vector<HWND> all = sheets(WS_MINIMIZE | (how & MDITILE_SKIPDISABLED ? WS_DISABLED : 0));
    std::ranges::reverse(all);  // the highest one stands in front
    for (int number = 0; HWND each : all)
        if (IsWindow(each)) place(each, cascaded(number++));
}

void sheet_area::arrange_icons() {
    for (int number = 0; HWND each : sheets())
        if (facts_of(each).has(WS_MINIMIZE)) place(each, icon_place(window(), number++));
}

// Sheets that fill the area without being maximised, as programs can open them, go on filling it.
void sheet_area::fit_filling(const draw::rectangle& before) {
    const draw::rectangle now = room_;
    if (now.empty()) return;
    if (before.empty()) return place_early();
    for (const HWND each : sheets(WS_MINIMIZE))
        if (const facts found = facts_of(each); found.outer == before && !found.has(WS_MAXIMIZE))
            place(each, now);
}

// Places the sheets that were opened before the area had a size, and still have none.
void sheet_area::place_early() {
    for (const early_sheet& each : std::exchange(early_, {}))
        if (IsWindow(each.window) && facts_of(each.window).outer.empty())
            place(each.window, each.fills ? room_ : cascaded(each.number));
}

void sheet_area::fit_maximised() {
    for (HWND each : sheets(WS_MINIMIZE)) {
        if (!facts_of(each).has(WS_MAXIMIZE)) continue;
        const MINMAXINFO limits = limits_of(each);
        place(each, draw::rectangle::at({limits.ptMaxPosition.x, limits.ptMaxPosition.y},
                                        {limits.ptMaxSize.x, limits.ptMaxSize.y}));
    }
}

void sheet_area::forget(HWND sheet) {
    sheet_holder::forget(sheet);
    if (!gone()) fit_bars_soon();
}

void sheet_area::placed(HWND, const WINDOWPOS&) { fit_bars_soon(); }

void sheet_area::fit_bars_soon() {
    if (std::exchange(fits_bars_soon_, true)) return;
    post_call(window(), [window = window()] {
        if (auto* const area = control_of<sheet_area>(window)) area->fit_bars();
    });
}

// Sets the bars that lead to sheets outside of the area, but not while one of them is dragged.
void sheet_area::fit_bars() {
    fits_bars_soon_ = false;
    if (mine().held.window == window()) return;
    draw::rectangle all;
    bool large = false;
    for (const HWND each : sheets()) {
        const facts found = facts_of(each);
        large = large || found.has(WS_MAXIMIZE);
        all = all | found.outer;
    }
    const facts own = facts_of(window());
    const draw::rectangle full{0, 0, own.outer.width(), own.outer.height()};
    part_of(window())->wanted_bars = WS_HSCROLL | WS_VSCROLL;
    // One bar takes room from the other.
    for (int time = 0; time < 2 && !gone(); ++time) {
        const draw::rectangle room = large || full.contains(all) ? full : area(),
                              whole = large ? room : all | room;
        tell_bar(window(), SB_HORZ, whole.width(), room.width(), -whole.left);
        if (!gone()) tell_bar(window(), SB_VERT, whole.height(), room.height(), -whole.top);
    }
}

void sheet_area::scroll(int bar, std::uintptr_t what) {
    constexpr int line = 24;
    SCROLLINFO info{sizeof info, SIF_ALL, 0, 0, 0, 0, 0};
    GetScrollInfo(window(), bar, &info);
    const auto wanted = scrolled(what, info.nPos, line, info.nPage);
    if (!wanted) return fit_bars_soon();
    const int before = info.nPos;
    info.fMask = SIF_POS;
    info.nPos = static_cast<std::int32_t>(std::clamp<std::int64_t>(*wanted, 0, INT32_MAX));
    const int way = before - SetScrollInfo(window(), bar, &info, true);
    const draw::point by = bar == SB_HORZ ? draw::point{way, 0} : draw::point{0, way};
    for (const HWND each : sheets())
        if (const facts found = facts_of(each); found && way) place(each, found.outer.moved(by));
}

std::intptr_t sheet_area::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    const HWND sheet = reinterpret_cast<HWND>(first);
    const auto is_sheet = [&] { return GetAncestor(sheet, GA_PARENT) == window(); };
    switch (number) {
        case WM_ERASEBKGND: {
            const part* const its = part_of(window());
            if (its && its->has_look) break;
            const painting painter(window());
            theme::paint(*painter, theme::part::workspace, theme::state::normal, area());
            return 1;
        }
        case WM_SIZE:
            fit_filling(std::exchange(room_, area()));
            if (!gone()) fit_maximised();
            if (!gone()) fit_bars_soon();
            break;
        case WM_HSCROLL: scroll(SB_HORZ, first); return 0;
        case WM_VSCROLL: scroll(SB_VERT, first); return 0;
        case WM_PARENTNOTIFY:
            if ((first & 0xFFFF) == WM_CREATE)
                add(reinterpret_cast<HWND>(second));
            else
                press(unpack(second));
            return 0;
        case WM_MDICREATE:
            return second
                       ? reinterpret_cast<std::intptr_t>(make(*reinterpret_cast<MDICREATESTRUCTW*>(second)))
                       : 0;
        case WM_MDIRESTORE:
            if (is_sheet()) ShowWindow(sheet, SW_RESTORE);
            return 0;
        case WM_MDIMAXIMIZE:
            if (is_sheet()) ShowWindow(sheet, SW_MAXIMIZE);
            return 0;
        case WM_MDITILE: tile(static_cast<std::uint32_t>(first)); return 1;
        case WM_MDICASCADE: cascade(static_cast<std::uint32_t>(first)); return 1;
        case WM_MDIICONARRANGE: arrange_icons(); return 0;
        default: break;
    }
    return sheet_holder::handle(number, first, second);
}

}  // namespace gui
