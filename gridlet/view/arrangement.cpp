#include "arrangement.h"

#include "gridlet/definition/shown.h"
#include "gridlet/rows/column.h"
#include "items/itemkind.h"
#include "shr/number.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

constexpr std::int32_t usual_size = 9;     // points
constexpr std::int32_t gap = 12;           // between columns, half of it on each side
constexpr std::int32_t line = 22;          // the height of a line in a grid or a form
constexpr std::int32_t button_width = 17;  // the button that opens a list or a calendar

draw::font_request font_of(const element& of, bool is_heading) {
    draw::font_request made;
    made.face = of[property::font];
    // Points, also when they are negative, as in `textsize` of controls.
    const std::int32_t points = std::abs(std::clamp(number_of(of, property::size, usual_size), -1000, 1000));
    made.pixels = (std::max(points, 1) * 96 + 36) / 72;
    made.weight = is_heading || of.is(property::bold) ? 700 : 400;
    made.italic = of.is(property::italic) && !is_heading;
    made.underlined = of.is(property::underline) && !is_heading;
    return made;
}

std::optional<draw::colour> colour_of(std::u16string_view number) {
    if (number.empty()) return {};
    const std::int32_t given = shr_text_to_long(std::u16string(number).c_str());
    return draw::colour::of_number(static_cast<std::uint32_t>(given));
}

class arranger {
  public:
    arranger(const definition& given, const column_facts& facts) : given_(given), facts_(facts) {}

    arrangement run() {
        if (given_.bands.empty() || is_crosstab_) arrange_style();
        for (const band& each : given_.bands) {
            take(each);
            if (is_crosstab_) put_above();
        }
        for (arranged_band& each : made_.bands) {
            std::int32_t bottom = 0;
            for (const element_place& shown : each.shown) {
                made_.width = std::max(made_.width, shown.area.right);
                bottom = std::max(bottom, shown.area.bottom);
            }
            if (!each.height && bottom) each.height = bottom + 2;
            if (!each.ground) each.ground = colour_of(given_.whole[property::background]);
        }
        return std::move(made_);
    }

  private:
    std::int32_t level_of(std::u16string_view group) const {
        const auto found =
            std::ranges::find_if(given_.groups, [&](const auto& each) { return same_name(each, group); });
        return group.empty() ? 0 : static_cast<std::int32_t>(found - given_.groups.begin() + 1);
    }

    // Unless the column says otherwise, boxes to tick are centred, and numbers stand at the right.
    draw::align align_of(const element& of, bool is_column) const {
        const std::u16string_view wanted = of[property::align];
        if (wanted == u"center") return draw::align::centre;
        if (wanted == u"right") return draw::align::right;
        if (!wanted.empty() || !is_column) return draw::align::left;
        const type its_type = facts_.type(of);
        if (of[property::edit] == u"check" || its_type == type::boolean) return draw::align::centre;
        const bool shows_itself = of[property::values].empty() && of[property::child].empty();
        return shows_itself && is_number(its_type) ? draw::align::right : draw::align::left;
    }

    element_place describe(const element& of, bool is_heading = false) const {
        element_place made{&of, facts_.number(of), is_heading};
        made.font = font_of(of, is_heading);
        made.align = align_of(of, made.column);
        made.ink = colour_of(of[property::color]);
        return made;
    }

    // The width for an element without the property `width`: it fits the items and the heading.
    std::int32_t usual_width(const element& of, bool has_heading) const {
        const auto font = draw::find_font(font_of(of, false));
        std::int32_t width = 0;
        if (of.kind & kinds::field)
            width = std::max(kind_of(of, facts_.type(of)).width(of, facts_.type(of), *font),
                             facts_.numbers ? facts_.numbers(of, *font) : 0);
        else if (of.kind & (kinds::text | kinds::button))
            width = draw::measure(*font, of[property::text]).width;
        else
            width = 100;
        if (has_heading) width = std::max(width, draw::find_font(font_of(of, true))->width(heading_of(of)));
        if (can_be_edited(given_, of) && has_button(kind_of(of, facts_.type(of)))) width += button_width;
        return width + (of.kind == kinds::text ? 1 : gap);
    }

    // Only a column without the property `width` has its numbers measured, which takes time.
    std::int32_t width_of(const element& of, bool has_heading) const {
        const bool has_wish = !of[property::width].empty();
        return has_wish ? length_of(of, property::width, 0) : usual_width(of, has_heading);
    }

    // Fields of a form are at least as high as a line, so that their frames fit.
    static std::int32_t usual_height(const element& of, bool is_in_form) {
        if (of.kind == kinds::line) return 1;
        if (of.kind & (kinds::box | kinds::picture | kinds::graph)) return 100;
        const std::int32_t height = draw::find_font(font_of(of, false))->height();
        return is_in_form && of.kind != kinds::button ? std::max(height, line) : height;
    }

    // Adds a band of the definition. An element without a place of its own stands beside the last one.
    void take(const band& from) {
        const auto kind = std::ranges::find(band_words, from.kind) - band_words;
        const bool is_in_form =
            static_cast<band_kind>(kind) == band_kind::detail && given_.whole[property::style] == u"form";
        arranged_band made{static_cast<band_kind>(kind), level_of(from.group),
                           std::clamp(from.height, 0, longest)};
        made.ground = colour_of(from.background);
        draw::point next{};
        for (const std::size_t each : from.shown) {
            const element& of = given_.elements[each];
            if (!of.is(property::visible)) continue;
            element_place placed = describe(of);
            const bool is_upright = of.kind == kinds::line && !of[property::height].empty();
            const std::int32_t width = is_upright ? length_of(of, property::width, 1) : width_of(of, false);
            const std::int32_t height = length_of(of, property::height, usual_height(of, is_in_form));
            if (is_in_form && can_be_edited(given_, of)) placed.margin = gap / 2;
            const std::int32_t top = of[property::x].empty() ? next.y : 0;
            placed.area = draw::rectangle::at(
                {length_of(of, property::x, next.x), length_of(of, property::y, top)}, {width, height});
            next = {placed.area.right + gap, placed.area.top};
            made.shown.push_back(std::move(placed));
        }
        made_.bands.push_back(std::move(made));
    }

