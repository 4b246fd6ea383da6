// Draws lines and shapes. Upright ones are made of bars of whole pixels; cairo draws the others.
#include <cmath>
#include <span>

#include "draw/painterstate.h"

namespace draw {

namespace {

// The lengths of dashes and gaps in turn, for a line that is 1 unit wide.
std::span<const double> dashes(line_style style) {
    // The returned spans point at these arrays, which must stay static to outlive the call. Dashes
    // stand at even indexes and gaps at odd ones; the longest list, with 6, just fits the array in
    // set_pen().
    static constexpr double dash[]{18, 6}, dot[]{3, 3}, dash_dot[]{9, 6, 3, 6},
        dash_dot_dot[]{9, 3, 3, 3, 3, 3};
    switch (style) {
        case line_style::dash: return dash;
        case line_style::dot: return dot;
        case line_style::dash_dot: return dash_dot;
        case line_style::dash_dot_dot: return dash_dot_dot;
        // An empty list means an unbroken line: draw_bar() fills the bar at once, and cairo turns
        // dashing off.
        default: return {};
    }
}

// Draws a horizontal or vertical line, with its dashes.
void draw_bar(painter::state& s, const rectangle& bar, bool across, const pen& with) {
    const std::span<const double> parts = dashes(with.style);
    if (parts.empty()) return s.fill_device(bar, with.ink);
    const int end = across ? bar.right : bar.bottom;
    int at = across ? bar.left : bar.top;
    const int unit = s.thickness(with.width);
    // Skips the dashes before the visible part, since a line may be long.
    int round = 0;
    for (const double part : parts) round += static_cast<int>(part) * unit;
    const int seen = across ? s.now().clip.left : s.now().clip.top;
    if (seen > at) at += (seen - at) / round * round;
    const int last = std::min(end, across ? s.now().clip.right : s.now().clip.bottom);
    for (std::size_t i = 0; at < last; i = (i + 1) % parts.size()) {
        const int next = std::min(end, at + static_cast<int>(parts[i]) * unit);
        if (i % 2 == 0)
            s.fill_device(
                across ? rectangle{at, bar.top, next, bar.bottom} : rectangle{bar.left, at, bar.right, next},
                with.ink);
        at = next;
    }
}

// Sets everything anew for one stroke, as the context keeps the settings of the last one. The
// dashes grow with `width`.
void set_pen(painter::state& s, cairo_t* c, const pen& with, double width) {
    s.set_source(c, with.ink);
    CAIRO(set_line_width)(c, width);
    CAIRO(set_line_cap)(c, with.round ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_BUTT);
    CAIRO(set_line_join)(c, with.round ? CAIRO_LINE_JOIN_ROUND : CAIRO_LINE_JOIN_MITER);
    double lengths[6];
    const std::span<const double> parts = dashes(with.style);
    for (std::size_t i = 0; i < parts.size(); ++i) lengths[i] = parts[i] * width;
    CAIRO(set_dash)(c, lengths, static_cast<int>(parts.size()), 0);
}

// Fills cairo's current path and draws its line.
void finish_path(painter::state& s, cairo_t* c, const pen& line, const brush& inside, double width) {
    // The inside comes first, so that the line covers its edge; fill_preserve keeps the path for
    // the stroke.
    if (inside.fills()) {
        s.set_source(c, inside);
        CAIRO(fill_preserve)(c);
    }
    if (line.draws()) {
        set_pen(s, c, line, width);
        CAIRO(stroke)(c);
    }
    // Without a line the path is still there after the fill and would join the next shape.
    CAIRO(new_path)(c);
}

struct box {
    double left, top, right, bottom;
};

// Makes a path with elliptical corners; an oval has nothing but corners.
void rounded_path(cairo_t* c, const box& area, double across, double down) {
    static constexpr double bend = 0.5522847498;  // makes a Bézier curve a quarter of a circle
    const auto& [left, top, right, bottom] = area;
    // Distances of the control points from the corner of the box: with a radius of 10, about 4.48,
    // which is 5.52 from the end of the arc.
    const double dx = across * (1 - bend), dy = down * (1 - bend);
    CAIRO(move_to)(c, left + across, top);
    CAIRO(line_to)(c, right - across, top);
    CAIRO(curve_to)(c, right - dx, top, right, top + dy, right, top + down);
    CAIRO(line_to)(c, right, bottom - down);
    CAIRO(curve_to)(c, right, bottom - dy, right - dx, bottom, right - across, bottom);
    CAIRO(line_to)(c, left + across, bottom);
    CAIRO(curve_to)(c, left + dx, bottom, left, bottom - dy, left, bottom - down);
    CAIRO(line_to)(c, left, top + down);
    CAIRO(curve_to)(c, left, top + dy, left + dx, top, left + across, top);
    CAIRO(close_path)(c);
}

// The line lies within the area, and only what it encloses is filled, so the gaps of a dashed line
// show what was there before.
void upright_rectangle(painter::state& s, const rectangle& area, const pen& line, const brush& inside) {
    const int thick = line.draws() ? s.thickness(line.width) : 0;
    const rectangle inner = area.shrunk(thick);
    if (thick && inner.empty()) return s.fill_device(area, line.ink);
    if (inside.fills()) s.fill_device(inner, s.source_of(inside));
    if (!thick) return;
    // The upper and lower bars take the corners and the others fit between them, so that
    // translucent ink does not fall on a pixel twice.
    draw_bar(s, {area.left, area.top, area.right, inner.top}, true, line);
    draw_bar(s, {area.left, inner.bottom, area.right, area.bottom}, true, line);
    draw_bar(s, {area.left, inner.top, inner.left, inner.bottom}, false, line);
    draw_bar(s, {inner.right, inner.top, area.right, inner.bottom}, false, line);
}

// Whether the shape has one colour, and its corners are parts of circles.
bool is_plain_box(const painter::state& s, shape_kind kind, const rectangle& place, const pen& line,
                  const brush& inside, size corner) {
    if (inside.tile || inside.lines != hatch::none || s.now().scale_x != s.now().scale_y) return false;
    if (line.draws() && !dashes(line.style).empty()) return false;
    // An oval must be a circle of even width: at 7 pixels, the radius of 3.5 would need corners 4
    // pixels wide, 8 in all.
    return kind == shape_kind::oval ? place.width() == place.height() && place.width() % 2 == 0
                                    : corner.width == corner.height;
}

}  // namespace

// Tries bars for a rectangle, then rounded_box() for small circles and corners, and last a cairo
// path, which also serves whenever by_cairo() holds.
void painter::shape(shape_kind kind, const rectangle& area, const pen& line, const brush& inside,
                    size corner) {
    if (area.empty() || (!line.draws() && !inside.fills())) return;
    state& s = *state_;
    if (kind == shape_kind::rounded && corner.empty()) kind = shape_kind::rectangle;
    if (kind == shape_kind::rectangle && !s.by_cairo())
        return upright_rectangle(s, s.device(area), line, inside);
    if (!s.by_cairo()) {
        const rectangle place = s.device(area);
        if ((place & s.now().clip).empty()) return;
        if (is_plain_box(s, kind, place, line, inside, corner)) {
            const double radius =
                kind == shape_kind::oval ? place.width() / 2.0 : corner.width * s.now().scale_x;
            // Returns false before it draws anything if the corners are too large or thinner than
            // the line; cairo then draws the shape. A circle 32 pixels wide is still drawn here,
            // one of 34 is not.
            if (s.rounded_box(place, radius, line.draws() ? s.thickness(line.width) : 0, line.ink,
                              inside.ink))
                return;
        }
    }

    const double width = line.draws() ? s.path_width(line.width) : 0;
    // Cairo puts half of a line on either side of its path, so the path moves in by half the
    // width: a line of 3 between 0 and 20 follows 1.5 and 18.5.
    const box path{s.place_x(area.left) + width / 2, s.place_y(area.top) + width / 2,
                   s.place_x(area.right) - width / 2, s.place_y(area.bottom) - width / 2};
    const double half_x = std::max(0.0, (path.right - path.left) / 2);
    const double half_y = std::max(0.0, (path.bottom - path.top) / 2);
    cairo_t* const c = s.context();
    if (kind == shape_kind::oval) {
        rounded_path(c, path, half_x, half_y);
    } else if (kind == shape_kind::rounded) {
        const double scale_x = s.by_cairo() ? 1 : s.now().scale_x,
                     scale_y = s.by_cairo() ? 1 : s.now().scale_y;
        // The corner is measured at the line's outer edge, so the path's is smaller by half the
        // width: 6 with a line of 2 gives 5. The upper limit keeps opposite corners from
        // overlapping.
        rounded_path(c, path, std::clamp(corner.width * scale_x - width / 2, 0.0, half_x),
                     std::clamp(corner.height * scale_y - width / 2, 0.0, half_y));
    } else {
        CAIRO(rectangle)(c, path.left, path.top, 2 * half_x, 2 * half_y);
    }
    finish_path(s, c, line, inside, width);
}

void painter::lines(std::span<const point> points, const pen& with) {
    if (points.size() < 2 || !with.draws()) return;
    state& s = *state_;
    // Bars overlap where segments meet, which would show with translucent ink; a single segment
    // has no such place.
    bool upright = !s.by_cairo() && (with.ink.opaque() || points.size() == 2) && !with.round;
    for (std::size_t i = 1; i < points.size(); ++i)
        upright = upright && (points[i].x == points[i - 1].x || points[i].y == points[i - 1].y);
    if (upright) {
        // Pixels before the point: 0 for a thickness of 1 or 2, 1 for 3 or 4. An even line has its
        // extra pixel to the right or below.
        const int thick = s.thickness(with.width), before = (thick - 1) / 2;
        for (std::size_t i = 1; i < points.size(); ++i) {
            // The braces select the std::minmax that returns values instead of references.
            const auto [left, right] = std::minmax({s.device_x(points[i - 1].x), s.device_x(points[i].x)});
            const auto [top, bottom] = std::minmax({s.device_y(points[i - 1].y), s.device_y(points[i].y)});
            // Includes the pixels of both end points: from 10 to 20 with a thickness of 3, the bar
            // spans 9 up to, but not including, 22.
            const rectangle bar{left - before, top - before, right - before + thick, bottom - before + thick};
            draw_bar(s, bar, points[i].y == points[i - 1].y, with);
        }
        return;
    }
    // Draws through the middle of the pixels at these points.
    const double width = s.by_cairo() ? with.width : std::max(1.0, with.width * s.now().scale_y),
                 middle = 0.5;
    cairo_t* const c = s.context();
    // The first line_to acts as a move_to, provided that the path is empty, as finish_path() and a
    // stroke leave it.
    for (const point& at : points) CAIRO(line_to)(c, s.place_x(at.x) + middle, s.place_y(at.y) + middle);
    set_pen(s, c, with, width);
    // Has to follow set_pen(), which sets flat ends. Square ones reach half the width past the end
    // points.
    if (!with.round) CAIRO(set_line_cap)(c, CAIRO_LINE_CAP_SQUARE);
    CAIRO(stroke)(c);
}

void painter::area(std::span<const point> points, const pen& line, const brush& inside) {
    if (points.size() < 2 || (!line.draws() && !inside.fills())) return;
    state& s = *state_;
    // With a line the points are the middles of pixels, as in lines(); without one no shift is
    // added.
    const double width = line.draws() ? s.path_width(line.width) : 0, middle = line.draws() ? 0.5 : 0;
    cairo_t* const c = s.context();
    for (const point& at : points) CAIRO(line_to)(c, s.place_x(at.x) + middle, s.place_y(at.y) + middle);
    CAIRO(close_path)(c);
    finish_path(s, c, line, inside, width);
}

void painter::path(std::span<const fine_point> points, const pen& line, const brush& inside) {
    if (points.size() < 2 || (!line.draws() && !inside.fills())) return;
    state& s = *state_;
    cairo_t* const c = s.context();
    const state::level units = s.by_cairo() ? state::level() : s.now();
    for (const fine_point& at : points)
        CAIRO(line_to)(c, at.x * units.scale_x + units.x, at.y * units.scale_y + units.y);
    // Only a filled shape is closed, and its line then includes the closing side.
    if (inside.fills()) CAIRO(close_path)(c);
    finish_path(s, c, line, inside, line.width * units.scale_y);
}

namespace {

// The colours of the upper and left side, and of the lower and right one.
struct ring {
    colour upper, lower;
};
struct two_rings {
    ring outer, inner;
    bool both = true;
};

two_rings rings_of(edge_kind kind, const edge_colours& colours) {
    const auto& [light, face, shadow, dark] = colours;
    switch (kind) {
        case edge_kind::raised: return {{face, dark}, {light, shadow}};
        case edge_kind::sunken: return {{shadow, light}, {dark, face}};
        case edge_kind::raised_thin: return {{light, shadow}, {}, false};
        case edge_kind::sunken_thin: return {{shadow, light}, {}, false};
        // Two rings with opposite colours look like a groove; the default swaps them into a ridge.
        case edge_kind::etched: return {{shadow, light}, {light, shadow}};
        default: return {{light, shadow}, {shadow, light}};
    }
}

}  // namespace

void painter::edge(const rectangle& area, edge_kind kind, sides which, const edge_colours& colours) {
    const two_rings rings = rings_of(kind, colours);
    if (area.empty()) return;
    state& s = *state_;
    // `thick` and `at` are in device pixels only when by_cairo() is false, and must suit the fill
    // that side() picks.
    const int thick = s.by_cairo() ? std::max(1, static_cast<int>(std::lround(s.now().dot))) : s.thickness(1);
    rectangle at = s.by_cairo() ? area : s.device(area);
    const auto side = [&](sides name, const rectangle& bar, const colour& ink) {
        if (!(which & name)) return;
        if (s.by_cairo())
            fill(bar, ink);
        else
            s.fill_device(bar, ink);
    };
    const auto draw = [&](const ring& with) {
        // The lower and right sides come last, so they colour the upper right and lower left
        // corners.
        side(sides::top, {at.left, at.top, at.right, at.top + thick}, with.upper);
        side(sides::left, {at.left, at.top, at.left + thick, at.bottom}, with.upper);
        side(sides::bottom, {at.left, at.bottom - thick, at.right, at.bottom}, with.lower);
        side(sides::right, {at.right - thick, at.top, at.right, at.bottom}, with.lower);
    };
    draw(rings.outer);
    const auto by = [&](sides name) { return which & name ? thick : 0; };
    // The inner ring moves in only at the sides that are drawn; elsewhere it reaches the edge of
    // the area.
    at = {at.left + by(sides::left), at.top + by(sides::top), at.right - by(sides::right),
          at.bottom - by(sides::bottom)};
    if (rings.both && !at.empty()) draw(rings.inner);
}

}  // namespace draw
