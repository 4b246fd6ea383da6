#include "gui/controls/ink/penhold.h"

#include <chrono>
#include <cmath>

#include "draw/contrast.h"
#include "gui/theme/themefile.h"
#include "ink/curve.h"
#include "ink/paint.h"
#include "win/sync.h"

namespace gui {

namespace {

std::int64_t milliseconds_since_1970() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

}  // namespace

std::vector<ink::point> latest_pen_points(HWND window, draw::point message, draw::point scrolled) {
    POINT corner{};
    ClientToScreen(window, &corner);
    const pen_moves& moves = latest_pen_moves();
    const auto on_sheet = [&](double x, double y, int pressure) {
        const auto place = [](double units) { return static_cast<int>(std::lround(units * ink::per_pixel)); };
        return ink::point{place(x + scrolled.x), place(y + scrolled.y), pressure};
    };
    constexpr double near_enough = 2;
    std::vector<ink::point> points;
    bool is_there = false;  // whether the last move ends at the place in the message
    for (const pen_point& each : moves.points) {
        const double x = each.x - corner.x, y = each.y - corner.y;
        is_there = std::abs(x - message.x) <= near_enough && std::abs(y - message.y) <= near_enough;
        points.push_back(
            on_sheet(x, y, moves.device == pointing::mouse ? ink::usual_pressure : each.pressure));
    }
    if (!is_there) return {on_sheet(message.x + 0.5, message.y + 0.5, ink::usual_pressure)};
    return points;
}

draw::rectangle on_window(const draw::rectangle& of_sheet, draw::point scrolled) {
    return ink::to_units(of_sheet).moved(-scrolled.x, -scrolled.y);
}

// The stroke begins with the last of the points: the others lead to the press.
draw::rectangle pen_hold::begin(const std::vector<ink::point>& points, const ink::pen& with) {
    began_ = GetTickCount();
    stroke_.emplace(std::vector{points.back()}, with, milliseconds_since_1970());
    return stroke_->bounds();
}

draw::rectangle pen_hold::go_on(const std::vector<ink::point>& points) {
    draw::rectangle changed;
    for (const ink::point& each : points) {
        const ink::point last = stroke_->points().back();
        if (last.x != each.x || last.y != each.y)
            changed = changed | stroke_->add(each, static_cast<int>(GetTickCount() - began_));
    }
    return changed;
}

ink::stroke pen_hold::end() {
    const ink::stroke drawn = *std::exchange(stroke_, {});
    return {ink::curve_through(drawn.points()), drawn.drawn_with(), drawn.time(),
            static_cast<int>(GetTickCount() - began_)};
}

void paint_ink(draw::painter& on, std::span<const ink::stroke> strokes, draw::colour ground, bool always) {
    const theme::palette& now = theme::colours();
    if (!always && now == theme::built_in_colours()) return ink::paint(on, strokes);
    const draw::rectangle seen = on.clipped();
    for (const ink::stroke& each : strokes) {
        if ((ink::to_units(each.bounds()) & seen).empty()) continue;
        ink::pen with = each.drawn_with();
        with.colour = draw::readable_ink(with.colour, ground, now.text);
        if (with == each.drawn_with())
            ink::paint(on, each);
        else
            ink::paint(on, ink::stroke({each.points().begin(), each.points().end()}, with));
    }
}

}  // namespace gui
