// Scroll bars that belong to windows, and scroll bars that are controls.
//
// Pressing an arrow or the track tells WM_HSCROLL or WM_VSCROLL at once and then again and again; dragging
// the thumb tells each new position. The window decides where the thumb ends up.
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr std::uint32_t upright_style = 0x0001;  // the style bit of a scroll bar control
constexpr std::uint32_t first_repeat = 300, next_repeat = 50;

scroll_bar* bar_of(HWND window, int bar) {
    part* const found = bar >= SB_HORZ && bar <= SB_CTL ? part_of(window) : nullptr;
    return found ? &found->bars[static_cast<std::size_t>(bar)] : nullptr;
}

bool is_upright(HWND window, int bar) {
    return bar == SB_VERT || (bar == SB_CTL && facts_of(window).style & upright_style);
}

// In a mirrored window the first position is that at the right.
bool is_from_right(HWND window, int bar) {
    return bar == SB_HORZ && facts_of(window).extended_style & WS_EX_LAYOUTRTL;
}

int turned(const theme::scroll_range& range, int position) { return range.least + range.last() - position; }

// Sends WM_HSCROLL or WM_VSCROLL. All 32 bits of the position stand above the code.
void tell(HWND window, int bar, int code, int position) {
    const std::uint32_t message = is_upright(window, bar) ? WM_VSCROLL : WM_HSCROLL;
    const auto first =
        static_cast<WPARAM>(static_cast<std::uint32_t>(position)) << 16 | static_cast<WPARAM>(code);
    if (bar == SB_CTL)
        SendMessageW(GetParent(window), message, first, reinterpret_cast<LPARAM>(window));
    else
        SendMessageW(window, message, first, 0);
}

int code_of(theme::scroll_part part, bool from_right) {
    using enum theme::scroll_part;
    switch (part) {
        case back: return from_right ? SB_LINEDOWN : SB_LINEUP;
        case forward: return from_right ? SB_LINEUP : SB_LINEDOWN;
        case page_back: return from_right ? SB_PAGEDOWN : SB_PAGEUP;
        default: return from_right ? SB_PAGEUP : SB_PAGEDOWN;
    }
}

void step() {
    const held_frame held = mine().held;
    if (held.window && held.inside)
        tell(held.window, held.bar, code_of(held.part, is_from_right(held.window, held.bar)), 0);
}

void repeat(HWND, std::uint32_t, std::uintptr_t timer, std::uint32_t) {
    held_frame& held = mine().held;
    if (held.timer != timer) return;
    SetTimer(nullptr, timer, next_repeat, repeat);
    // Scrolling pauses when the thumb has come under the pointer.
    const draw::point place = mine().pointer - outer_on_screen(held.window).corner();
    held.inside = bar_layout(held.window, held.bar).at(place) == held.part;
    if (can_have_focus(held.window)) step();
}

void invalidate_bar(HWND window, int bar) {
    if (bar == SB_CTL)
        InvalidateRect(window, nullptr, false);
    else
        invalidate_frame(window);
}

}  // namespace

theme::scroll_layout bar_layout(HWND window, int bar) {
    const scroll_bar* const found = bar_of(window, bar);
    theme::scroll_range range = found ? found->range : theme::scroll_range{};
    const held_frame& held = mine().held;
    if (found && held.window == window && held.bar == bar && held.part == theme::scroll_part::thumb)
        range.position = found->dragged;
    if (is_from_right(window, bar)) range.position = turned(range, range.position);
    return theme::lay_out_scroll_bar(bar_area(facts_of(window), bar), is_upright(window, bar), range);
}

void paint_bar(draw::painter& on, HWND window, int bar) {
    const scroll_bar* const found = bar_of(window, bar);
    const theme::scroll_layout layout = bar_layout(window, bar);
    if (!found || layout.whole.empty()) return;
    const thread_state& state = mine();
    theme::scroll_look look;
    look.enabled = found->enabled && !facts_of(window).has(WS_DISABLED);
    look.focused = bar == SB_CTL && state.focus == window;
    if (state.held.window == window && state.held.bar == bar && state.held.inside)
        look.pressed = state.held.part;
    if (state.under_pointer == window && !state.held.window)
        look.hot = layout.at(state.pointer - outer_on_screen(window).corner());
    theme::paint_scroll_bar(on, layout, look);
}

void press_bar(HWND window, int bar, draw::point on_screen) {
    scroll_bar* const found = bar_of(window, bar);
    const theme::scroll_layout layout = bar_layout(window, bar);
    const theme::scroll_part pressed = layout.at(on_screen - outer_on_screen(window).corner());
    if (!found || !found->enabled || pressed == theme::scroll_part::none) return;
    SetCapture(window);
    held_frame& held = mine().held;
    held = {window, bar == SB_HORZ ? HTHSCROLL : HTVSCROLL, on_screen, layout.thumb, bar, pressed, true, 0};
    found->dragged = found->range.position;
    invalidate_bar(window, bar);
    if (pressed == theme::scroll_part::thumb) return;
    held.timer = SetTimer(nullptr, 0, first_repeat, repeat);
    step();
}

