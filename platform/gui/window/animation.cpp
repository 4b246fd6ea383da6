#include "gui/animation.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>

#include "gui/window/parts.h"
#include "gui/window/unveiled.h"

namespace gui {

namespace {

constexpr int longest = 3000;

// Towards which side a window grows as it is shown: 1 forwards, -1 backwards, 0 not at all.
struct way {
    int across = 0, down = 0;
};

way way_of(animation steps) {
    switch (steps) {
        case animation::slide_down:
        case animation::roll_down: return {0, 1};
        case animation::slide_up:
        case animation::roll_up: return {0, -1};
        case animation::slide_right:
        case animation::roll_right: return {1, 0};
        case animation::slide_left:
        case animation::roll_left: return {-1, 0};
        default: return {};
    }
}

// A window that rolls shows more and more in its place; one that slides comes with the edge that grows.
unveiled part_seen(draw::size size, animation steps, double seen) {
    const auto of = [seen](int length) { return static_cast<int>(length * seen); };
    const draw::rectangle whole{0, 0, size.width, size.height};
    if (steps == animation::from_centre)
        return {whole.shrunk((size.width - of(size.width)) / 2, (size.height - of(size.height)) / 2), {}};
    const auto [across, down] = way_of(steps);
    draw::rectangle area = whole;
    if (across > 0) area.right = of(size.width);
    if (across < 0) area.left = size.width - of(size.width);
    if (down > 0) area.bottom = of(size.height);
    if (down < 0) area.top = size.height - of(size.height);
    const bool slides = steps <= animation::slide_left;  // the first four of the list
    const draw::point hidden{size.width - area.width(), size.height - area.height()};
    return {area, slides ? draw::point{-across * hidden.x, -down * hidden.y} : draw::point{}};
}

constexpr char16_t property[] = u"gui.unveiled";
std::atomic<ATOM> property_number{0};  // 0 until the first animation

// Changes nothing else, since scripts may change the rest of the look meanwhile.
void set_transparency(HWND window, int transparency) {
    look its = look_of(window);
    if (std::exchange(its.transparency, transparency) != transparency) set_look(window, its);
}

// Shows the window as far as `seen`, from 0 to 1. False when it has been destroyed.
bool show_step(HWND window, animation steps, double seen, int usual, unveiled& now) {
    if (!part_of(window)) return false;
    if (steps == animation::fade || top_part_of(window)) {
        set_transparency(window, 100 - static_cast<int>((100 - usual) * seen));
    } else {
        now = part_seen(facts_of(window).outer.area(), steps, seen);
        SetPropW(window, property, &now);
        invalidate_outer(window);
    }
    UpdateWindow(window);
    return IsWindow(window);
}

template <class Begin>
void run_steps(HWND window, animation steps, int milliseconds, bool comes, Begin begin) {
    using namespace std::chrono;
    const int usual = look_of(window).transparency;
    unveiled now;
    if (!property_number) property_number = win::add_atom(property);
    const double length = std::clamp(milliseconds, 1, longest);
    const auto started = steady_clock::now();
    if (!show_step(window, steps, comes ? 0 : 1, usual, now)) return;
    begin();
    for (double done = 0; done < 1 && IsWindow(window);) {
        done = std::min(1.0, duration<double, std::milli>(steady_clock::now() - started).count() / length);
        if (!show_step(window, steps, comes ? done : 1 - done, usual, now)) return;
        if (done < 1) std::this_thread::sleep_for(10ms);
    }
    if (!comes) ShowWindow(window, SW_HIDE);
    RemovePropW(window, property);
    set_transparency(window, usual);
}

}  // namespace

const unveiled* unveiled_part(const win::window& record) {
    const ATOM number = property_number;
    if (!number) return nullptr;
    const auto found = std::ranges::find(record.properties, number, &std::pair<ATOM, HANDLE>::first);
    return found == record.properties.end() ? nullptr : static_cast<const unveiled*>(found->second);
}

void show_in_steps(HWND window, int how, animation steps, int milliseconds) {
    if (is_mine(window)) run_steps(window, steps, milliseconds, true, [&] { ShowWindow(window, how); });
}

void hide_in_steps(HWND window, animation steps, int milliseconds) {
    if (is_mine(window) && IsWindowVisible(window)) run_steps(window, steps, milliseconds, false, [] {});
}

}  // namespace gui
