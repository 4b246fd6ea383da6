// Which window is active, has the focus, the pointer's input, and which ones are disabled. Each thread has
// its own.
//
// A change holds at once; the messages about it follow, and any of them may make another change, which then
// holds. So after each message the next is sent only when it is still true.
#include <algorithm>
#include <atomic>
#include <utility>

#include "gui/control.h"
#include "gui/controls/dropped.h"
#include "gui/frames/sheetholder.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {

// A window can be active when only WS_VISIBLE of these is set.
constexpr std::uint32_t shown_states = WS_VISIBLE | WS_DISABLED | WS_MINIMIZE;

std::atomic<HWND> foreground{nullptr};
std::atomic<HWND> left{nullptr};  // the window that the user has left for another program

WPARAM as_first(HWND window) { return reinterpret_cast<WPARAM>(window); }
LPARAM as_second(HWND window) { return reinterpret_cast<LPARAM>(window); }

bool is_enabled(HWND window) { return window && !facts_of(window).has(WS_DISABLED); }

// Moves the focus, and tells only the window that loses it.
void pass_focus(HWND window) {
    thread_state& state = mine();
    const HWND old = std::exchange(state.focus, window);
    state.told_reader = false;
    end_left_search();
    hide_caret(old);
    close_dropped(old);
    if (old && state.focus != old) SendMessageW(old, WM_KILLFOCUS, as_first(window), 0);
    follow_left_texts();
}

void set_focus(HWND window) {
    thread_state& state = mine();
    const HWND old = state.focus;
    if (old == window) return;
    pass_focus(window);
    if (window && state.focus == window) SendMessageW(window, WM_SETFOCUS, as_first(old), 0);
}

// Activates the sheet around the focus. A sheet that is still being made is activated later.
void activate_sheet_around(HWND focus) {
    for (HWND each = focus; each; each = GetAncestor(each, GA_PARENT))
        if (sheet_holder* const area = holder_of(each); area && std::ranges::count(area->sheets(), each))
            return keep_control(area->window(), [&] { area->activate(each); });
}

// Returns the window that has the keys while this one is active. For a frame it may be the floating one of
// its active sheet, which isn't activated for that: a click into the frame may follow.
HWND window_with_keys(HWND active) {
    const top_part* const top = top_part_of(active);
    const auto* const area = top ? control_of<sheet_holder>(top->last_focus) : nullptr;
    return area && area->active() ? top_of(area->active()) : active;
}

void tell_inactive(HWND old, HWND next) {
    if (top_part* const top = top_part_of(old); top && IsChild(old, mine().focus))
        top->last_focus = mine().focus;
    SendMessageW(old, WM_NCACTIVATE, 0, 0);
    SendMessageW(old, WM_ACTIVATE, 0, as_second(next));
}

// Returns the window that becomes active when this one goes: its owner, else the topmost one of the thread.
// Callers try disabled windows last, which get the keys when they can be used again.
HWND next_active(HWND window, std::uint32_t states = shown_states) {
    const HWND owner = GetWindow(window, GW_OWNER);
    if (owner && is_mine(owner) && (facts_of(owner).style & states) == WS_VISIBLE) return owner;
    for (const facts& each : own_top_windows())
        if (each.window != window && each.owner != window && (each.style & states) == WS_VISIBLE &&
            !(each.extended_style & WS_EX_NOACTIVATE) && !is_ending(each.window))
            return each.window;
    return nullptr;
}

// An open list or menu must also know of a press outside of this program's windows, to close.
void grab_for_popup(HWND window, bool grab) {
    const HWND top = window ? top_of(window) : nullptr;
    if (!grab && mine().taker && mine().taker->holds_pointer(top)) return;
    const top_part* const its_top = top_part_of(top);
    if (its_top && its_top->shown && is_popup(facts_of(top))) its_top->shown->grab_pointer(grab);
}

}  // namespace

