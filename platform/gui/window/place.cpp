// Placing, ordering, showing and hiding. Everything goes through place_window, which sends the messages of
// one step and does the work between them.
#include <algorithm>

#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int icon_width = 160, icon_height = 26;
// Beside the public ones: the inner area keeps its size, its place; the window became an icon, or the like.
constexpr std::uint32_t same_inner_size = 0x0800, same_inner_place = 0x1000, new_state = 0x8000;
constexpr std::uint32_t only_order = SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE;

std::uint32_t state_of(std::uint32_t style) { return style & (WS_MINIMIZE | WS_MAXIMIZE); }

surface_state surface_state_of(std::uint32_t style) {
    return style & WS_MINIMIZE   ? surface_state::iconic
           : style & WS_MAXIMIZE ? surface_state::maximised
                                 : surface_state::normal;
}

surface_kind kind_of(const facts& window) {
    const bool framed = !(display_frame_of(window).top == 0), tool = window.extended_style & WS_EX_TOOLWINDOW;
    if (!framed)
        return tool || window.extended_style & WS_EX_TOPMOST ? surface_kind::popup : surface_kind::bare;
    return tool ? surface_kind::tool : window.owner ? surface_kind::dialog : surface_kind::window;
}

draw::rectangle surface_place(const facts& window) { return display_frame_of(window).inside(window.outer); }

std::u16string text_of(HWND window) {
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* record = win::the_desk().find(window);
    return record ? record->text : std::u16string();
}

// Everything that the display must know of a window that is shown for the first time.
void open_surface(const facts& window, top_part& top) {
    screen* const shown_on = open_screen();
    if (!shown_on) return;
    surface_request request;
    request.window = window.window;
    request.kind = kind_of(window);
    request.owner = window.owner;
    request.place = surface_place(window);
    request.resizable = window.has(WS_THICKFRAME);
    request.minimise = window.has(WS_MINIMIZEBOX);
    request.maximise = window.has(WS_MAXIMIZEBOX);
    request.closable = window.has(WS_SYSMENU);
    top.shown = shown_on->open(request);
    if (!top.shown) return;
    top.shown->title(text_of(window.window));
    if (!top.icon.empty()) top.shown->icon(top.icon);
    if (top.modal) top.shown->modal(true);
    const part& its_part = *part_of(window.window);
    if (its_part.its_look.transparency) top.shown->opacity(1 - its_part.its_look.transparency / 100.0);
}

// The last of the siblings that stay above all others.
win::window* last_topmost(const win::window& record) {
    win::window* last = nullptr;
    for (win::window* each = record.parent->first_child; each; each = each->next)
        if (each != &record && each->extended_style & WS_EX_TOPMOST) last = each;
    return last;
}

// False when it stands there already.
bool reorder(HWND window, HWND behind) {
    win::desk& desk = win::the_desk();
    std::scoped_lock guard(desk.lock);
    win::window* record = desk.find(window);
    if (!record) return false;
    win::window* other = nullptr;
    if (behind == HWND_TOP || behind == HWND_TOPMOST || behind == HWND_NOTOPMOST) {
        if (behind == HWND_TOPMOST) record->extended_style |= WS_EX_TOPMOST;
        if (behind == HWND_NOTOPMOST) record->extended_style &= ~WS_EX_TOPMOST;
        if (!(record->style & WS_CHILD) && !(record->extended_style & WS_EX_TOPMOST))
            other = last_topmost(*record);
    } else {
        other = behind == HWND_BOTTOM ? record->parent->last_child : desk.find(behind);
        if (!other || other == record || other->parent != record->parent) return false;
    }
    if (record->previous == other) return false;
    win::desk::unlink(record);
    win::desk::link_behind(record, record->parent, other);
    return true;
}

// The windows that this one owns, lowest first.
std::vector<HWND> owned_by(HWND owner) {
    std::vector<HWND> found;
    std::scoped_lock guard(win::the_desk().lock);
    for (const win::window* each = win::the_desk().desktop.last_child; each; each = each->previous)
        if (each->owner == owner && each->part) found.push_back(each->handle);
    return found;
}