    // Puts a band of a crosstab's definition above the generated band of the same kind, so that both are one.
    void put_above() {
        arranged_band own = std::move(made_.bands.back());
        made_.bands.pop_back();
        const auto other = std::ranges::find(made_.bands, own.kind, &arranged_band::kind);
        if (other == made_.bands.end()) return made_.bands.push_back(std::move(own));
        for (const element_place& each : own.shown) own.height = std::max(own.height, each.area.bottom);
        for (element_place& each : other->shown) {
            each.area = each.area.moved(0, own.height);
            own.shown.push_back(std::move(each));
        }
        own.height += other->height;
        *other = std::move(own);
    }

    void arrange_style() {
        const std::u16string_view style = given_.whole[property::style];
        if (style == u"form")
            arrange_form();
        else
            arrange_grid(style == u"tree" ? static_cast<std::int32_t>(given_.groups.size()) : 0);
    }

    // A crosstab shows computed fields only in the bands of its definition.
    bool is_shown(const element& each) const {
        return each.kind & (is_crosstab_ ? kinds::column : kinds::field) && each.is(property::visible);
    }

    void add(arranged_band& to, const element& of, bool is_heading, draw::rectangle area) const {
        element_place placed = describe(of, is_heading);
        placed.area = area;
        placed.margin = gap / 2;
        to.shown.push_back(std::move(placed));
    }

    // A tree has levels: the columns of its groups stand in headers of their own.
    void arrange_grid(std::int32_t levels) {
        arranged_band headings{band_kind::header, 0, line + 2}, row{band_kind::detail, 0, line};
        std::vector<arranged_band> headers;
        for (std::int32_t level = 1; level <= levels; ++level) {
            const element& group = *given_.find(given_.groups[static_cast<std::size_t>(level) - 1]);
            headers.push_back({band_kind::header, level, line});
            add(headers.back(), group, false,
                draw::rectangle::at({level * tree_indent, 0}, {usual_width(group, false) + 100, line}));
            headers.back().shown[0].font.weight = 700;
        }
        std::int32_t x = levels ? (levels + 1) * tree_indent : 0;
        for (const element& each : given_.elements) {
            if (!is_shown(each) || (levels && level_of(each.name) <= levels)) continue;
            const std::int32_t width = std::max(width_of(each, true), 0);
            add(headings, each, true, draw::rectangle::at({x, 0}, {width, headings.height}));
            add(row, each, false, draw::rectangle::at({x, 0}, {width, line}));
            x += width;
        }
        made_.bands.push_back(std::move(headings));
        std::ranges::move(headers, std::back_inserter(made_.bands));
        made_.bands.push_back(std::move(row));
    }

    void arrange_form() {
        arranged_band row{band_kind::detail};
        std::int32_t labels = 0, y = gap;
        for (const element& each : given_.elements)
            if (is_shown(each))
                labels = std::max(labels, draw::find_font(font_of(each, true))->width(heading_of(each)));
        for (const element& each : given_.elements) {
            if (!is_shown(each)) continue;
            const std::int32_t height = length_of(each, property::height, line);
            add(row, each, true, draw::rectangle::at({gap, y}, {labels + gap, line}));
            row.shown.back().align = draw::align::left;
            add(row, each, false,
                draw::rectangle::at({labels + 3 * gap, y}, {width_of(each, false), height}));
            row.shown.back().align = draw::align::left;
            y += height + 4;
        }
        row.height = y + gap;
        made_.bands.push_back(std::move(row));
    }

    const definition& given_;
    const column_facts& facts_;
    const bool is_crosstab_ = given_.whole[property::style] == u"crosstab";
    arrangement made_;
};

}  // namespace

const arranged_band* arrangement::find(band_kind kind, std::int32_t level) const {
    for (const arranged_band& each : bands)
        if (each.kind == kind && each.level == level) return &each;
    return nullptr;
}

draw::rectangle element_place::framed(std::int32_t height_of_band) const {
    constexpr std::int32_t frame = 3, side = 4;
    const std::int32_t lacking = std::max(draw::find_font(font)->height() + 2 * frame - area.height(), 0);
    const std::int32_t across = margin ? 0 : side;
    const draw::size whole{area.width() + 2 * across, area.height() + lacking};
    const std::int32_t lowest = std::max(height_of_band - whole.height, 0);
    return draw::rectangle::at({area.left - across, std::clamp(area.top - lacking / 2, 0, lowest)}, whole);
}

bool can_be_edited(const definition& whole, const element& column) {
    return column.kind == kinds::column && column[property::tab] != u"0" && !column.is(property::generated) &&
           (!whole.table.empty() || whole.select.empty());
}

arrangement arrange(const definition& given, const column_facts& facts) {
    return arranger(given, facts).run();
}

std::u16string heading_of(const element& column) {
    const auto wish = column.set.find(property::label);
    return wish != column.set.end() ? wish->second : label_of(column);
}

std::int32_t number_of(const element& from, property which, std::int32_t unset) {
    const std::u16string_view written = from[which];
    return written.empty() ? unset : shr_text_to_long(std::u16string(written).c_str());
}

}  // namespace gridlet
