/*
 * Compares the shape and the timing of strokes with a few patterns. A stroke that isn't nearly
 * straight is cut at the point farthest from the line between its ends; both parts must then be
 * straight and run in a known pair of directions. Taps depend on what came before: `taps` keeps
 * the end and the place of the last one between calls, so strokes have to be passed in the order
 * in which they were drawn.
 */
#include "ink/gestures.h"

#include <cmath>

#include "ink/distance.h"

namespace ink {

namespace {

constexpr int shortest = 1500;  // 15 mm

enum class direction { none, left, right, up, down };

// y grows downwards. With x = 100, y = 40 still counts as right, since 40 <= 45, but y = 60 is too
// slanted for either axis.
direction direction_of(straight line) {
    constexpr double slant = 0.45;  // about 25 degrees
    const double x = double(line.to.x) - line.from.x, y = double(line.to.y) - line.from.y;
    if (std::abs(y) <= slant * std::abs(x)) return x < 0 ? direction::left : direction::right;
    if (std::abs(x) <= slant * std::abs(y)) return y < 0 ? direction::up : direction::down;
    return direction::none;
}

struct bend {
    std::size_t place = 0;
    double depth = 0;
};
bend farthest(std::span<const point> points) {
    bend most;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const double depth = distance(points[i].x, points[i].y, {points.front(), points.back()});
        if (depth > most.depth) most = {i, depth};
    }
    return most;
}

// Between ends 2000 apart, the stroke may stray by 300 and be 2500 long. The second limit rejects
// strokes that run back and forth along their line. Needs at least one point.
bool is_straight(std::span<const point> points) {
    const double length = length_of({points.front(), points.back()});
    return farthest(points).depth <= 0.15 * length && length_of(points) <= 1.25 * length;
}

}  // namespace

gesture gesture_of(const stroke& which) {
    const std::span<const point> points = which.points();
    if (is_straight(points)) {
        const straight line{points.front(), points.back()};
        if (length_of(line) < shortest) return gesture::none;
        const direction to = direction_of(line);
        return to == direction::left    ? gesture::left
               : to == direction::right ? gesture::right
                                        : gesture::none;
    }
    const std::size_t corner = farthest(points).place;
    // The corner belongs to both parts, so neither is ever empty.
    const auto before = points.first(corner + 1), after = points.subspan(corner);
    if (!is_straight(before) || !is_straight(after)) return gesture::none;
    const straight first{before.front(), before.back()}, second{after.front(), after.back()};
    if (std::max(length_of(first), length_of(second)) < shortest) return gesture::none;
    const bool far = length_of(second) > 2 * length_of(first);
    const direction from = direction_of(first), to = direction_of(second);
    if (from == direction::up && to == direction::right)
        return far ? gesture::up_far_right : gesture::up_right;
    if (from == direction::down && to == direction::left)
        return far ? gesture::down_far_left : gesture::down_left;
    return gesture::none;
}

tap taps::next(const stroke& which) {
    constexpr int size = 100, longest = 300, pause = 500;  // `size` in 0.01 mm, the others in milliseconds
    const point first = which.points().front();
    // Clearing the time at once means that a rejected stroke or a second tap leaves no first tap
    // behind: a third quick tap is `once` again.
    const std::int64_t before = std::exchange(last_, 0);
    if (which.duration() > longest) return tap::none;
    for (const point at : which.points())
        if (length_of({first, at}) > size) return tap::none;
    const point place = std::exchange(place_, first);
    // After a tap that ended at 1000, one that begins at 1500 and within 5 mm is the second.
    if (before && which.time() - before <= pause && length_of({place, first}) <= 5 * size) return tap::twice;
    last_ = which.time() + which.duration();
    return tap::once;
}

}  // namespace ink
