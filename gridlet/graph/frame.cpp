/*
 * Paints the title and the legend of a graph and settles its fonts and colours. The painting
 * functions share one `room`: each takes the strip it uses off it, so the order of the calls
 * decides the layout, and what remains is for the next part. A `graph_style` made from the graph
 * is passed to both. The legend collects its entries first, then takes a place at a side or an
 * edge, and paints into that place only. Its colours go by position, so entries must keep the
 * order of the series or slices.
 */
#include "frame.h"

#include <algorithm>

#include "gui/theme/theme.h"

namespace gridlet {

namespace {

constexpr int gap = 6;

// Enlarges by a quarter and makes the font at least semi-bold: 16 pixels become 20, and a request
// without a size counts as 12 and becomes 15. A heavier weight is kept.
draw::font_request larger(const draw::font& of) {
    draw::font_request wanted = of.request();
    constexpr int usual = 12, percent = 125;
    wanted.pixels = (wanted.pixels ? wanted.pixels : usual) * percent / 100;
    wanted.weight = std::max(wanted.weight, 600);
    return wanted;
}

// Returns the names in the legend, in the order of their colours.
std::vector<std::u16string_view> entries_of(const graph& shown) {
    std::vector<std::u16string_view> names;
    if (shown.kind == graph_kind::none || shown.legend == legend_place::none) return names;
    // The views point into the graph's own strings, so the graph must outlive them.
    if (is_pie(shown.kind)) return {shown.categories.begin(), shown.categories.end()};
    for (const graph::series& each : shown.all) names.push_back(each.name);
    // If no series has a name, there are no entries. If just some have one, the unnamed stay in
    // the list, or the later entries would get the wrong colours.
    const bool has_names = std::ranges::any_of(names, [](const auto& each) { return !each.empty(); });
    return has_names ? names : std::vector<std::u16string_view>();
}

// The entries are side by side above or below the graph, or below each other at its left or right.
class legend {
  public:
    legend(const graph& shown, const graph_style& style)
        : shown_(shown), style_(style), look_(style.of(shown.legend_look)), names_(entries_of(shown)) {
        height_ = look_.font->height() + 4;
    }

    void paint(draw::painter& on, draw::rectangle& room) {
        // A legend that has only a title is still painted.
        if (names_.empty() && shown_.legend_title.empty()) return;
        const bool at_side = shown_.legend == legend_place::left || shown_.legend == legend_place::right;
        const draw::rectangle place = at_side ? take_side(room) : take_edge(room);
        if (!place.empty()) paint_entries(on, place, at_side);
    }

  private:
    static constexpr int mark = 10, between = 14;

    int width_of(std::u16string_view name) const { return mark + gap + look_.font->width(name); }
    int title_width() const { return look_.font->width(shown_.legend_title); }

