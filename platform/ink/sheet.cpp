/*
 * Keeps strokes in drawing order and the selection as ascending indexes into them. Erasing and
 * picking share one test: a stroke is near when its line comes within the given reach plus half
 * the pen's width, and boxes are compared first to spare the exact distance. Selecting with a loop
 * goes by the length inside it instead. Since the selection holds positions, whatever takes
 * strokes out or replaces them must mend or clear it.
 */
#include "ink/sheet.h"

#include <algorithm>
#include <optional>

#include "ink/distance.h"

namespace ink {

namespace {

double half_width(const pen& with) {
    return (with.tip == pen_tip::round ? with.width : std::max(with.width, with.height)) / 2.0;
}

draw::rectangle around(straight line, double reach) {
    // The extra unit makes up for the truncated reach and keeps the box of a single point from
    // being empty: a reach of 0 around (10, 10) gives 9 to 11 both ways.
    const int by = static_cast<int>(reach) + 1;
    const auto [left, right] = std::minmax(line.from.x, line.to.x);
    const auto [top, bottom] = std::minmax(line.from.y, line.to.y);
    return {left - by, top - by, right + by, bottom + by};
}

// Calls `take` with each line of a stroke and its part near `other`. A single point is a line without length.
template <typename Take>
void for_near_parts(std::span<const point> points, straight other, double reach, Take take) {
    const draw::rectangle area = around(other, reach);
    for (std::size_t i = 0; i + 1 < std::max<std::size_t>(points.size(), 2); ++i) {
        const straight line{points[i], points[std::min(i + 1, points.size() - 1)]};
        // Lines whose boxes don't meet are still handed on, without a share, since `cut` has to
        // keep them.
        const bool apart = (around(line, 0) & area).empty();
        if (!take(line, apart ? std::optional<share>() : near_part(line, other, reach))) return;
    }
}

bool is_near(const stroke& which, straight other, double reach) {
    reach += half_width(which.drawn_with());
    if ((which.bounds() & around(other, reach)).empty()) return false;
    bool found = false;
    for_near_parts(which.points(), other, reach, [&](straight, std::optional<share> near) {
        found = near.has_value();
        return !found;
    });
    return found;
}

point between(straight line, double part) {
    const auto mix = [part](int a, int b) {
        return static_cast<int>(a + part * (double(b) - a) + (b < a ? -0.5 : 0.5));
    };
    return {mix(line.from.x, line.to.x), mix(line.from.y, line.to.y),
            mix(line.from.pressure, line.to.pressure)};
}

// Returns the pieces of a stroke that the eraser leaves.
std::vector<stroke> cut(const stroke& which, straight way, double reach) {
    std::vector<stroke> rest;
    std::vector<point> piece;
    const auto end_piece = [&] {
        // A lone point is no remaining line, and would show up as a dot.
        if (piece.size() > 1)
            rest.emplace_back(std::move(piece), which.drawn_with(), which.time(), which.duration());
        piece.clear();
    };
    // `piece` holds the points since the last gap. A near line closes it at `begin` and opens the
    // next one at `end`: with a share of 0.25 to 0.5 on a line from x = 0 to 100, the ink ends at
    // 25 and goes on at 50.
    piece.push_back(which.points().front());
    const auto take = [&](straight line, std::optional<share> near) {
        if (!near) {
            piece.push_back(line.to);
            return true;
        }
        if (near->begin > 0) piece.push_back(between(line, near->begin));
        end_piece();
        if (near->end < 1) piece = {between(line, near->end), line.to};
        return true;
    };
    for_near_parts(which.points(), way, reach + half_width(which.drawn_with()), take);
    end_piece();
    return rest;
}

// Counts the turns of the loop around the point, so that loops that cross themselves have no holes.
bool is_inside(double x, double y, std::span<const point> loop) {
    int turns = 0;
    for (std::size_t i = 0; i < loop.size(); ++i) {
        const point a = loop[i], b = loop[(i + 1) % loop.size()];
        // Counts a corner passed at height y just once, and skips level edges, which would divide
        // by zero below.
        if ((a.y <= y) == (b.y <= y)) continue;
        const double cross = a.x + (y - a.y) / (double(b.y) - a.y) * (double(b.x) - a.x);
        if (cross > x) turns += a.y <= y ? 1 : -1;
    }
    return turns != 0;
}

// Judges each line by its midpoint and weighs it by length; exactly half is not enough. With one
// line of length 10 inside and one outside, 22 > 22 fails.
bool is_mostly_inside(std::span<const point> points, std::span<const point> loop) {
    if (points.size() == 1) return is_inside(points[0].x, points[0].y, loop);
    double inside = 0, all = 0;
    for (std::size_t i = 1; i < points.size(); ++i) {
        const point a = points[i - 1], b = points[i];
        const double length = length_of({a, b}) + 1;  // + 1, so that dots count, too
        all += length;
        if (is_inside((double(a.x) + b.x) / 2, (double(a.y) + b.y) / 2, loop)) inside += length;
    }
    return inside * 2 > all;
}

}  // namespace

draw::rectangle sheet::bounds() const {
    draw::rectangle all;
    for (const stroke& each : strokes_) all = all | each.bounds();
    return all;
}

draw::rectangle sheet::add(stroke next) {
    strokes_.push_back(std::move(next));
    return strokes_.back().bounds();
}

draw::rectangle sheet::replace(std::vector<stroke> by) {
    const draw::rectangle before = bounds();
    strokes_ = std::move(by);
    selected_.clear();
    return before | bounds();
}

draw::rectangle sheet::take_back(const stroke& last) {
    if (strokes_.empty() || strokes_.back() != last) return {};
    strokes_.pop_back();
    // After the pop, size() is the index that the removed stroke had.
    std::erase(selected_, strokes_.size());
    return last.bounds();
}

draw::rectangle sheet::erase(point from, point to, int width, eraser how) {
    const straight way{from, to};
    // Also tells whether a stroke was touched yet, which works because the bounds of a stroke are
    // never empty. Until then nothing is moved, so an eraser that misses leaves strokes and
    // selection alone.
    draw::rectangle changed;
    std::vector<stroke> left;
    for (std::size_t i = 0; i < strokes_.size(); ++i) {
        const bool touched = is_near(strokes_[i], way, width / 2.0);
        if (touched && changed.empty()) {  // the first touched stroke: all before it stay
            changed = selected_bounds();
            left.assign(std::make_move_iterator(strokes_.begin()),
                        std::make_move_iterator(strokes_.begin() + i));
        }
        if (touched) {
            changed = changed | strokes_[i].bounds();
            // The pieces take the stroke's place in the order, so they stay below the strokes
            // drawn after it.
            if (how == eraser::touched)
                for (stroke& piece : cut(strokes_[i], way, width / 2.0)) left.push_back(std::move(piece));
        } else if (!changed.empty()) {
            left.push_back(std::move(strokes_[i]));
        }
    }
    if (changed.empty()) return {};
    strokes_ = std::move(left);
    selected_.clear();
    return changed;
}

draw::rectangle sheet::selected_bounds() const {
    draw::rectangle all;
    for (const std::size_t i : selected_) all = all | strokes_[i].bounds();
    return all;
}

void sheet::select_inside(std::span<const point> loop) {
    selected_.clear();
    for (std::size_t i = 0; i < strokes_.size(); ++i)
        if (is_mostly_inside(strokes_[i].points(), loop)) selected_.push_back(i);
}

void sheet::select_at(point place, int reach) {
    selected_.clear();
    // Goes down from the last stroke, which lies on top, and stops at the first hit.
    for (std::size_t i = strokes_.size(); i-- > 0;)
        if (is_near(strokes_[i], {place, place}, reach)) return selected_.push_back(i);
}

draw::rectangle sheet::move_selected(int dx, int dy) {
    const draw::rectangle before = selected_bounds();
    for (const std::size_t i : selected_) strokes_[i].move(dx, dy);
    return before | selected_bounds();
}

draw::rectangle sheet::remove_selected() {
    const draw::rectangle before = selected_bounds();
    std::size_t place = 0, next = 0;
    // Walks strokes and selection side by side, which needs ascending indexes without duplicates.
    // With 1 and 3 selected, `next` advances at strokes 1 and 3, and then nothing more is
    // compared. The counters are captured by reference, so that copies of the predicate share
    // them.
    std::erase_if(strokes_, [&](const stroke&) {
        const bool gone = next < selected_.size() && selected_[next] == place++;
        next += gone;
        return gone;
    });
    selected_.clear();
    return before;
}

}  // namespace ink