void drag_bar(draw::point on_screen, bool released) {
    const held_frame held = mine().held;
    scroll_bar* const found = bar_of(held.window, held.bar);
    if (!found) return;
    if (held.part == theme::scroll_part::thumb && !released) {
        const theme::scroll_layout layout = bar_layout(held.window, held.bar);
        const draw::point way = on_screen - held.from;
        const int edge = layout.upright ? held.outer.top + way.y : held.outer.left + way.x;
        int position = layout.position_at(edge, found->range);
        if (is_from_right(held.window, held.bar)) position = turned(found->range, position);
        if (position == found->dragged) return;
        found->dragged = position;
        invalidate_bar(held.window, held.bar);
        tell(held.window, held.bar, SB_THUMBTRACK, position);
    }
    if (!released) return;
    const int position = found->dragged;
    release_held();
    invalidate_bar(held.window, held.bar);
    if (held.part == theme::scroll_part::thumb) tell(held.window, held.bar, SB_THUMBPOSITION, position);
    tell(held.window, held.bar, SB_ENDSCROLL, 0);
}

}  // namespace gui

int SetScrollInfo(HWND window, int bar, const SCROLLINFO* info, bool redraw) {
    return gui::on_thread_of(window, [=] {
        gui::scroll_bar* const found = gui::bar_of(window, bar);
        if (!found) return 0;
        gui::theme::scroll_range range = found->range;
        if (info->fMask & SIF_RANGE) range.least = info->nMin, range.most = std::max(info->nMin, info->nMax);
        if (info->fMask & SIF_PAGE) range.page = info->nPage;
        if (info->fMask & SIF_POS) range.position = info->nPos;
        range.position = std::clamp(range.position, range.least, std::max(range.least, range.last()));
        const auto& old = found->range;
        const bool changes = range.least != old.least || range.most != old.most || range.page != old.page ||
                             range.position != old.position;
        found->range = range;
        const bool needed = range.scrolls();
        if (info->fMask & (SIF_RANGE | SIF_PAGE) && bar != SB_CTL) {
            if (info->fMask & SIF_DISABLENOSCROLL) {
                ShowScrollBar(window, bar, true);
                EnableScrollBar(window, bar, needed);
            } else {
                ShowScrollBar(window, bar, needed);
            }
        }
        if (changes && redraw) gui::invalidate_bar(window, bar);
        return range.position;
    });
}

bool GetScrollInfo(HWND window, int bar, SCROLLINFO* info) {
    return gui::on_thread_of(window, [=] {
        const gui::scroll_bar* const found = gui::bar_of(window, bar);
        if (!found) return false;
        const bool dragged = gui::mine().held.window == window && gui::mine().held.bar == bar;
        if (info->fMask & SIF_RANGE) info->nMin = found->range.least, info->nMax = found->range.most;
        if (info->fMask & SIF_PAGE) info->nPage = found->range.page;
        if (info->fMask & SIF_POS) info->nPos = found->range.position;
        if (info->fMask & SIF_TRACKPOS) info->nTrackPos = dragged ? found->dragged : found->range.position;
        return true;
    });
}

bool ShowScrollBar(HWND window, int bar, bool show) {
    const std::uint32_t bits = bar == SB_HORZ   ? WS_HSCROLL
                               : bar == SB_VERT ? WS_VSCROLL
                               : bar == SB_BOTH ? WS_HSCROLL | WS_VSCROLL
                                                : 0;
    if (!bits) return ShowWindow(window, show ? SW_SHOW : SW_HIDE), true;
    const gui::facts found = gui::facts_of(window);
    if (!found || (found.style & bits) == (show ? bits : 0)) return static_cast<bool>(found);
    gui::change_style(window, show ? bits : 0, show ? 0 : bits);
    return SetWindowPos(window, nullptr, 0, 0, 0, 0,
                        SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

bool EnableScrollBar(HWND window, int bar, bool enable) {
    return gui::on_thread_of(window, [=] {
        bool changed = false;
        for (int each = SB_HORZ; each <= SB_CTL; ++each) {
            gui::scroll_bar* const found = gui::bar_of(window, each);
            if (!found || (bar != each && !(bar == SB_BOTH && each != SB_CTL))) continue;
            if (std::exchange(found->enabled, enable) == enable) continue;
            gui::invalidate_bar(window, each);
            changed = true;
        }
        return changed;
    });
}
