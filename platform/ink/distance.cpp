#include "ink/distance.h"

#include <algorithm>
#include <cmath>

namespace ink {

namespace {

constexpr int halvings = 32;

}  // namespace

double length_of(straight line) {
    return std::hypot(double(line.to.x) - line.from.x, double(line.to.y) - line.from.y);
}

double length_of(std::span<const point> points) {
    double all = 0;
    for (std::size_t i = 1; i < points.size(); ++i) all += length_of({points[i - 1], points[i]});
    return all;
}

double distance(double x, double y, straight line) {
    const double width = double(line.to.x) - line.from.x, height = double(line.to.y) - line.from.y;
    const double square = width * width + height * height;
    x -= line.from.x;
    y -= line.from.y;
    const double along = square > 0 ? std::clamp((x * width + y * height) / square, 0.0, 1.0) : 0;
    return std::hypot(x - along * width, y - along * height);
}

std::optional<share> near_part(straight line, straight other, double reach) {
    const auto far = [&](double part) {
        return distance(line.from.x + part * (double(line.to.x) - line.from.x),
                        line.from.y + part * (double(line.to.y) - line.from.y), other);
    };
    // Along a line the distance first falls and then rises, so the nearest point can be found by steps.
    double low = 0, high = 1;
    for (int i = 0; i < 2 * halvings && far(low) > reach && far(high) > reach; ++i) {
        const double left = low + (high - low) / 3, right = high - (high - low) / 3;
        if (far(left) < far(right))
            high = right;
        else
            low = left;
    }
    const double inside = far(low) <= reach ? low : high;
    if (far(inside) > reach) return {};
    const auto border = [&](double outside) {
        if (far(outside) <= reach) return outside;
        double within = inside;
        for (int i = 0; i < halvings; ++i) {
            const double middle = (within + outside) / 2;
            (far(middle) <= reach ? within : outside) = middle;
        }
        return outside;
    };
    return share{border(0), border(1)};
}

}  // namespace ink
