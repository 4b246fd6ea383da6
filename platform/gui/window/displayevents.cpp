// Events of the display beside keys and pointer: the user or the window manager has activated, moved or
// closed a window, or the session ends. They are handled when their turn comes, as input is.
#include <algorithm>
#include <set>

#include "gui/keys.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

session_poll::~session_poll() { the_screen()->answer_session_end(agreed); }

namespace {

// Sends WM_EXITSIZEMOVE when the user lets go of the frame. The display doesn't tell that, so a timer looks.
void end_sizing(HWND, std::uint32_t, std::uintptr_t, std::uint32_t) {
    constexpr std::uint32_t next_look = 100;
    thread_state& state = mine();
    if (GetAsyncKeyState(VK_LBUTTON) < 0) {
        if (!state.sizing_timer) state.sizing_timer = SetTimer(nullptr, 0, next_look, end_sizing);
        return;
    }
    if (state.sizing_timer) KillTimer(nullptr, std::exchange(state.sizing_timer, 0));
    if (const HWND window = std::exchange(state.sized, nullptr)) SendMessageW(window, WM_EXITSIZEMOVE, 0, 0);
}

// Returns the outer area around the inner one that the display tells.
draw::rectangle with_frame(const draw::rectangle& inner, const facts& window) {
    const edges frame = display_frame_of(window);
    return {inner.left - frame.left, inner.top - frame.top, inner.right + frame.right,
            inner.bottom + frame.bottom};
}

// The outer area that a window agrees to in place of the one that the user drags it to.
draw::rectangle agreed_place(const facts& window, const draw::rectangle& wished) {
    const MINMAXINFO limits = limits_of(window.window);
    const auto limited = [](int length, int least, int most) {
        return std::clamp(length, least, std::max(least, most));
    };
    RECT area = as_rect(wished);
    area.right = area.left + limited(wished.width(), limits.ptMinTrackSize.x, limits.ptMaxTrackSize.x);
    area.bottom = area.top + limited(wished.height(), limits.ptMinTrackSize.y, limits.ptMaxTrackSize.y);
    SendMessageW(window.window, WM_SIZING, WMSZ_BOTTOMRIGHT, reinterpret_cast<LPARAM>(&area));
    return as_rectangle(area);
}

// Moves the place where a maximised window will be restored: the screen may have fewer logical pixels now.
void keep_normal_place_on_screen(const facts& window) {
    part* const its_part = part_of(window.window);
    if (!its_part || !window.has(WS_MAXIMIZE)) return;
    const draw::rectangle normal = its_part->normal, room = room_on_screen(normal.corner());
    draw::size area = normal.area();
    if (window.has(WS_THICKFRAME))
        area = {std::min(area.width, room.width()), std::min(area.height, room.height())};
    its_part->normal =
        draw::rectangle::at({std::max(room.left, std::min(normal.left, room.right - area.width)),
                             std::max(room.top, std::min(normal.top, room.bottom - area.height))},
                            area);
}

// Takes the place to which the user or the window manager has moved a window.
void take_place(const input& what) {
    const facts found = facts_of(what.window);
    const draw::rectangle wished = with_frame(what.place, found);
    if (!found) return;
    if (what.kind == input_kind::rescaled) {
        keep_normal_place_on_screen(found);
        invalidate_outer(what.window);
    }
    if (wished == found.outer) {
        if (what.kind == input_kind::rescaled) tell_surface_place(what.window);
        return;
    }
    draw::rectangle place = wished.area() == found.outer.area() ? wished : agreed_place(found, wished);
    top_part* const top = top_part_of(what.window);
    if (!top) return;
    // A window manager that insists gets its way, or the two would go on for ever.
    if (place != wished && std::exchange(top->refused, wished) == wished) place = wished;
    SetWindowPos(what.window, nullptr, place.left, place.top, place.width(), place.height(),
                 SWP_NOZORDER | SWP_NOACTIVATE);
    mine().sized = what.window;
    end_sizing(nullptr, 0, 0, 0);
}

void take_state(const input& what) {
    if (what.new_state == surface_state::hidden) return;
    const facts before = facts_of(what.window);
    restore_as(what.window, what.new_state == surface_state::iconic      ? WS_MINIMIZE
                            : what.new_state == surface_state::maximised ? WS_MAXIMIZE
                                                                         : 0);
    part* const its_part = part_of(what.window);
    if (its_part && !what.place.empty() && !(before.style & (WS_MINIMIZE | WS_MAXIMIZE)))
        its_part->normal = with_frame(what.place, before);
}

// Activates the window that the display has activated, unless the program has chosen another one since.
void go_to_window(const waiting_input& event) {
    const input& what = event.what;
    forget_keys();
    if (!what.is_chosen && event.number <= mine().asked_for_active) return;
    const std::uint32_t act = what.is_chosen ? win::count_act() : 0;
    const bool is_barred_now = facts_of(what.window).has(WS_DISABLED);
    const win::brought_about scope(is_barred_now ? 0 : act);  // the user has not chosen the modal window
    if (is_barred_now)
        raise_modal_over(what.window);
    else if (top_part_of(what.window))
        activate(what.window, reason::display);
}

void ask_for_end(session_poll& poll) {
    const win::brought_about by_user(win::count_act());
    for (const facts& each : own_top_windows())
        if (IsWindow(each.window) && !SendMessageW(each.window, WM_QUERYENDSESSION, 0, 0)) {
            poll.agreed = false;
            return;
        }
}

void tell_end(bool ends) {
    for (const facts& each : own_top_windows()) SendMessageW(each.window, WM_ENDSESSION, ends, 0);
    if (ends) PostQuitMessage(0);
}

}  // namespace

