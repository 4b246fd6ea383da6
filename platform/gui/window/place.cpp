// Placing, ordering, showing and hiding. Everything goes through place_window, which sends the messages of
// one step and does the work between them.
#include <algorithm>

#include "gui/controls/dropped.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

// Flags like SWP_: the inner area keeps its size, or its place.
constexpr std::uint32_t same_inner_size = 0x0800, same_inner_place = 0x1000;

void write_place(HWND window, const draw::rectangle& outer) {
    std::scoped_lock guard(win::the_desk().lock);
    if (win::window* record = win::the_desk().find(window)) record->rect = as_rect(outer);
}

draw::rectangle inner_in_parent(const facts& window) { return window.inner.moved(window.outer.corner()); }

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

void answer_changed_place(HWND window, const WINDOWPOS& done) {
    const facts found = facts_of(window);
    const draw::rectangle inner = inner_in_parent(found);
    if (!(done.flags & same_inner_place)) SendMessageW(window, WM_MOVE, 0, pack(inner.left, inner.top));
    if (done.flags & same_inner_size && !(done.flags & new_state)) return;
    const WPARAM state = found.has(WS_MINIMIZE) ? 1 : found.has(WS_MAXIMIZE) ? 2 : 0;
    SendMessageW(window, WM_SIZE, state, state == 1 ? 0 : pack(inner.width(), inner.height()));
}

namespace {

// One call of SetWindowPos, in the order in which its messages are sent. Each step answers false when the
// window is gone.
class placing {
  public:
    explicit placing(WINDOWPOS& wish) : wish_(wish), window_(wish.hwnd) {}

    bool ask() {
        old_ = facts_of(window_);
        if (!old_) return false;
        complete();
        SendMessageW(window_, WM_WINDOWPOSCHANGING, 0, reinterpret_cast<LPARAM>(&wish_));
        old_ = facts_of(window_);
        if (!old_) return false;
        wish_.hwnd = window_;
        complete();
        return true;
    }

    bool change() {
        const draw::rectangle outer = draw::rectangle::at({wish_.x, wish_.y}, {wish_.cx, wish_.cy});
        moves_ = outer.corner() != old_.outer.corner();
        sizes_ = outer.area() != old_.outer.area();
        shows_ = has(SWP_SHOWWINDOW) && !old_.has(WS_VISIBLE);
        hides_ = has(SWP_HIDEWINDOW) && old_.has(WS_VISIBLE);
        if (old_.parent && (moves_ || sizes_ || hides_) && !has(SWP_NOREDRAW)) invalidate_outer(window_);
        if (moves_ || sizes_) write_place(window_, outer);
        if (sizes_ || has(SWP_FRAMECHANGED)) measure(window_);
        reorders_ = !has(SWP_NOZORDER) && change_order(old_, wish_.hwndInsertAfter, wish_.flags);
        if (shows_) change_style(window_, WS_VISIBLE, 0);
        if (hides_) change_style(window_, 0, WS_VISIBLE);
        now_ = facts_of(window_);
        return static_cast<bool>(now_);
    }

    bool show() {
        const bool stays_behind = !has(SWP_NOZORDER) && !is_front(wish_.hwndInsertAfter);
        const bool activates = !now_.parent && !has(SWP_NOACTIVATE) && !stays_behind &&
                               now_.has(WS_VISIBLE) && !is_popup(now_) && !leaves_keys(window_);
        const bool changes_frame = has(SWP_FRAMECHANGED);
        if (!now_.parent) {
            if (moves_ || sizes_ || changes_frame) tell_surface_place(window_);
            if (shows_ || hides_ || (has(new_state) && now_.has(WS_VISIBLE)))
                show_surface(window_, !hides_, activates);
        }
        const bool changed = sizes_ || changes_frame || (now_.parent && (moves_ || shows_ || reorders_));
        if (changed && !has(SWP_NOREDRAW)) invalidate_outer(window_);
        const bool is_part = now_.parent && !(now_.extended_style & WS_EX_MDICHILD);
        if (hides_) is_part ? let_go(window_) : leave_active(window_);
        if (activates) activate(window_, reason::call);
        part* const its_part = part_of(window_);
        first_ = its_part && shows_ && !now_.parent && !std::exchange(its_part->placed, true);
        if (first_) paint_ground(window_);
        return IsWindow(window_);
    }

    bool tell() {
        if (!moves_ && !sizes_ && !shows_ && !hides_ && !reorders_ && !has(SWP_FRAMECHANGED | new_state))
            return true;
        if (!moves_) wish_.flags |= SWP_NOMOVE;
        if (!sizes_) wish_.flags |= SWP_NOSIZE;
        const draw::rectangle before = inner_in_parent(old_), after = inner_in_parent(now_);
        if (before.area() == after.area() || first_) wish_.flags |= same_inner_size;
        if (before.corner() == after.corner() || first_) wish_.flags |= same_inner_place;
        SendMessageW(window_, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>(&wish_));
        if (first_) tell_size_and_place(window_);
        if (moves_ || sizes_) follow_moved_field(window_);
        look_under_pointer_again();
        return IsWindow(window_);
    }

  private:
    bool has(std::uint32_t any) const { return (wish_.flags & any) != 0; }

    // Fills in the place and the size that the call leaves as they are.
    void complete() {
        if (has(SWP_NOMOVE)) wish_.x = old_.outer.left, wish_.y = old_.outer.top;
        if (has(SWP_NOSIZE)) wish_.cx = old_.outer.width(), wish_.cy = old_.outer.height();
        wish_.cx = std::clamp(wish_.cx, 0, most_pixels);
        wish_.cy = std::clamp(wish_.cy, 0, most_pixels);
    }

    static constexpr int most_pixels = 32767;

    WINDOWPOS& wish_;
    HWND window_;
    facts old_, now_;
    bool moves_ = false, sizes_ = false, shows_ = false, hides_ = false, reorders_ = false, first_ = false;
};

}  // namespace

bool place_window(WINDOWPOS& wish) {
    placing step(wish);
    return step.ask() && step.change() && step.show() && step.tell();
}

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
