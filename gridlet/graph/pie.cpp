// Paints pies and rings: a slice for each category, clockwise from the top, with its share where there is
// room. Categories with a negative sum have no slice.
#include "pie.h"

#include <algorithm>
#include <cmath>

namespace gridlet {

namespace {

constexpr double whole = 2 * 3.14159265358979323846;

struct circle {
    draw::fine_point middle;
    double radius;
    double hole;  // of a ring, as a fraction of the radius; 0 for a pie

    // `around` is a fraction of the whole circle, `out` of the radius.
    draw::fine_point at(double around, double out) const {
        return {middle.x + std::sin(around * whole) * radius * out,
                middle.y - std::cos(around * whole) * radius * out};
    }
};

std::vector<double> sums_of(const graph& shown) {
    std::vector<double> sums(shown.categories.size());
    for (const graph::series& each : shown.all)
        for (std::size_t i = 0; i < std::min(sums.size(), each.amounts.size()); ++i)
            // Halves, so that two huge amounts don't overflow. The sum of more is limited below.
            if (std::isfinite(each.amounts[i])) sums[i] += each.amounts[i] / 2;
    for (double& each : sums) each = std::clamp(each, 0.0, 1e300);
    return sums;
}

struct slice {
    double from, to;

    double share() const { return to - from; }
};

std::vector<draw::fine_point> outline(const circle& on, const slice& part) {
    const double step = 2 / (whole * std::max(on.radius, 2.0));  // two pixels long
    const int steps = std::max(1, static_cast<int>(std::ceil(part.share() / step)));
    std::vector<draw::fine_point> line;
    for (int i = 0; i <= steps; ++i) line.push_back(on.at(part.from + part.share() * i / steps, 1));
    if (on.hole > 0)
        for (int i = steps; i >= 0; --i) line.push_back(on.at(part.from + part.share() * i / steps, on.hole));
    else if (part.share() < 1)
        line.push_back(on.middle);
    return line;
}

void write_share(draw::painter& on, const circle& in, const slice& part, draw::colour ground,
                 const draw::font& font) {
    const double out = in.hole > 0 ? (1 + in.hole) / 2 : 0.68;
    const std::u16string text = share_text(part.share());
    const int width = font.width(text), height = font.height();
    const bool has_room = part.share() * whole * in.radius * out > std::max(width, height) + 6 &&
                          (in.hole > 0 ? in.radius * (1 - in.hole) : in.radius * 0.7) > width + 4;
    if (!has_room) return;
    const draw::fine_point middle = in.at((part.from + part.to) / 2, out);
    const draw::point corner{static_cast<int>(std::lround(middle.x)) - width / 2 - 1,
                             static_cast<int>(std::lround(middle.y)) - height / 2};
    constexpr int light = 165;
    on.write(draw::rectangle::at(corner, {width + 2, height}), text, font,
             ground.brightness() > light ? draw::black : draw::white, {.across = draw::align::centre});
}

}  // namespace

void paint_pie(draw::painter& on, const draw::rectangle& room, const graph& shown, const graph_style& style) {
    const int side = std::min(room.width(), room.height()) - 4;
    if (side < 4) return;
    const circle in{{(room.left + room.right) / 2.0, (room.top + room.bottom) / 2.0},
                    side / 2.0,
                    shown.kind == graph_kind::ring ? 0.58 : 0};
    const std::vector<double> sums = sums_of(shown);
    double total = 0;
    for (const double each : sums) total += each / 1e6;
    if (!(total > 0)) return on.path(outline(in, {0, 1}), {}, style.light_line());

    // Narrow gaps separate the slices, unless there is only one.
    const bool is_one = std::ranges::count_if(sums, [](double each) { return each > 0; }) == 1;
    const draw::pen gap = is_one ? draw::pen() : draw::pen(style.ground(), 1.5F);
    double from = 0;
    for (std::size_t i = 0; i < sums.size(); ++i) {
        const double to = from + sums[i] / 1e6 / total;
        if (sums[i] > 0) on.path(outline(in, {from, to}), gap, style.colour_of(i));
        from = to;
    }
    from = 0;
    const graph_style::look look = style.of(shown.text);
    for (std::size_t i = 0; i < sums.size(); ++i) {
        const double to = from + sums[i] / 1e6 / total;
        write_share(on, in, {from, to}, style.colour_of(i), *look.font);
        from = to;
    }
}

}  // namespace gridlet