void take_event(const waiting_input& event) {
    const input& what = event.what;
    const win::brought_about by_user(what.kind == input_kind::dropped ? win::count_act() : 0);
    thread_state& state = mine();
    top_part* const top = top_part_of(what.window);
    switch (what.kind) {
        case input_kind::pointer_left: return leave_pointer();
        case input_kind::text:
            for (const char16_t unit : what.text)
                if (const HWND to = window_for_keys())
                    post_letter({to, WM_CHAR, unit, 1, GetTickCount(), {}});
            return;
        case input_kind::composing: return tell_control_composing(state.focus, what.text);
        case input_kind::activated: return go_to_window(event);
        case input_kind::deactivated:
            if (state.active == what.window) activate(nullptr, reason::display);
            return;
        case input_kind::placed:
        case input_kind::rescaled: return take_place(what);
        case input_kind::state: return take_state(what);
        case input_kind::close:
            win::count_act();
            if (facts_of(what.window).has(WS_DISABLED))
                raise_modal_over(what.window);
            else
                PostMessageW(what.window, WM_SYSCOMMAND, SC_CLOSE, 0);
            return;
        case input_kind::exposed:
            if (top && top->shown)
                top->shown->present(
                    draw::rectangle{0, 0, top->shown->area().width, top->shown->area().height});
            return;
        case input_kind::session_end: return ask_for_end(*event.poll);
        case input_kind::session_over:
        case input_kind::display_lost: return tell_end(true);
        case input_kind::session_goes_on: return tell_end(false);
        case input_kind::dragged_over:
        case input_kind::dragged_away:
        case input_kind::dropped:
        case input_kind::drag_answered:
        case input_kind::drag_ended: return take_drag(what);
        default: return;
    }
}

void add_input_for_all(input&& what) {
    const auto poll = what.kind == input_kind::session_end ? std::make_shared<session_poll>() : nullptr;
    std::set<std::uint32_t> told;
    for (const facts& each : top_windows()) {
        if (!told.insert(each.thread).second) continue;
        auto event = std::make_unique<waiting_input>(input(what));
        event->what.window = each.window;
        event->poll = poll;
        if (const auto owner = win::find_thread(each.thread)) owner->queue.add_input(std::move(event));
    }
}

}  // namespace gui