bool lies_in(HWND outer, HWND window) { return window && (window == outer || IsChild(outer, window)); }

bool leave_focus_for(HWND window) {
    pass_focus(window);
    if (mine().focus != window) return false;
    mine().focus = nullptr;
    return true;
}

bool activate(HWND window, reason why) {
    thread_state& state = mine();
    const HWND old = state.active;
    if (old == window) {
        if (window) foreground = window;
        return true;
    }
    if (why == reason::call && window && leaves_keys(window)) return false;
    leave_takers([](const input_taker&) { return true; });
    state.active = window;
    state.told_reader = false;
    if (window) foreground = window;
    if (!window && forget_foreground(old)) left = why == reason::display ? old : nullptr;
    if (old) tell_inactive(old, window);
    if (state.active != window) return state.active != nullptr;
    if (!window) {
        if (state.capture) SendMessageW(state.capture, WM_CANCELMODE, 0, 0);
        set_focus(nullptr);
        return true;
    }
    if (top_part* const top = top_part_of(window); why != reason::display && top && top->shown) {
        top->shown->activate();
        state.asked_for_active = waiting_input::latest_number();
    }
    SendMessageW(window, WM_NCACTIVATE, 1, as_second(old));
    if (state.active == window)
        SendMessageW(window, WM_ACTIVATE, why == reason::click ? 2 : 1, as_second(old));
    // The display may tell that a window is active before it tells that the window is no icon any more.
    const bool can_work = !(facts_of(window).style & (WS_DISABLED | WS_MINIMIZE));
    if (state.active == window && !lies_in(window_with_keys(window), state.focus))
        set_focus(can_work ? window : nullptr);
    return state.active == window;
}

void take_default_focus(HWND active) {
    const HWND window = window_with_keys(active);
    if (lies_in(window, mine().focus)) return;
    top_part* const top = top_part_of(window);
    const HWND last = top ? top->last_focus : nullptr, to = lies_in(window, last) ? last : window;
    set_focus(to);
    if (mine().focus == to) activate_sheet_around(to);
}

void let_go(HWND window) {
    if (lies_in(window, mine().focus)) leave_dropped(mine().focus);
    SendMessageW(window, WM_CANCELMODE, 0, 0);
}

bool is_barred(HWND top) {
    return facts_of(top).has(WS_DISABLED) || std::ranges::any_of(own_top_windows(), [top](const facts& each) {
               const top_part* const other = top_part_of(each.window);
               return other && other->modal && each.has(WS_VISIBLE) &&
                      std::ranges::count(other->disabled, top);
           });
}

bool can_have_focus(HWND window) {
    for (HWND around = window; around; around = GetAncestor(around, GA_PARENT))
        if ((facts_of(around).style & shown_states) != WS_VISIBLE) return false;
    return !is_barred(top_of(window));
}

bool forget_foreground(HWND window) { return foreground.compare_exchange_strong(window, nullptr); }
bool is_in_other_program() { return !foreground && IsWindow(left); }

void leave_active(HWND window) {
    const win::brought_about by_itself(0);  // the user has not chosen the next window
    thread_state& state = mine();
    if (lies_in(window, state.capture)) ReleaseCapture();
    if (state.active == window) {
        const HWND next = next_active(window);
        activate(next ? next : next_active(window, WS_VISIBLE | WS_MINIMIZE), reason::closing);
    } else if (lies_in(window, state.focus)) {
        set_focus(GetAncestor(window, GA_PARENT));
    }
}

void raise_modal_over(HWND disabled) {
    HWND best = nullptr;
    for (const facts& each : own_top_windows()) {
        if ((each.style & shown_states) != WS_VISIBLE) continue;
        const top_part* const top = top_part_of(each.window);
        const bool modal = top && top->modal;
        if (modal || (!best && each.owner == disabled)) best = each.window;
        if (modal) break;
    }
    if (!best) return;
    const top_part* const top = top_part_of(best);
    // For the display another window may be active.
    if (mine().active == best && top && top->shown) top->shown->activate();
    activate(best, reason::click);
    BringWindowToTop(best);
}

