// Draws boxes with small round corners, and small circles, as controls have them. The straight parts are bars
// of whole pixels; a pixel in a corner is covered according to its distance from the arc's centre.
#include <cmath>

#include "draw/painterstate.h"
#include "draw/pixels.h"

namespace draw {

namespace {

constexpr int largest = 16;  // cairo draws larger corners

// Returns how much of 255 a pixel in a corner is covered, `distance` away from the centre of its arc.
int covered(double radius, double distance) {
    return static_cast<int>(std::lround(std::clamp(radius - distance + 0.5, 0.0, 1.0) * 255));
}

}  // namespace

bool painter::state::rounded_box(const rectangle& area, double radius, int thick, colour line,
                                 colour inside) {
    const int square = static_cast<int>(std::ceil(radius));
    if (square > largest || thick > square || 2 * square > std::min(area.width(), area.height()))
        return false;
    const auto& [left, top, right, bottom] = area;
    if (thick) {
        fill_device({left + square, top, right - square, top + thick}, line);
        fill_device({left + square, bottom - thick, right - square, bottom}, line);
        fill_device({left, top + square, left + thick, bottom - square}, line);
        fill_device({right - thick, top + square, right, bottom - square}, line);
    }
    if (!inside.clear()) {
        fill_device({left + thick, top + square, right - thick, bottom - square}, inside);
        fill_device({left + square, top + thick, right - square, top + square}, inside);
        fill_device({left + square, bottom - square, right - square, bottom - thick}, inside);
    }

    std::uint32_t corner[largest][largest];
    const std::uint32_t line_pixel = line.pixel(), inside_pixel = inside.pixel();
    for (int y = 0; y < square; ++y)
        for (int x = 0; x < square; ++x) {
            const double distance =
                std::hypot(std::max(0.0, radius - x - 0.5), std::max(0.0, radius - y - 0.5));
            const int outer = covered(radius, distance),
                      inner = thick ? std::min(outer, covered(radius - thick, distance)) : outer;
            corner[y][x] = part_of(line_pixel, static_cast<std::uint32_t>(outer - inner)) +
                           part_of(inside_pixel, static_cast<std::uint32_t>(inner));
        }
    const auto paint = [&](int from_x, int from_y, bool mirrored, bool upside_down) {
        visible({from_x, from_y, from_x + square, from_y + square}, [&](const rectangle& part) {
            for (int y = part.top; y < part.bottom; ++y) {
                std::uint32_t* const row = target().row(y);
                const auto& source = corner[upside_down ? square - 1 - (y - from_y) : y - from_y];
                for (int x = part.left; x < part.right; ++x)
                    row[x] = over(row[x], source[mirrored ? square - 1 - (x - from_x) : x - from_x]);
            }
        });
    };
    paint(left, top, false, false);
    paint(right - square, top, true, false);
    paint(left, bottom - square, false, true);
    paint(right - square, bottom - square, true, true);
    return true;
}

}  // namespace draw
