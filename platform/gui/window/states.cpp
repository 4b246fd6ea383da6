// Showing and hiding windows, minimising and maximising them.
#include <algorithm>

#include "gui/window/parts.h"

namespace gui {

draw::rectangle room_on_screen(draw::point place) {
    screen* const shown_on = open_screen();
    draw::rectangle found;
    for (const monitor& each : shown_on ? shown_on->monitors() : std::vector<monitor>()) {
        if (each.primary || found.empty()) found = each.work;
        if (each.whole.contains(place)) return each.work;
    }
    return found.empty() ? draw::rectangle{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)}
                         : found;
}

namespace {

constexpr int icon_width = 160, icon_height = 26;
constexpr std::uint32_t unmoved = SWP_NOMOVE | SWP_NOSIZE;

std::uint32_t state_of(std::uint32_t style) { return style & (WS_MINIMIZE | WS_MAXIMIZE); }

MINMAXINFO limits_of(const facts& window) {
    const edges frame = frame_of(window.style, window.extended_style);
    const draw::rectangle room = facts_of(window.parent).inner;
    const draw::rectangle most = window.parent
                                     ? draw::rectangle{-frame.left, -frame.top, room.width() + frame.right,
                                                       room.height() + frame.bottom}
                                     : room_on_screen(window.outer.corner());
    MINMAXINFO limits{{},
                      {most.width(), most.height()},
                      {most.left, most.top},
                      {frame.left + frame.right, frame.top + frame.bottom},
                      {32767, 32767}};
    SendMessageW(window.window, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&limits));
    return limits;
}

// Returns the first place that no other icon has.
draw::rectangle free_icon_place(const facts& window) {
    std::vector<draw::point> taken;
    {
        std::scoped_lock guard(win::the_desk().lock);
        if (const win::window* parent = win::the_desk().find(window.parent))
            for (const win::window* each = parent->first_child; each; each = each->next)
                if (each->handle != window.window && each->style & WS_MINIMIZE)
                    taken.push_back({each->rect.left, each->rect.top});
    }
    for (int number = 0;; ++number) {
        const draw::rectangle place = icon_place(window.parent, number);
        if (std::ranges::find(taken, place.corner()) == taken.end()) return place;
    }
}

bool show_here(HWND window, int how) {
    const facts found = facts_of(window);
    if (!found) return false;
    const bool was_visible = found.has(WS_VISIBLE);
    if (how == SW_HIDE) {
        if (!was_visible) return false;
        SendMessageW(window, WM_SHOWWINDOW, 0, 0);
        SetWindowPos(window, nullptr, 0, 0, 0, 0, unmoved | SWP_NOACTIVATE | SWP_NOZORDER | SWP_HIDEWINDOW);
        return true;
    }
    const bool quiet = how == SW_SHOWNOACTIVATE || how == SW_SHOWMINNOACTIVE || how == SW_SHOWNA;
    const bool keeps_state = how == SW_SHOW || how == SW_SHOWNA || how == SW_SHOWDEFAULT;
    const std::uint32_t state = how == SW_MAXIMIZE ? WS_MAXIMIZE
                                : how == SW_SHOWMINIMIZED || how == SW_MINIMIZE || how == SW_SHOWMINNOACTIVE
                                    ? WS_MINIMIZE
                                    : 0;
    if (!was_visible) SendMessageW(window, WM_SHOWWINDOW, 1, 0);
    const bool large_again =
        how == SW_RESTORE && found.has(WS_MINIMIZE) && part_of(window) && part_of(window)->was_maximised;
    if (!keeps_state) restore_as(window, large_again ? WS_MAXIMIZE : state);
    if (was_visible && keeps_state) return true;
    const std::uint32_t rest =
        quiet || state == WS_MINIMIZE || found.parent ? SWP_NOACTIVATE | SWP_NOZORDER : 0;
    SetWindowPos(window, nullptr, 0, 0, 0, 0, unmoved | SWP_SHOWWINDOW | rest);
    if (state == WS_MINIMIZE && mine().active == window) leave_active(window);
    return was_visible;
}

// Hides the windows that belong to one that becomes an icon, and shows them again with it. If a window
// manager has minimised them, too, they are restored first: shown as icons they would make their owner an
// icon again.
void show_owned(HWND owner, bool show) {
    enum : LPARAM { owner_closes = 1, owner_opens = 3 };
    for (HWND owned : owned_by(owner)) {
        part* const its_part = is_mine(owned) ? part_of(owned) : nullptr;
        if (!its_part) continue;
        const bool changes =
            show ? std::exchange(its_part->hidden_with_owner, false) : facts_of(owned).has(WS_VISIBLE);
        if (!changes) continue;
        its_part->hidden_with_owner = !show;
        if (show && IsIconic(owned)) restore_as(owned, its_part->was_maximised ? WS_MAXIMIZE : 0);
        SendMessageW(owned, WM_SHOWWINDOW, show, show ? owner_opens : owner_closes);
        SetWindowPos(owned, nullptr, 0, 0, 0, 0,
                     unmoved | SWP_NOZORDER | SWP_NOACTIVATE | (show ? SWP_SHOWWINDOW : SWP_HIDEWINDOW));
    }
}

}  // namespace

draw::rectangle icon_place(HWND parent, int number) {
    const draw::rectangle room = facts_of(parent).inner;
    const int in_row = std::max(1, room.width() / icon_width);
    return draw::rectangle::at(
        {number % in_row * icon_width, room.height() - (number / in_row + 1) * icon_height},
        {icon_width, icon_height});
}

MINMAXINFO limits_of(HWND window) { return limits_of(facts_of(window)); }

void restore_as(HWND window, std::uint32_t state) {
    const facts found = facts_of(window);
    part* const its_part = part_of(window);
    if (!found || !its_part) return;
    const std::uint32_t before = state_of(found.style);
    if (state == before) return;
    if (!before) its_part->normal = found.outer;
    its_part->was_maximised = state == WS_MINIMIZE && before == WS_MAXIMIZE;
    draw::rectangle outer = state ? found.outer : its_part->normal;
    if (state == WS_MAXIMIZE) {
        const MINMAXINFO limits = limits_of(found);
        outer = draw::rectangle::at({limits.ptMaxPosition.x, limits.ptMaxPosition.y},
                                    {limits.ptMaxSize.x, limits.ptMaxSize.y});
    } else if (state == WS_MINIMIZE && found.parent) {
        outer = free_icon_place(found);
    }
    change_style(window, state, WS_MINIMIZE | WS_MAXIMIZE);
    SetWindowPos(window, nullptr, outer.left, outer.top, outer.width(), outer.height(),
                 SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED | new_state);
    if ((state == WS_MINIMIZE) == (before == WS_MINIMIZE)) return;
    show_owned(window, state != WS_MINIMIZE);
    if (state != WS_MINIMIZE && mine().active == window && !mine().focus) take_default_focus(window);
}

}  // namespace gui

bool ShowWindow(HWND window, int how) {
    return gui::on_thread_of(window, [=] { return gui::show_here(window, how); });
}