void set_modal(HWND window, bool modal) {
    top_part* const top = is_mine(window) ? top_part_of(window) : nullptr;
    if (!top || top->modal == modal) return;
    top->modal = modal;
    if (top->shown) top->shown->modal(modal);
    if (!modal) {
        for (HWND other : std::exchange(top->disabled, {})) EnableWindow(other, true);
        return;
    }
    std::vector<HWND> others;
    for (const facts& each : own_top_windows())
        if (each.window != window && each.owner != window && !each.has(WS_DISABLED))
            others.push_back(each.window);
    top->disabled = others;
    for (HWND other : others) EnableWindow(other, false);
}

}  // namespace gui

bool EnableWindow(HWND window, bool enable) {
    return gui::on_thread_of(window, [=] {
        const gui::facts found = gui::facts_of(window);
        const bool was_disabled = found.has(WS_DISABLED);
        const bool is_so_already = was_disabled == !enable;
        if (!found || is_so_already) return was_disabled;
        if (!enable) gui::let_go(window);
        gui::change_style(window, enable ? 0 : WS_DISABLED, enable ? WS_DISABLED : 0);
        SendMessageW(window, WM_ENABLE, enable, 0);
        gui::invalidate_outer(window);
        return was_disabled;
    });
}

bool IsWindowEnabled(HWND window) { return IsWindow(window) && gui::is_enabled(window); }

HWND SetFocus(HWND window) {
    gui::thread_state& state = gui::mine();
    const HWND old = state.focus;
    if (!window) {
        gui::set_focus(nullptr);
        return old;
    }
    if (!gui::is_mine(window) || !gui::part_of(window)) return nullptr;
    for (HWND around = window; around; around = GetAncestor(around, GA_PARENT))
        if (gui::facts_of(around).style & (WS_DISABLED | WS_MINIMIZE)) return nullptr;
    const HWND top = gui::top_of(window);
    if (top != state.active && !gui::is_popup(gui::facts_of(top))) {
        if (gui::top_part* const its_top = gui::top_part_of(top)) its_top->last_focus = window;
        gui::activate(top, gui::reason::call);
        if (state.active != top) return old;
    }
    gui::set_focus(window);
    if (state.focus == window) gui::activate_sheet_around(window);
    return old;
}

HWND GetFocus() { return gui::mine().focus; }
HWND GetActiveWindow() { return gui::mine().active; }
HWND GetForegroundWindow() { return gui::foreground; }

HWND SetActiveWindow(HWND window) {
    const HWND old = gui::mine().active;
    if (!window || !gui::is_mine(window) || gui::facts_of(window).style & (WS_CHILD | WS_DISABLED))
        return nullptr;
    gui::activate(window, gui::reason::call);
    return old;
}

bool SetForegroundWindow(HWND window) {
    const HWND top = gui::top_of(window);
    if (!top) return false;
    return gui::on_thread_of(top, [top] {
        if (gui::facts_of(top).has(WS_DISABLED)) return false;
        BringWindowToTop(top);
        return gui::mine().active == top;
    });
}

HWND SetCapture(HWND window) {
    gui::thread_state& state = gui::mine();
    if (window && !gui::is_mine(window)) return nullptr;
    const HWND old = std::exchange(state.capture, window);
    if (old != window) {
        gui::grab_for_popup(old, false);
        gui::grab_for_popup(window, true);
    }
    if (old && old != window) SendMessageW(old, WM_CAPTURECHANGED, 0, reinterpret_cast<LPARAM>(window));
    return old;
}

HWND GetCapture() { return gui::mine().capture; }

bool ReleaseCapture() {
    SetCapture(nullptr);
    return true;
}
