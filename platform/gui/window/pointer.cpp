// The pointer's shape, and what follows it.
#include "draw/painter.h"
#include "gui/pointers.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

int frame_pointer(int hit) {
    switch (hit - HTLEFT + 1) {  // the border's number, as in frame.cpp
        case 1:
        case 2: return IDC_SIZEWE;
        case 3:
        case 6: return IDC_SIZENS;
        case 4:
        case 8: return IDC_SIZENWSE;
        case 5:
        case 7: return IDC_SIZENESW;
        default: return IDC_ARROW;
    }
}

void set_shape(HWND window, pointer_shape shape) {
    part* const found = is_mine(window) ? part_of(window) : nullptr;
    if (!found) return;
    found->pointer = std::move(shape);
    const thread_state& state = mine();
    if (lies_in(window, state.under_pointer))
        show_pointer(state.under_pointer, state.inside ? HTCLIENT : HTNOWHERE);
}

void show_on(top_part& top, const pointer_shape& shape) {
    if (!top.shown || (top.pointer.stock == shape.stock && top.pointer.picture == shape.picture)) return;
    top.pointer = shape;
    if (shape.picture)
        top.shown->pointer(*shape.picture, shape.hot_spot);
    else
        top.shown->pointer(shape.stock);
}

void show_everywhere(const pointer_shape& shape) {
    for (const facts& each : own_top_windows())
        if (top_part* const top = top_part_of(each.window)) show_on(*top, shape);
}

}  // namespace

void show_pointer_now(int stock) { show_everywhere({stock, nullptr, {}}); }
void show_pointer_now(std::shared_ptr<const draw::picture> picture, draw::point hot_spot) {
    show_everywhere({0, std::move(picture), hot_spot});
}

opened_pointer::opened_pointer() {
    POINT now{};
    GetCursorPos(&now);
    place_ = {now.x, now.y};
}

// Small moves don't count at first, since a resting hand may tremble.
bool opened_pointer::moves_to(draw::point on_screen) {
    constexpr int least_way = 3;
    const draw::point way = on_screen - place_;
    if (!has_moved_ && std::abs(way.x) < least_way && std::abs(way.y) < least_way) return false;
    has_moved_ = true;
    return std::exchange(place_, on_screen) != on_screen;
}

void opened_pointer::press(draw::point on_screen) {
    place_ = on_screen;
    has_moved_ = true;
}

std::function<void()> keep_pointer(HWND window) {
    const part* const found = is_mine(window) ? part_of(window) : nullptr;
    if (!found) return [] {};
    return [window, shape = found->pointer] { set_shape(window, shape); };
}

void show_pointer(HWND window, int hit) {
    top_part* const top = top_part_of(top_of(window));
    if (!top || !top->shown) return;
    pointer_shape shape{hit == HTCLIENT ? IDC_ARROW : frame_pointer(hit), nullptr, {}};
    for (HWND step = window; step && hit == HTCLIENT; step = GetAncestor(step, GA_PARENT)) {
        const part* const its_part = part_of(step);
        if (!its_part || !its_part->pointer.given()) continue;
        shape = its_part->pointer;
        break;
    }
    show_on(*top, shape);
}

void set_pointer(HWND window, int stock) { set_shape(window, {stock, nullptr, {}}); }

void set_pointer(HWND window, std::shared_ptr<const draw::picture> picture, draw::point hot_spot) {
    set_shape(window, {0, std::move(picture), hot_spot});
}

void set_icon(HWND window, std::shared_ptr<const draw::picture> picture) {
    top_part* const top = is_mine(window) ? top_part_of(window) : nullptr;
    if (!top) return;
    top->icon = std::move(picture);
    if (top->shown) top->shown->icon(top->icon);
}

// One thing drawn above all windows of a surface, in screen coordinates.
struct overlay::state {
    HWND top;
    floating what;
};

overlay::overlay(HWND window) : state_(std::make_unique<state>()) {
    state_->top = top_of(window);
    if (top_part* const top = top_part_of(state_->top)) top->above.push_back(&state_->what);
}

overlay::~overlay() {
    hide();
    if (top_part* const top = top_part_of(state_->top)) std::erase(top->above, &state_->what);
}

void overlay::outline(draw::rectangle on_screen) {
    hide();
    state_->what = {on_screen, nullptr};
    invalidate_on_screen(state_->top, on_screen);
}

void overlay::show(std::shared_ptr<const draw::picture> picture, draw::point on_screen) {
    hide();
    const draw::size size = picture->area();
    state_->what = {draw::rectangle::at(on_screen, size), std::move(picture)};
    invalidate_on_screen(state_->top, state_->what.area);
}

void overlay::hide() { invalidate_on_screen(state_->top, std::exchange(state_->what, {}).area); }

void paint_floating(draw::painter& on, HWND top) {
    const top_part* const found = top_part_of(top);
    const draw::point corner = outer_on_screen(top).corner();
    for (const floating* each : found->above) {
        const draw::rectangle area = each->area.moved(-corner.x, -corner.y);
        if (area.empty()) continue;
        if (each->draws) {
            const auto on_screen = on.move_origin({-corner.x, -corner.y});
            each->draws(on);
        } else if (each->picture)
            on.put(area.corner(), *each->picture, {.transparency = 30});
        else
            theme::paint(on, theme::part::rubber_band, theme::state::normal, area);
    }
}

}  // namespace gui