// Owned windows stand above their owner, so a family comes to the front together. `path` leads to the one
// that stands highest in the end.
void raise_family(HWND window, std::span<const HWND> path) {
    reorder(window, HWND_TOP);
    if (top_part* const top = top_part_of(window); top && top->shown && is_mine(window))
        top->shown->stack_above(nullptr);
    for (HWND owned : owned_by(window))
        if (path.empty() || owned != path.front()) raise_family(owned, {});
    if (!path.empty()) raise_family(path.front(), path.subspan(1));
}

void raise(HWND window) {
    std::vector<HWND> path{window};
    while (HWND owner = GetWindow(path.front(), GW_OWNER)) path.insert(path.begin(), owner);
    raise_family(path.front(), std::span(path).subspan(1));
}

bool change_order(const facts& window, HWND behind, std::uint32_t how) {
    if (!window.parent && behind == HWND_TOP && !(how & SWP_NOOWNERZORDER)) {
        const HWND before = GetWindow(window.window, GW_HWNDPREV);
        raise(window.window);
        return GetWindow(window.window, GW_HWNDPREV) != before;
    }
    if (!reorder(window.window, behind)) return false;
    if (top_part* const top = top_part_of(window.window); top && top->shown) {
        top->shown->topmost(facts_of(window.window).extended_style & WS_EX_TOPMOST);
        if (behind != HWND_BOTTOM)
            top->shown->stack_above(behind == HWND_TOPMOST || behind == HWND_NOTOPMOST
                                        ? nullptr
                                        : GetWindow(behind, GW_HWNDNEXT));
    }
    return true;
}

void write_place(HWND window, const draw::rectangle& outer) {
    std::scoped_lock guard(win::the_desk().lock);
    if (win::window* record = win::the_desk().find(window)) record->rect = as_rect(outer);
}

draw::rectangle inner_in_parent(const facts& window) { return window.inner.moved(window.outer.corner()); }

// Shows or hides what people see of a window that is no child.
void show_surface(const facts& window, bool show, bool activates) {
    top_part* const top = top_part_of(window.window);
    if (!top) return;
    if (show && !top->shown) open_surface(window, *top);
    if (!top->shown) return;
    top->shown->show(show ? surface_state_of(window.style) : surface_state::hidden, activates);
    if (show) invalidate_outer(window.window);
}

MINMAXINFO limits_of(const facts& window) {
    const edges frame = frame_of(window.style, window.extended_style);
    draw::rectangle most;
    if (window.parent) {
        const draw::rectangle room = facts_of(window.parent).inner;
        most = {-frame.left, -frame.top, room.width() + frame.right, room.height() + frame.bottom};
    } else {
        most = {0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
        if (screen* const shown_on = the_screen())
            for (const monitor& each : shown_on->monitors())
                if (each.primary || each.whole.contains(window.outer.corner())) most = each.work;
    }
    MINMAXINFO limits{{},
                      {most.width(), most.height()},
                      {most.left, most.top},
                      {frame.left + frame.right, frame.top + frame.bottom},
                      {32767, 32767}};
    SendMessageW(window.window, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&limits));
    return limits;
}

draw::rectangle icon_place(const facts& window) {
    const draw::rectangle room = facts_of(window.parent).inner;
    const int in_row = std::max(1, room.width() / icon_width);
    std::vector<draw::point> taken;
    {
        std::scoped_lock guard(win::the_desk().lock);
        if (const win::window* parent = win::the_desk().find(window.parent))
            for (const win::window* each = parent->first_child; each; each = each->next)
                if (each->handle != window.window && each->style & WS_MINIMIZE)
                    taken.push_back({each->rect.left, each->rect.top});
    }
    for (int place = 0;; ++place) {
        const draw::point corner{place % in_row * icon_width,
                                 room.height() - (place / in_row + 1) * icon_height};
        if (std::ranges::find(taken, corner) == taken.end())
            return draw::rectangle::at(corner, {icon_width, icon_height});
    }
}

