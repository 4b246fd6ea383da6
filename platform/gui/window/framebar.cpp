#include "gui/framebar.h"

#include "gui/window/parts.h"

namespace gui {

namespace {

draw::rectangle area_of(const facts& window, int height) {
    const edges frame = frame_of(window.style, window.extended_style);
    return {frame.left, frame.top, window.outer.width() - frame.right, frame.top + height};
}

}  // namespace

void set_frame_bar(HWND window, std::shared_ptr<frame_bar> bar) {
    part* const found = is_mine(window) ? part_of(window) : nullptr;
    if (!found) return;
    found->bar = std::move(bar);
    SetWindowPos(window, nullptr, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

int measure_frame_bar(const facts& window, int outer_width) {
    part* const found = part_of(window.window);
    const edges frame = frame_of(window.style, window.extended_style);
    found->bar_height = found->bar ? found->bar->height(outer_width - frame.left - frame.right) : 0;
    return found->bar_height;
}

draw::rectangle frame_bar_place(const facts& window) {
    const part* const found = part_of(window.window);
    return found && found->bar_height ? area_of(window, found->bar_height) : draw::rectangle{};
}

draw::rectangle frame_bar_area(HWND window) {
    return is_mine(window) ? frame_bar_place(facts_of(window)).moved(outer_on_screen(window).corner())
                           : draw::rectangle{};
}

void invalidate_frame_bar(HWND window) {
    if (is_mine(window)) invalidate_part(window, frame_bar_place(facts_of(window)));
}

std::shared_ptr<frame_bar> frame_bar_of(HWND window) {
    const part* const found = is_mine(window) ? part_of(window) : nullptr;
    return found ? found->bar : nullptr;
}

}  // namespace gui
