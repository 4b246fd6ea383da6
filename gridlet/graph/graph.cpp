// Paints the series of a graph into its plot.
#include "graph.h"

#include <cmath>
#include <numbers>

#include "pie.h"
#include "stretches.h"

namespace gridlet {

namespace {

using points = std::vector<draw::fine_point>;

class series_painter {
  public:
    series_painter(draw::painter& on, const plot& in, const graph& shown, const graph_style& style,
                   const stretches& covered)
        : on_(on), in_(in), shown_(shown), style_(style), covered_(covered) {}

    void paint() const {
        const std::size_t count = shown_.all.size();
        const bool has_line = shown_.kind == graph_kind::columns_with_line;
        if (shown_.kind <= graph_kind::bars_in_shares || has_line) {
            paint_columns(has_line && count > 1 ? count - 1 : count);
            if (has_line && count)
                paint_line(count - 1, style_.colour_of(std::max<std::size_t>(count - 1, 1)));
            return;
        }
        for (std::size_t i = 0; i < count; ++i) {
            if (shown_.kind == graph_kind::scatter)
                paint_points(i, style_.colour_of(i));
            else if (is_line(shown_.kind))
                paint_line(i, style_.colour_of(i));
            else
                paint_area(i);
        }
    }

  private:
    const stretch& of(std::size_t series, std::size_t category) const {
        return covered_.of(series, category);
    }
    bool is_there(std::size_t series, std::size_t category) const {
        return !std::isnan(of(series, category).to) &&
               (!in_.places || std::isfinite(shown_.places[category]));
    }
    double along(std::size_t category) const {
        return in_.places ? in_.places->share(shown_.places[category]) : in_.middle_of(category);
    }

    // Paints the columns of a category side by side, or stacked.
    void paint_columns(std::size_t count) const {
        const double slot = in_.length() / std::max(1.0, static_cast<double>(in_.categories));
        const bool is_stack = is_stacked(shown_.kind);
        const double beside = is_stack ? 1 : static_cast<double>(std::max<std::size_t>(count, 1));
        constexpr double filled = 0.72, widest = 72;
        const double width = std::min(slot * filled / beside, widest);
        for (std::size_t category = 0; category < in_.categories; ++category)
            for (std::size_t i = 0; i < count; ++i) {
                if (!is_there(i, category)) continue;
                const double first = (static_cast<double>(category) + 0.5) * slot +
                                     width * (is_stack ? -0.5 : static_cast<double>(i) - beside / 2);
                paint_column(first, first + width, of(i, category), style_.colour_of(i),
                             !is_stack && count > 1);
            }
    }

    void paint_column(double first, double last, const stretch& covers, draw::colour ink, bool apart) const {
        const draw::fine_point a = in_.at(first / in_.length(), covers.from),
                               b = in_.at(last / in_.length(), covers.to);
        const auto whole = [](double place) { return static_cast<int>(std::lround(place)); };
        draw::rectangle bar{whole(std::min(a.x, b.x)), whole(std::min(a.y, b.y)), whole(std::max(a.x, b.x)),
                            whole(std::max(a.y, b.y))};
        int &start = in_.lies ? bar.top : bar.left, &end = in_.lies ? bar.bottom : bar.right;
        constexpr int wide = 6;
        if (apart && end - start >= wide) --end;
        end = std::max(end, start + 1);
        on_.fill(bar, ink);
    }

    // Calls `use` for each part of a series without gaps, with its first category and its end.
    template <typename Use>
    void each_part(std::size_t series, const Use& use) const {
        for (std::size_t first = 0; first < in_.categories; ++first) {
            if (!is_there(series, first)) continue;
            std::size_t end = first;
            while (end < in_.categories && is_there(series, end)) ++end;
            use(first, end);
            first = end;
        }
    }

    void paint_line(std::size_t series, draw::colour ink) const {
        const bool in_steps = shown_.kind == graph_kind::lines_in_steps;
        const double half = in_steps ? 0.5 / static_cast<double>(in_.categories) : 0;
        each_part(series, [&](std::size_t first, std::size_t end) {
            points line;
            for (std::size_t i = first; i < end; ++i) {
                line.push_back(in_.at(along(i) - half, of(series, i).to));
                if (in_steps) line.push_back(in_.at(along(i) + half, of(series, i).to));
            }
            if (line.size() == 1) return paint_point(line[0], ink);
            on_.path(line, {ink, 2, draw::line_style::solid, true});
        });
        if (shown_.kind == graph_kind::lines_with_points) paint_points(series, ink);
    }

    void paint_points(std::size_t series, draw::colour ink) const {
        for (std::size_t i = 0; i < in_.categories; ++i)
            if (is_there(series, i)) paint_point(in_.at(along(i), of(series, i).to), ink);
    }

    void paint_point(const draw::fine_point& at, draw::colour ink) const {
        constexpr int corners = 16;
        constexpr double radius = 3.5;
        points round;
        for (int i = 0; i < corners; ++i) {
            const double angle = 2 * std::numbers::pi * i / corners;
            round.push_back({at.x + radius * std::cos(angle), at.y + radius * std::sin(angle)});
        }
        on_.path(round, {style_.ground(), 1}, ink);
    }

    // Areas are translucent, so that those behind show through, unless they are stacked.
    void paint_area(std::size_t series) const {
        const draw::colour ink = style_.colour_of(series);
        constexpr std::uint8_t half = 110;
        const draw::colour inside = is_stacked(shown_.kind) ? ink : ink.with_alpha(half);
        each_part(series, [&](std::size_t first, std::size_t end) {
            points line;
            for (std::size_t i = first; i < end; ++i) line.push_back(in_.at(along(i), of(series, i).to));
            const points edge = line;
            for (std::size_t i = end; i-- > first;) line.push_back(in_.at(along(i), of(series, i).from));
            if (edge.size() == 1) return paint_point(edge[0], ink);
            on_.path(line, {}, inside);
            on_.path(edge, {ink, 2, draw::line_style::solid, true});
        });
    }

    draw::painter& on_;
    const plot& in_;
    const graph& shown_;
    const graph_style& style_;
    const stretches& covered_;
};

// Columns and areas begin at 0. The axis of lines that lie far from 0 begins near them.
std::pair<double, double> limits_of(const graph& shown, const stretches& covered) {
    double lowest = covered.lowest(), highest = covered.highest();
    const bool from_near = is_line(shown.kind) || shown.kind == graph_kind::scatter;
    constexpr double near = 0.75;
    if (!from_near || lowest < highest * near) lowest = std::min(lowest, 0.0);
    if (!from_near || highest > lowest * near) highest = std::max(highest, 0.0);
    return {lowest, highest};
}

}  // namespace

void paint(draw::painter& on, const draw::rectangle& area, const graph& shown) {
    const auto inside = on.clip(area);
    if (!shown.ground.clear()) on.fill(area, shown.ground);
    const graph_style style(shown);
    constexpr int margin = 10;
    draw::rectangle room = area.shrunk(std::min(margin, std::min(area.width(), area.height()) / 20));
    paint_title(on, room, shown, style);
    paint_legend(on, room, shown, style);
    if (shown.kind == graph_kind::none || room.empty()) return;
    if (is_pie(shown.kind)) return paint_pie(on, room, shown, style);

    const stretches covered(shown);
    const auto [lowest, highest] = limits_of(shown, covered);
    const plot in = paint_axes(on, room, shown, style, lowest, highest);
    if (in.area.empty()) return;
    const auto clipped = on.clip(in.area.shrunk(-4));
    series_painter(on, in, shown, style, covered).paint();
}

}  // namespace gridlet
