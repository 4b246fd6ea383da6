// Paints the axes. Labels of categories are written level, broken into lines, at an angle, or only every few
// categories, as the room allows.
#include <algorithm>
#include <cmath>
#include <limits>

#include "frame.h"
#include "stretches.h"

namespace gridlet {

namespace {

// Pixels between the plot and its labels, and the distance that neighbouring labels keep.
constexpr int gap = 6;

struct label {
    double along;  // position on the axis, from 0 to 1: to the right or upwards
    std::u16string text;
};

// An axis while it is laid out. `told` refers to the graph's own axis, so the graph must outlive
// this. The labels are either the names of categories or the marks of a scale, and `has_scale`
// tells which.
struct axis {
    const graph::axis& told;
    graph_style::look look, title;
    std::vector<label> labels = {};
    bool has_scale = false;  // numbers, not categories

    int widest() const {
        int width = 0;
        for (const label& each : labels) width = std::max(width, look.font->width(each.text));
        return width;
    }
    int title_height() const { return told.title.empty() ? 0 : title.font->height() + gap; }
    // Replaces the labels with one for each mark of the scale. Setting `has_scale` also turns on
    // the grid lines and turns off the thinning of labels. It may be called repeatedly, as
    // `scale_across` does, because the old labels are cleared first.
    void show(const scale& of) {
        has_scale = true;
        labels.clear();
        for (const double mark : of.marks()) labels.push_back({of.share(mark), of.label(mark)});
    }
};

// How the labels below the plot are written.
struct arrangement {
    enum { level, broken, askew } how = level;
    // The step from one written label to the next. It must be at least 1, or the loop in
    // `write_below` would not end.
    std::size_t every = 1;
    int width = 0, height = 0;  // the room of the largest label; `width` is along the text
};

constexpr double half_right = 0.7071;  // the part of an askew text's length that it takes to the right

// Tells whether each label can be broken into at most three lines that fit the width without
// splitting a word. The space at a break may be the last character of the line or the one after
// it, so both are looked at. The test of `end` comes first, which keeps the index inside the text.
bool has_room_for_words(const axis& of, int width) {
    const draw::text_options how{.wrap = true};
    constexpr std::size_t most_lines = 3;
    return std::ranges::all_of(of.labels, [&](const label& each) {
        const auto lines = draw::break_lines(*of.look.font, each.text, how, width);
        return lines.size() <= most_lines && std::ranges::all_of(lines, [&](const draw::text_line& one) {
                   const std::size_t end = one.begin + one.length;
                   // The line ends between words.
                   return one.width <= width && (end >= each.text.size() || !one.length ||
                                                 each.text[end - 1] == u' ' || each.text[end] == u' ');
               });
    });
}

// Tries the arrangements from the most to the least readable: level, broken, askew, and at last
// level with labels left out. For example, ten labels in 600 pixels have slots of 60, so a widest
// label of 50 stays level (50 + 6 <= 60), while one of 90 must be broken into a width of 54 or go
// on to the next steps. A scale is always level, since its marks were already chosen to suit the
// width.
arrangement arrange(const axis& of, const draw::rectangle& room, bool runs_on) {
    const int line = of.look.font->height(), widest = of.widest();
    const double slot = room.width() / std::max(1.0, static_cast<double>(of.labels.size()));
    if (of.has_scale || widest + gap <= slot) return {arrangement::level, 1, widest, line};
    constexpr std::size_t few = 12;
    if (of.labels.size() <= few && has_room_for_words(of, static_cast<int>(slot) - gap)) {
        int height = line;
        for (const label& each : of.labels)
            height = std::max(
                height,
                draw::measure(*of.look.font, each.text, {.wrap = true}, static_cast<int>(slot) - gap).height);
        return {arrangement::broken, 1, static_cast<int>(slot) - gap, height};
    }
    // Neighbouring askew labels need a slot somewhat wider than a line is high. With `runs_on` and
    // more than 12 categories, leaving labels out is preferred.
    if (slot >= line * 1.2 && !(runs_on && of.labels.size() > few)) {
        // Askew labels may take half of the height; if they are longer, they are shortened to less.
        const bool are_whole = widest * half_right <= room.height() * 0.5;
        // With a room 300 high, a label of 250 would take 176 of the height, more than half, so
        // the length is cut to 300 * 0.35 / 0.7071 = 148.
        const int longest =
            are_whole ? widest : std::min(widest, static_cast<int>(room.height() * 0.35 / half_right));
        return {arrangement::askew, 1, longest, static_cast<int>((longest + line) * half_right)};
    }
    // Rounds up so that the widest label fits in the slots it spans: a width of 80 in slots of 10
    // gives 92 / 10, so every tenth label is written. The lower limit for the slot keeps the
    // divisor from being 0.
    const double needed = std::ceil((widest + 2 * gap) / std::max(slot, 1.0));
    return {arrangement::level, static_cast<std::size_t>(needed), widest, line};
}

// Returns how much further to the right the plot must begin so that the first askew labels are whole.
int missing_beside(const axis& of, const arrangement& how, const draw::rectangle& area, int room) {
    if (how.how != arrangement::askew) return 0;
    double missing = 0;
    for (const label& each : of.labels) {
        const double needed = std::min(of.look.font->width(each.text), how.width) * half_right + 1,
                     there = area.left + each.along * area.width() - room;
        // The right edge stays where it is, so moving the left edge by d moves a label by only d *
        // (1 - along). If 30 pixels are missing at 0.25, the edge must move by 30 / 0.75 = 40.
        // Labels near the right end are skipped, because there the divisor nears 0.
        if (each.along < 0.9) missing = std::max(missing, (needed - there) / (1 - each.along));
    }
    // The plot gives up at most a quarter of its width; `write_below` shortens the labels that
    // still lack room.
    return static_cast<int>(std::ceil(std::min(missing, area.width() * 0.25)));
}

// Writes a text that rises to the right and finishes at `end`. The origin is moved there before
// turning, so the turn is about that point, and the text is aligned to the right against x = 0.
void write_askew(draw::painter& on, draw::point end, int width, const axis& of, const std::u16string& text) {
    const auto moved = on.move_origin(end);
    const auto turned = on.turn(-45);
    on.write({-width, 0, 0, of.look.font->height()}, text, *of.look.font, of.look.ink,
             {.across = draw::align::right, .single = true, .too_long = draw::shorten::end});
}

void write_below(draw::painter& on, const draw::rectangle& area, const draw::rectangle& room, const axis& of,
                 const arrangement& how) {
    const int top = area.bottom + gap, line = of.look.font->height();
    // The position up to which the line is occupied; a label that would begin before it is left
    // out.
    int taken = room.left;
    for (std::size_t i = 0; i < of.labels.size(); i += how.every) {
        const label& each = of.labels[i];
        const int x = area.left + static_cast<int>(std::lround(each.along * area.width()));
        if (how.how == arrangement::askew) {
            // The distance to the left edge of the room, measured along the slanted text: 50
            // pixels across allow a length of 70.
            const int longest = std::min(how.width, static_cast<int>((x - room.left) / half_right));
            write_askew(on, {x - line / 3, top - line / 4}, longest, of, each.text);
            continue;
        }
        // The first and last label are moved inwards to fit, and left out if they would meet their neighbour.
        const int width = how.how == arrangement::level ? of.look.font->width(each.text) + 2 : how.width;
        // The right edge is applied last. A label wider than the whole room therefore begins
        // before `room.left`, and the next test leaves it out.
        const int left = std::min(std::max(x - width / 2, room.left), room.right - width);
        if (left < taken) continue;
        // Broken labels were made narrower than their slot by `gap`, so only level ones need it
        // added.
        taken = left + width + (how.how == arrangement::level ? gap : 0);
        on.write({left, top, left + width, top + how.height}, each.text, *of.look.font, of.look.ink,
                 {.across = draw::align::centre, .wrap = how.how == arrangement::broken, .beyond = true});
    }
}

void write_beside(draw::painter& on, const draw::rectangle& area, int width, const axis& of) {
    const int line = of.look.font->height();
    const double slot = area.height() / std::max(1.0, static_cast<double>(of.labels.size()));
    // Steps over as many labels as one line of text covers: 50 labels in a height of 200 have
    // slots of 4, so a font 16 high gives every fourth. `paint_axes` returns early for an empty
    // area, which keeps the slot above 0.
    const auto every = of.has_scale ? 1 : static_cast<std::size_t>(std::ceil(line / slot));
    for (std::size_t i = 0; i < of.labels.size(); i += every) {
        const int y = area.bottom - static_cast<int>(std::lround(of.labels[i].along * area.height()));
        on.write({area.left - gap - width, y - line / 2, area.left - gap, y - line / 2 + line},
                 of.labels[i].text, *of.look.font, of.look.ink,
                 {.across = draw::align::right, .single = true, .too_long = draw::shorten::end});
    }
}

void write_titles(draw::painter& on, const draw::rectangle& area, const draw::rectangle& room,
                  const axis& beside, const axis& below) {
    const draw::text_options how{
        .across = draw::align::centre, .single = true, .too_long = draw::shorten::end};
    if (const int height = below.title_height())
        on.write({area.left, room.bottom - height + gap, area.right, room.bottom}, below.told.title,
                 *below.title.font, below.title.ink, how);
    if (const int height = beside.title_height()) {
        // Puts the origin at the lower left corner and turns, so the title reads upwards. The
        // rectangle's width then runs along the plot's height.
        const auto moved = on.move_origin({room.left, area.bottom});
        const auto turned = on.turn(-90);
        on.write({0, 0, area.height(), height}, beside.told.title, *beside.title.font, beside.title.ink, how);
    }
}

// Paints the grid lines of scales, and a clearer line where the amount is 0, or nearest to it.
void paint_lines(draw::painter& on, const plot& made, const axis& beside, const axis& below,
                 const graph_style& style) {
    const draw::rectangle& area = made.area;
    const auto across = [&](int y, draw::colour ink) { on.line({area.left, y}, {area.right - 1, y}, ink); };
    const auto down = [&](int x, draw::colour ink) { on.line({x, area.top}, {x, area.bottom - 1}, ink); };
    if (beside.has_scale)
        for (const label& each : beside.labels)
            across(area.bottom - static_cast<int>(std::lround(each.along * area.height())),
                   style.light_line());
    if (below.has_scale)
        for (const label& each : below.labels)
            down(area.left + static_cast<int>(std::lround(each.along * area.width())), style.light_line());
    // Amounts from 20 to 80 get the clear line at 20, and those from -50 to -10 at -10. It is
    // painted after the grid lines so that it covers a light one at the same place.
    const draw::fine_point zero = made.at(0, std::clamp(0.0, made.amounts.lowest, made.amounts.highest));
    if (made.lies)
        down(static_cast<int>(std::lround(zero.x)), style.line());
    else
        across(static_cast<int>(std::lround(zero.y)), style.line());
}

std::vector<label> labels_of(const graph& shown, const plot& made) {
    std::vector<label> labels;
    // `along` grows upwards for labels at the side, but the first category of horizontal bars is
    // at the top, hence the reversal: the first of four is at 1 - 0.125 = 0.875. `lies`, `fills`
    // and `categories` of the plot must be set before.
    for (std::size_t i = 0; i < shown.categories.size(); ++i)
        labels.push_back({made.lies ? 1 - made.middle_of(i) : made.middle_of(i), shown.categories[i]});
    return labels;
}

// Makes the scale with as many labels as fit side by side.
scale scale_across(double lowest, double highest, axis& of, int width) {
    scale made;
    // Starts with a mark for each 50 pixels and asks for fewer until the labels fit. The scale for
    // two is kept even if they don't. Each try also fills the axis, so its labels belong to the
    // scale that is returned.
    for (int most = std::max(2, width / 50); most >= 2; --most) {
        made = scale_of(lowest, highest, of.told, most);
        of.show(made);
        if ((of.widest() + 2 * gap) * static_cast<int>(of.labels.size()) <= width) break;
    }
    return made;
}

scale scale_of_amounts(const graph& shown, const plot& in, double lowest, double highest, axis& amounts) {
    if (is_in_shares(shown.kind)) return scale_of_shares(lowest, amounts.told);
    // The labels of the categories have not been taken off the area yet. They may take up to a
    // third of the room, so only two thirds are counted on.
    if (in.lies) return scale_across(lowest, highest, amounts, in.area.width() * 2 / 3);
    // Allows each mark about 9/5 of the font's height: 300 pixels and a font 16 high give 11.
    const int lines = in.area.height() * 5 / 9 / amounts.look.font->height() + 1;
    return scale_of(lowest, highest, amounts.told, std::max(2, lines));
}

scale scale_of_places(const graph& shown, const plot& in, axis& categories) {
    double first = std::numeric_limits<double>::infinity(), last = -first;
    // Points without a finite number are ignored. `place_points` keeps the places only if one of
    // them is finite, so `first` and `last` are finite here.
    for (const double each : shown.places) {
        if (!std::isfinite(each)) continue;
        first = std::min(first, each);
        last = std::max(last, each);
    }
    return scale_across(first, last, categories, in.area.width());
}

}  // namespace

// Amounts run to the right for horizontal bars and upwards otherwise, and categories run down or
// to the right. In an area of 400 by 200 at the origin, 0.25 along with an amount at half of the
// scale is (100, 100), or (200, 50) when the bars lie.
draw::fine_point plot::at(double along, double amount) const {
    const double share = amounts.share(amount);
    if (lies) return {area.left + share * area.width(), area.top + along * area.height()};
    return {area.left + along * area.width(), area.bottom - share * area.height()};
}

double plot::middle_of(std::size_t category) const {
    const auto place = static_cast<double>(category), count = static_cast<double>(categories);
    // Five categories that fill the plot are at 0, 0.25, 0.5, 0.75 and 1; four others are at
    // 0.125, 0.375 and so on. A single one goes to the middle, as 0 / 0 would be no position.
    return fills && categories > 1 ? place / (count - 1) : (place + 0.5) / std::max(count, 1.0);
}

plot paint_axes(draw::painter& on, const draw::rectangle& room, const graph& shown, const graph_style& style,
                double lowest, double highest) {
    // Both this test and the one for `fills` depend on the order of the kinds in `graph_kind`.
    plot made{.area = room,
              .lies = shown.kind >= graph_kind::bars && shown.kind <= graph_kind::bars_in_shares};
    made.fills = shown.kind >= graph_kind::areas && shown.kind <= graph_kind::areas_in_shares;
    made.categories = shown.categories.size();
    const auto look = [&](const graph::axis& told) {
        return axis{told, style.of(told.labels), style.of(told.title_look)};
    };
    axis categories = look(shown.category_axis), amounts = look(shown.amount_axis);
    // From here on the code works with the sides, whichever axis is on them; both names refer to
    // the same two objects, so changes to `amounts` or `categories` show in `below` and `beside`.
    axis &below = made.lies ? amounts : categories, &beside = made.lies ? categories : amounts;
    made.area.left += beside.title_height();
    // Reserves a single line for the labels below. If they turn out to be broken or askew, the
    // rest of their height is taken off after `arrange`.
    made.area.bottom -= below.title_height() + below.look.font->height() + gap;
    // The topmost label at the side is centred on its mark, so half of it reaches above the plot.
    made.area.top += beside.look.font->height() / 2;

    categories.labels = labels_of(shown, made);
    made.amounts = scale_of_amounts(shown, made, lowest, highest, amounts);
    amounts.show(made.amounts);
    // The amounts must have their labels by now, since these decide where the plot begins. Longer
    // labels are shortened by `write_beside`.
    const int width = std::min(beside.widest(), room.width() / 3);
    made.area.left += width ? width + gap : 0;
    // Needs the final left edge to know how many marks fit. It replaces the names of the
    // categories with the marks.
    if (!shown.places.empty()) made.places = scale_of_places(shown, made, categories);
    if (below.has_scale && !below.labels.empty())
        made.area.right -= std::min(below.widest() / 2, made.area.width() / 4);
    const arrangement how = arrange(below, made.area, !made.lies && shown.kind >= graph_kind::areas);
    // Only askew labels move this edge, so the widths that `arrange` found for the other
    // arrangements still hold.
    made.area.left += missing_beside(below, how, made.area, room.left);
    made.area.bottom -= how.height - below.look.font->height();
    if (made.area.empty()) return made;

    paint_lines(on, made, beside, below, style);
    write_beside(on, made.area, width, beside);
    write_below(on, made.area, room, below, how);
    write_titles(on, made.area, room, beside, below);
    return made;
}

}  // namespace gridlet
