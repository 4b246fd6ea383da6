// Data that is dragged over windows, also from this program, goes to the innermost one that takes drops.
#include "gui/dragging.h"

#include "gui/clipboard/offeredkinds.h"
#include "gui/keys.h"
#include "gui/pointers.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

// Never destroyed: the screen's thread may ask while the process ends.
offered_kinds& dragged_from_here() {
    static offered_kinds& only = *new offered_kinds;
    return only;
}

std::shared_ptr<drop_target> target_of(HWND window) {
    const part* const found = window ? part_of(window) : nullptr;
    return found ? found->drops : nullptr;
}

HWND target_at(const input& what) {
    int hit = 0;
    HWND window = window_at(what.on_screen, what.window, hit);
    while (window && !target_of(window)) window = facts_of(window).parent;
    return window;
}

void leave_target(HWND window) {
    if (const auto left = target_of(window)) left->leave();
}

drop_effect ask_target(const input& what) {
    const HWND next = target_at(what), before = std::exchange(mine().dragged_over, next);
    if (before != next) leave_target(before);
    const auto target = target_of(next);
    if (!target) return drop_effect::none;
    return before == next ? target->within(what.effect) : target->enter(what.effect);
}

// Drops only what the target has agreed to take. The screen can't check that: when the window was busy, the
// target was asked only after the user had let go.
drop_effect drop_on_target(const input& what) {
    const HWND window = std::exchange(mine().dragged_over, nullptr);
    const bool is_wanted = std::exchange(mine().drop_answer, drop_effect::none) != drop_effect::none;
    const auto target = target_of(window);
    if (target && is_wanted) return target->drop(what.effect);
    leave_target(window);
    return drop_effect::none;
}

// No window gets keys or the pointer while something is dragged.
class drag_input final : public input_taker {
  public:
    explicit drag_input(HWND from) : from_(from), below_(mine().taker) {}
    HWND owner() const override { return from_; }
    HWND window() const override { return from_; }
    std::shared_ptr<input_taker> below() const override { return below_; }
    bool wants(const input&) const override { return true; }
    void take(const input& what) override {
        if (what.kind == input_kind::key_down && what.key == VK_ESCAPE) the_screen()->cancel_drag();
    }
    void close() override {
        if (mine().taker.get() == this) mine().taker = std::shared_ptr(below_);
    }

  private:
    const HWND from_;
    const std::shared_ptr<input_taker> below_;
};

}  // namespace

std::vector<std::byte> dragged_data(std::string_view kind) { return dragged_from_here().give(kind); }

void take_drag(const input& what) {
    switch (what.kind) {
        case input_kind::dragged_over:
            mine().drop_answer = ask_target(what);
            return the_screen()->answer_drag(what.window, mine().drop_answer, false);
        case input_kind::dragged_away: return leave_target(std::exchange(mine().dragged_over, nullptr));
        case input_kind::dropped: return the_screen()->answer_drag(what.window, drop_on_target(what), true);
        case input_kind::drag_answered:
            if (!mine().drags) return;
            if (what.effect != drop_effect::none && mine().show_taken_drag) return mine().show_taken_drag();
            return show_pointer_now(what.effect == drop_effect::none ? IDC_NO : IDC_ARROW);
        case input_kind::drag_ended: mine().drag_result = what.effect; return;
        default: return;
    }
}

void take_drops(HWND window, std::shared_ptr<drop_target> target) {
    if (part* const found = part_of(window)) found->drops = std::move(target);
}

std::vector<std::string> dragged_kinds() {
    screen* const shown_on = the_screen();
    return shown_on ? shown_on->dragged() : std::vector<std::string>{};
}

std::optional<std::vector<std::byte>> fetch_dragged(const std::string& media_type) {
    screen* const shown_on = the_screen();
    return shown_on ? shown_on->fetch_dragged(media_type) : std::nullopt;
}

std::optional<drop_effect> drag(HWND from, std::vector<clipboard_kind> kinds,
                                std::function<void()> show_taken) {
    thread_state& state = mine();
    if (!the_screen() || !IsWindow(from) || std::exchange(state.drags, true)) return std::nullopt;
    ReleaseCapture();
    const auto taker = std::make_shared<drag_input>(from);
    state.taker = taker;
    state.drag_result.reset();
    state.show_taken_drag = std::move(show_taken);
    the_screen()->drag(top_of(from), dragged_from_here().replace(std::move(kinds)));
    const auto has_ended = [](void* window) {
        return mine().drag_result || !IsWindow(static_cast<HWND>(window));
    };
    run_messages_until(has_ended, from);
    if (!state.drag_result) the_screen()->cancel_drag();
    taker->close();
    state.drags = false;
    state.show_taken_drag = {};
    if (top_part_of(state.pointer_top)) show_pointer(state.pointer_top, HTCLIENT);
    look_under_pointer_again();
    return state.drag_result.value_or(drop_effect::none);
}

}  // namespace gui
