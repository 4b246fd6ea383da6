/*
 * Paints strokes, stored in 0.01 mm, in units of 1/96 inch. A round tip becomes paths of constant
 * width, a rectangular one a filled hexagon for each step. Pens that aren't smooth are first drawn
 * into a picture of their own, whose pixels are then made full or empty. Transparency is applied
 * to the finished stroke in both cases, and not to its pieces.
 */
#include "ink/paint.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace ink {

namespace {

using draw::fine_point;

fine_point place_of(point at) { return {at.x / per_pixel, at.y / per_pixel}; }

// Returns half to one and a half of the pen's width, in steps too small to be seen.
double width_at(const pen& with, int pressure) {
    // No pressure gives half the width, `most_pressure` one and a half. Rounding to quarters, such
    // as 3.3 to 3.25, lets neighbouring steps share a width and so a path. Nothing gets thinner
    // than one unit.
    const double width = with.width / per_pixel;
    if (with.ignores_pressure) return std::max(width, 1.0);
    return std::max(std::round(width * (0.5 + double(pressure) / most_pressure) * 4) / 4, 1.0);
}

// Gathers points in `piece` as long as the width stays the same, and paints them when it changes.
// The width of a step comes from the mean pressure at its two ends.
void paint_round(draw::painter& on, const stroke& which) {
    const pen& with = which.drawn_with();
    const std::span<const point> points = which.points();
    std::vector<fine_point> piece{place_of(points.front())};
    double width = width_at(with, points.front().pressure);
    for (std::size_t i = 1; i < points.size(); ++i) {
        const double next = width_at(with, (points[i - 1].pressure + points[i].pressure) / 2);
        if (next != width && piece.size() > 1) {
            on.path(piece, {with.colour, static_cast<float>(width), draw::line_style::solid, true});
            // The last point stays as the start of the next piece, so that the stroke has no gap.
            piece.erase(piece.begin(), piece.end() - 1);
        }
        width = next;
        piece.push_back(place_of(points[i]));
    }
    if (piece.size() == 1) piece.push_back(piece.front());  // a dot
    on.path(piece, {with.colour, static_cast<float>(width), draw::line_style::solid, true});
}

// Fills the area that a rectangular tip covers on its way: a hexagon around both end positions.
void paint_way(draw::painter& on, fine_point from, fine_point to, double x, double y, draw::colour colour) {
    // From here on the way leads to the right, which leaves two cases, downwards and upwards.
    if (from.x > to.x) std::swap(from, to);
    const double above = from.y <= to.y ? -y : y;  // selects the corners of `from` that lie outside
    // From (0, 0) to (10, 10) with x = y = 1 the corners are (-1, -1), (1, -1), (11, 9), (11, 11),
    // (9, 11) and (-1, 1). The corners (1, 1) and (9, 9) are left out, as they lie inside.
    const std::array<fine_point, 6> corners{{{from.x - x, from.y + above},
                                             {from.x + x, from.y + above},
                                             {to.x + x, to.y + above},
                                             {to.x + x, to.y - above},
                                             {to.x - x, to.y - above},
                                             {from.x - x, from.y - above}}};
    on.path(corners, {}, colour);
}

void paint_rectangular(draw::painter& on, const stroke& which) {
    const pen& with = which.drawn_with();
    const std::span<const point> points = which.points();
    // The loop runs once even for a single point, which is then both ends and gives a plain
    // rectangle.
    for (std::size_t i = 0; i + 1 < std::max<std::size_t>(points.size(), 2); ++i) {
        const point from = points[i], to = points[std::min(i + 1, points.size() - 1)];
        const double force =
            with.ignores_pressure ? 1 : 0.5 + (double(from.pressure) + to.pressure) / 2 / most_pressure;
        const auto half = [force](int side) { return std::max(side * force / per_pixel, 1.0) / 2; };
        paint_way(on, place_of(from), place_of(to), half(with.width), half(with.height), with.colour);
    }
}

void paint_line(draw::painter& on, const stroke& which) {
    if (which.drawn_with().tip == pen_tip::round)
        paint_round(on, which);
    else
        paint_rectangular(on, which);
}

// Paints without antialiasing: a pixel has the full colour or none.
void paint_sharp(draw::painter& on, const stroke& which, int transparency) {
    // Limited to the clip, so that a long stroke on an enlarged sheet doesn't need a picture of
    // its full size.
    const draw::rectangle area = to_units(which.bounds()) & on.clipped();
    if (area.empty()) return;
    const double scale = on.pixels_per_unit();
    const auto pixels = [scale](int units) { return static_cast<int>(std::ceil(units * scale)); };
    // The picture has as many pixels as the painter uses for this area, so the hard edges are made
    // at the final scale.
    draw::picture line({pixels(area.width()), pixels(area.height())});
    const int width = line.area().width, height = line.area().height;
    {
        draw::painter inside(draw::canvas{line.pixels().data(), width, height, width, scale, area.corner()});
        paint_line(inside, which);
    }
    const std::uint32_t full = which.drawn_with().colour.pixel();
    // The top byte is the coverage: 128 and more becomes the pen's full colour, less becomes
    // transparent.
    for (std::uint32_t& pixel : line.pixels()) pixel = pixel >> 24 >= 128 ? full : 0;
    on.put(area.corner(), line, {.area = area.area(), .transparency = transparency});
}

}  // namespace

// Rounds outwards and adds one unit on each side. An empty area stays empty, or the margin would
// turn it into a visible one.
draw::rectangle to_units(const draw::rectangle& area) {
    if (area.empty()) return {};
    const auto low = [](int place) { return static_cast<int>(std::floor(place / per_pixel)) - 1; };
    const auto high = [](int place) { return static_cast<int>(std::ceil(place / per_pixel)) + 1; };
    return {low(area.left), low(area.top), high(area.right), high(area.bottom)};
}

void paint(draw::painter& on, const stroke& which) {
    // From 0 to 255 into percent, rounded: 128 gives 50 and 255 gives 100, while 1 gives 0 and is
    // painted as opaque.
    const int transparency = (which.drawn_with().transparency * 100 + 127) / 255;
    if (!which.drawn_with().smooth) return paint_sharp(on, which, transparency);
    if (transparency == 0) return paint_line(on, which);
    // The stroke fades as a whole, since its pieces would be darker where they meet.
    const auto inside = on.clip(to_units(which.bounds()));
    const auto faded = on.fade(transparency);
    paint_line(on, which);
}

void paint(draw::painter& on, std::span<const stroke> strokes) {
    const draw::rectangle seen = on.clipped();
    for (const stroke& each : strokes)
        if (!(to_units(each.bounds()) & seen).empty()) paint(on, each);
}

}  // namespace ink