bool show_here(HWND window, int how) {
    const facts found = facts_of(window);
    if (!found) return false;
    const bool was = found.has(WS_VISIBLE);
    if (how == SW_HIDE) {
        if (!was) return false;
        SendMessageW(window, WM_SHOWWINDOW, 0, 0);
        WINDOWPOS wish{window, nullptr, 0, 0, 0, 0, only_order | SWP_NOZORDER | SWP_HIDEWINDOW};
        place_window(wish);
        return true;
    }
    const bool quiet = how == SW_SHOWNOACTIVATE || how == SW_SHOWMINNOACTIVE || how == SW_SHOWNA;
    const bool keeps_state = how == SW_SHOW || how == SW_SHOWNA || how == SW_SHOWDEFAULT;
    const std::uint32_t state = how == SW_MAXIMIZE ? WS_MAXIMIZE
                                : how == SW_SHOWMINIMIZED || how == SW_MINIMIZE || how == SW_SHOWMINNOACTIVE
                                    ? WS_MINIMIZE
                                    : 0;
    if (!was) SendMessageW(window, WM_SHOWWINDOW, 1, 0);
    const bool large_again =
        how == SW_RESTORE && found.has(WS_MINIMIZE) && part_of(window) && part_of(window)->was_maximised;
    if (!keeps_state) restore_as(window, large_again ? WS_MAXIMIZE : state);
    if (was && keeps_state) return true;
    const std::uint32_t rest =
        quiet || state == WS_MINIMIZE || found.parent ? SWP_NOACTIVATE | SWP_NOZORDER : 0;
    WINDOWPOS wish{window, nullptr, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_SHOWWINDOW | rest};
    place_window(wish);
    if (state == WS_MINIMIZE && mine().active == window) leave_active(window);
    return was;
}

}  // namespace

void measure(HWND window) {
    const facts found = facts_of(window);
    if (!found) return;
    RECT area = as_rect(found.outer);
    SendMessageW(window, WM_NCCALCSIZE, 0, reinterpret_cast<LPARAM>(&area));
    std::scoped_lock guard(win::the_desk().lock);
    if (win::window* record = win::the_desk().find(window))
        static_cast<part&>(*record->part).inner =
            as_rectangle(area).moved(-found.outer.left, -found.outer.top);
}

void tell_size_and_place(HWND window) {
    const facts found = facts_of(window);
    const draw::rectangle inner = inner_in_parent(found);
    const WPARAM state = found.has(WS_MINIMIZE) ? 1 : found.has(WS_MAXIMIZE) ? 2 : 0;
    SendMessageW(window, WM_SIZE, state, pack(inner.width(), inner.height()));
    SendMessageW(window, WM_MOVE, 0, pack(inner.left, inner.top));
}

void tell_surface_place(HWND window) {
    top_part* const top = top_part_of(window);
    if (!top || !top->shown || top->painting) return;
    const draw::rectangle place = surface_place(facts_of(window));
    top->shown->place(place);
}

void answer_changed_place(HWND window, const WINDOWPOS& done) {
    const facts found = facts_of(window);
    const draw::rectangle inner = inner_in_parent(found);
    if (!(done.flags & same_inner_place)) SendMessageW(window, WM_MOVE, 0, pack(inner.left, inner.top));
    if (done.flags & same_inner_size && !(done.flags & new_state)) return;
    const WPARAM state = found.has(WS_MINIMIZE) ? 1 : found.has(WS_MAXIMIZE) ? 2 : 0;
    SendMessageW(window, WM_SIZE, state, state == 1 ? 0 : pack(inner.width(), inner.height()));
}

