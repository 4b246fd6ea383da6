// The caret: a line that blinks where text is typed. It is painted with its window, above its content.
#include "draw/painter.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

void invalidate_caret() {
    const thread_state& state = mine();
    const RECT area = as_rect(state.caret);
    InvalidateRect(state.caret_window, &area, false);
}

void blink(HWND, std::uint32_t, std::uintptr_t timer, std::uint32_t) {
    thread_state& state = mine();
    if (timer != state.caret_timer) return;
    state.caret_on = !state.caret_on;
    invalidate_caret();
}

void tell_screen(HWND window, std::optional<draw::rectangle> area) {
    const HWND top = top_of(window);
    const top_part* const its_top = top_part_of(top);
    if (!its_top || !its_top->shown) return;
    if (area) {
        const facts found = facts_of(top);
        const draw::point corner = display_frame_of(found).inside(outer_on_screen(top)).corner();
        area = area->moved(inner_on_screen(window).corner() - corner);
    }
    its_top->shown->text_place(area);
}

}  // namespace

void set_caret(HWND window, draw::rectangle area) {
    thread_state& state = mine();
    if (state.focus != window) return;
    if (state.caret_window) invalidate_caret();
    state.caret_window = window;
    state.caret = area;
    state.caret_on = true;
    const screen* const shown_on = the_screen();
    const std::uint32_t time = shown_on ? shown_on->caret_blink_time() : 0;
    // After each move the caret stays on for a while, since its timer begins anew.
    if (time) state.caret_timer = SetTimer(nullptr, state.caret_timer, time, blink);
    invalidate_caret();
    tell_screen(window, area);
}

void hide_caret(HWND window) {
    thread_state& state = mine();
    if (!window || state.caret_window != window) return;
    invalidate_caret();
    if (state.caret_timer) KillTimer(nullptr, std::exchange(state.caret_timer, 0));
    state.caret_window = nullptr;
    tell_screen(window, std::nullopt);
}

void paint_caret(draw::painter& on, HWND window) {
    const thread_state& state = mine();
    if (state.caret_window == window && state.caret_on && can_have_focus(window)) on.invert(state.caret);
}

}  // namespace gui