    draw::rectangle take_side(draw::rectangle& room) const {
        int width = title_width();
        for (const std::u16string_view each : names_) width = std::max(width, width_of(each));
        // Takes at most a third of the width; longer names are shortened when they are painted.
        width = std::min(width, room.width() / 3);
        // The number of names is limited before the conversion, which keeps the product with the
        // line height within an int.
        const int lines =
            static_cast<int>(std::min<std::size_t>(names_.size(), 10'000)) + !shown_.legend_title.empty();
        const int height = std::min(lines * height_, room.height());
        draw::rectangle place{room.left, room.top + (room.height() - height) / 2, 0, 0};
        if (shown_.legend == legend_place::right) place.left = room.right - width;
        place = draw::rectangle::at(place.corner(), {width, height});
        (shown_.legend == legend_place::right ? room.right : room.left) +=
            shown_.legend == legend_place::right ? -(width + between) : width + between;
        return place;
    }

    // Takes as many lines as the entries need, up to a quarter of the height.
    draw::rectangle take_edge(draw::rectangle& room) const {
        int lines = 1, x = shown_.legend_title.empty() ? 0 : title_width() + between;
        const int most = std::max(1, room.height() / 4 / height_);
        for (const std::u16string_view each : names_) {
            const int width = width_of(each);
            // Breaks the lines by the same rule as `paint_entries`, and the two must agree, or the
            // height taken won't suit. With 300 pixels and entries of 120, the third would end at
            // 268 + 120 = 388 and starts a new line. An entry at the start of a line stays there
            // even if it is too wide.
            if (x && x + width > room.width()) {
                if (++lines > most) break;
                x = 0;
            }
            x += width + between;
        }
        // The loop may stop with `lines` one above `most`, hence the limit.
        const int height = std::min(lines, most) * height_;
        const bool above = shown_.legend == legend_place::above;
        draw::rectangle place = room;
        (above ? place.bottom : place.top) = above ? room.top + height : room.bottom - height;
        (above ? room.top : room.bottom) += above ? height + gap : -(height + gap);
        return place;
    }

    // Paints the entries, centred when they are side by side. Dots stand for those that have no room.
    void paint_entries(draw::painter& on, const draw::rectangle& place, bool at_side) const {
        const auto inside = on.clip(place);
        int top = place.top;
        if (at_side && !shown_.legend_title.empty()) {
            on.write({place.left, top, place.right, top + height_}, shown_.legend_title, *look_.font,
                     look_.ink, {.down = draw::level::middle, .too_long = draw::shorten::end});
            top += height_;
        }
        std::size_t next = 0;
        bool has_title = !at_side && !shown_.legend_title.empty();
        // `has_title` lets the loop run once for a title without entries.
        while ((next < names_.size() || has_title) && top + height_ <= place.bottom) {
            int x = has_title ? title_width() + between : 0;
            std::size_t end = next;
            // The first entry of a line is accepted at any width, or one wider than the place
            // would never be painted and would hold up those after it. Beside a title, x is not 0,
            // so such an entry moves to the next line.
            while (end < names_.size() && (x == 0 || x + width_of(names_[end]) <= place.width())) {
                x += width_of(names_[end++]) + between;
                if (at_side) break;
            }
            const bool is_last = top + 2 * height_ > place.bottom;
            // x includes the space after the last entry, which is given back before centring: 300
            // wide with x at 268 begins at (300 - 268 + 14) / 2 = 23 and leaves 23 at the right,
            // too.
            int left = place.left + (at_side ? 0 : std::max(0, (place.width() - x + between) / 2));
            if (std::exchange(has_title, false)) {
                on.write({left, top, place.right, top + height_}, shown_.legend_title, *look_.font, look_.ink,
                         {.down = draw::level::middle});
                left += title_width() + between;
            }
            for (; next < end; ++next) {
                // On the last line that fits, the final entry gives way to dots if more names
                // follow.
                const bool is_cut = is_last && next + 1 == end && end < names_.size();
                paint_entry(on, {left, top, place.right, top + height_}, next, is_cut);
                left += width_of(names_[next]) + between;
            }
            top += height_;
        }
    }

    void paint_entry(draw::painter& on, const draw::rectangle& place, std::size_t which, bool is_cut) const {
        draw::rectangle text = place;
        if (!is_cut) {
            const int middle = (place.top + place.bottom) / 2;
            // The mark resembles the series: a bar 2 pixels high for lines, otherwise a square of
            // 10. In columns with a line, the last series is the line.
            const bool as_line = is_line(shown_.kind) ||
                                 (shown_.kind == graph_kind::columns_with_line && which + 1 == names_.size());
            const int half = as_line ? 1 : mark / 2;
            on.shape(draw::shape_kind::rounded, {place.left, middle - half, place.left + mark, middle + half},
                     {}, style_.colour_of(which), {2, 2});
            text.left += mark + gap;
        }
        on.write(text, is_cut ? u"…" : names_[which], *look_.font, look_.ink,
                 {.down = draw::level::middle, .single = true, .too_long = draw::shorten::end});
    }

    const graph& shown_;
    const graph_style& style_;
    const graph_style::look look_;
    const std::vector<std::u16string_view> names_;
    int height_;  // of a line
};

}  // namespace

bool is_pie(graph_kind kind) { return kind == graph_kind::pie || kind == graph_kind::ring; }
bool is_line(graph_kind kind) {
    return kind == graph_kind::lines || kind == graph_kind::lines_with_points ||
           kind == graph_kind::lines_in_steps;
}

// `title_` is derived from `text_`, so `text_` must stay declared before it. A title without a
// font of its own gets a larger one of the text's font, and then the text's ink as well, even if
// the graph sets an ink for the title.
graph_style::graph_style(const graph& shown)
    : text_{shown.text.font ? shown.text.font : draw::find_font({}), shown.text.ink},
      title_{shown.title_look.font ? shown.title_look.font : draw::find_font(larger(*text_.font)),
             shown.title_look.font ? shown.title_look.ink : text_.ink},
      ground_(shown.ground.clear() ? gui::theme::colours().window : shown.ground) {}

graph_style::look graph_style::of(const graph::look& told) const {
    return told.font ? look{told.font, told.ink} : look{text_.font, draw::mix(text_.ink, ground_, 25)};
}

draw::colour graph_style::colour_of(std::size_t place) const {
    static constexpr draw::colour colours[] = {{42, 104, 200}, {232, 128, 46}, {46, 155, 87},
                                               {140, 92, 199}, {218, 170, 22}, {201, 69, 120},
                                               {48, 160, 178}, {124, 124, 134}};
    // Place 17 gives 17 % 8 = 1, the second colour, in round 2, so it is darkened. From place 24
    // on the colours are the same as from 0.
    const draw::colour first = colours[place % std::size(colours)];
    // Further series repeat the colours, first lighter, then darker.
    const std::size_t round = place / std::size(colours) % 3;
    return round == 0 ? first : draw::mix(first, round == 1 ? draw::white : draw::black, 40);
}

void paint_title(draw::painter& on, draw::rectangle& room, const graph& shown, const graph_style& style) {
    if (shown.title.empty()) return;
    const graph_style::look& look = style.title();
    const draw::text_options how{.across = draw::align::centre, .wrap = true, .too_long = draw::shorten::end};
    const int wanted = draw::measure(*look.font, shown.title, how, room.width()).height;
    // A long title may take a quarter of the height, but in a low room it still gets one full
    // line; what doesn't fit is shortened.
    const int height = std::min(wanted, std::max(look.font->height(), room.height() / 4));
    on.write({room.left, room.top, room.right, room.top + height}, shown.title, *look.font, look.ink, how);
    room.top += height + gap;
}

void paint_legend(draw::painter& on, draw::rectangle& room, const graph& shown, const graph_style& style) {
    legend(shown, style).paint(on, room);
}

}  // namespace gridlet