bool place_window(WINDOWPOS& wish) {
    const HWND window = wish.hwnd;
    facts old = facts_of(window);
    if (!old) return false;
    const auto keep = [&wish, &old] {
        if (wish.flags & SWP_NOMOVE) wish.x = old.outer.left, wish.y = old.outer.top;
        if (wish.flags & SWP_NOSIZE) wish.cx = old.outer.width(), wish.cy = old.outer.height();
        wish.cx = std::clamp(wish.cx, 0, 32767);
        wish.cy = std::clamp(wish.cy, 0, 32767);
    };
    keep();
    SendMessageW(window, WM_WINDOWPOSCHANGING, 0, reinterpret_cast<LPARAM>(&wish));
    old = facts_of(window);
    if (!old) return false;
    wish.hwnd = window;
    keep();

    const draw::rectangle outer = draw::rectangle::at({wish.x, wish.y}, {wish.cx, wish.cy});
    const bool visible = old.has(WS_VISIBLE);
    const bool shows = wish.flags & SWP_SHOWWINDOW && !visible,
               hides = wish.flags & SWP_HIDEWINDOW && visible;
    const bool moves = outer.corner() != old.outer.corner(), sizes = outer.area() != old.outer.area();
    const bool draws = !(wish.flags & SWP_NOREDRAW);
    if (draws && old.parent && (moves || sizes || hides)) invalidate_outer(window);
    if (moves || sizes) write_place(window, outer);
    if (sizes || wish.flags & SWP_FRAMECHANGED) measure(window);
    const bool reorders = !(wish.flags & SWP_NOZORDER) && change_order(old, wish.hwndInsertAfter, wish.flags);
    if (shows) change_style(window, WS_VISIBLE, 0);
    if (hides) change_style(window, 0, WS_VISIBLE);

    facts now = facts_of(window);
    if (!now) return false;
    const bool activates = !now.parent && !hides && !(wish.flags & SWP_NOACTIVATE) && (visible || shows);
    if (!now.parent) {
        if ((moves || sizes || wish.flags & SWP_FRAMECHANGED)) tell_surface_place(window);
        if (shows || hides || (wish.flags & new_state && visible)) show_surface(now, !hides, activates);
    }
    if (draws && (now.parent ? moves || sizes || shows || reorders || wish.flags & SWP_FRAMECHANGED : sizes))
        invalidate_outer(window);
    if (hides) leave_active(window);
    if (activates) activate(window, reason::call);
    part* its_part = part_of(window);
    if (!its_part) return false;
    const bool first = shows && !now.parent && !std::exchange(its_part->placed, true);
    if (first) paint_ground(window);

    if (!moves) wish.flags |= SWP_NOMOVE;
    if (!sizes) wish.flags |= SWP_NOSIZE;
    if (now.inner.area() == old.inner.area() || first) wish.flags |= same_inner_size;
    if (inner_in_parent(now).corner() == inner_in_parent(old).corner() || first)
        wish.flags |= same_inner_place;
    if (moves || sizes || shows || hides || reorders || wish.flags & (SWP_FRAMECHANGED | new_state))
        SendMessageW(window, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>(&wish));
    if (first) tell_size_and_place(window);
    return IsWindow(window);
}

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
        outer = icon_place(found);
    }
    change_style(window, state, WS_MINIMIZE | WS_MAXIMIZE);
    WINDOWPOS wish{window,
                   nullptr,
                   outer.left,
                   outer.top,
                   outer.width(),
                   outer.height(),
                   SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED | new_state};
    place_window(wish);
}

MINMAXINFO limits_of(HWND window) { return limits_of(facts_of(window)); }

}  // namespace gui

bool SetWindowPos(HWND window, HWND behind, int x, int y, int width, int height, std::uint32_t how) {
    WINDOWPOS wish{window, behind, x, y, width, height, how};
    return gui::on_thread_of(window, [&wish] { return gui::place_window(wish); });
}

bool MoveWindow(HWND window, int x, int y, int width, int height, bool repaint) {
    return SetWindowPos(window, nullptr, x, y, width, height,
                        SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0 : SWP_NOREDRAW));
}

bool BringWindowToTop(HWND window) {
    return SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
}

bool ShowWindow(HWND window, int how) {
    return gui::on_thread_of(window, [=] { return gui::show_here(window, how); });
}
