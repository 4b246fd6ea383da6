#include "ink/curve.h"

#include <cmath>

#include "ink/distance.h"

namespace ink {

namespace {

constexpr double step = 60;  // a little more than two pixels

struct way {
    double x = 0, y = 0;
};
way from_to(point a, point b) { return {double(b.x) - a.x, double(b.y) - a.y}; }
double length_of(way of) { return std::hypot(of.x, of.y); }

// Returns the direction of the curve at `at`, scaled to a piece of this length; none at a sharp turn.
way direction_at(point before, point at, point after, double length) {
    constexpr double sharp = 0.2;  // about 80 degrees
    const way in = from_to(before, at), out = from_to(at, after);
    const double both = length_of(in) * length_of(out);
    if (both == 0 || in.x * out.x + in.y * out.y < sharp * both) return {};
    const way through = from_to(before, after);
    const double factor = length / length_of(through);
    return {through.x * factor, through.y * factor};
}

// Returns the direction at an end of the stroke, so that the piece there bends equally at both of its ends.
way before_bend(point a, point b, way other) {
    const way straight = from_to(a, b);
    return {1.5 * straight.x - 0.5 * other.x, 1.5 * straight.y - 0.5 * other.y};
}

int mix(int a, int b, double part) { return static_cast<int>(std::lround(a + (double(b) - a) * part)); }

// Returns a point of the curve between a and b, which has these directions there (a cubic Hermite curve).
point on_curve(point a, point b, way leaves, way arrives, double part) {
    const double s = part, rest = 1 - part;
    const double of_a = (1 + 2 * s) * rest * rest, of_b = s * s * (3 - 2 * s);
    const double of_leaving = s * rest * rest, of_arriving = -s * s * rest;
    const auto place = [&](double from, double to, double out, double in) {
        return static_cast<int>(std::lround(of_a * from + of_b * to + of_leaving * out + of_arriving * in));
    };
    return {place(a.x, b.x, leaves.x, arrives.x), place(a.y, b.y, leaves.y, arrives.y),
            mix(a.pressure, b.pressure, part)};
}

}  // namespace

std::vector<point> curve_through(std::span<const point> points) {
    std::vector<point> all;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        const point a = points[i], b = points[i + 1];
        all.push_back(a);
        const double length = length_of(straight{a, b});
        const int pieces = static_cast<int>(length / step);
        if (pieces < 2) continue;
        const bool begins = i == 0, ends = i + 2 == points.size();
        way leaves = begins ? from_to(a, b) : direction_at(points[i - 1], a, b, length);
        way arrives = ends ? from_to(a, b) : direction_at(a, b, points[i + 2], length);
        if (begins && !ends) leaves = before_bend(a, b, arrives);
        if (ends && !begins) arrives = before_bend(a, b, leaves);
        for (int piece = 1; piece < pieces; ++piece)
            all.push_back(on_curve(a, b, leaves, arrives, double(piece) / pieces));
    }
    if (!points.empty()) all.push_back(points.back());
    return all;
}

}  // namespace ink
