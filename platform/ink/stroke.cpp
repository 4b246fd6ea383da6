#include "ink/stroke.h"

#include <algorithm>
#include <cmath>

namespace ink {

stroke::stroke(std::vector<point> points, const pen& with, std::int64_t time, int duration)
    : points_(std::move(points)), pen_(with), time_(time), duration_(duration) {
    for (const point at : points_) bounds_ = bounds_ | around(at);
}

// Returns the area that is painted at a point: up to 1.5 times the pen's width, and at least a pixel.
draw::rectangle stroke::around(point at) const {
    const bool round = pen_.tip == pen_tip::round;
    const auto reach = [](int side) {
        return static_cast<int>(std::ceil(std::max(side * 0.75, per_pixel / 2)));
    };
    const int x = reach(pen_.width), y = reach(round ? pen_.width : pen_.height);
    return {at.x - x, at.y - y, at.x + x, at.y + y};
}

draw::rectangle stroke::add(point at, int duration) {
    const draw::rectangle changed = around(points_.back()) | around(at);
    points_.push_back(at);
    bounds_ = bounds_ | changed;
    duration_ = duration;
    return changed;
}

void stroke::move(int dx, int dy) {
    for (point& at : points_) {
        at.x += dx;
        at.y += dy;
    }
    bounds_ = bounds_.moved(dx, dy);
}

}  // namespace ink
