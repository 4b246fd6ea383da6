#include "layout.h"

#include "gui/theme/theme.h"
#include "looks.h"
#include "numberwidth.h"
#include "paintelement.h"

namespace gridlet {

// The arranged bands and the strip, which are kept until the definition, the rows or the closed groups
// change.
//
// Columns without a width fit their numbers. These are measured when the definition changes, and again when
// the number of rows has doubled. When a number was cut on the screen, its column gets wider with the next
// version().
struct layout::state {
    struct own_height {
        std::uint32_t id = 0;  // the id of the row
        std::int32_t height = 0;
    };

    looks& in;
    contents& of = in.of();
    std::optional<arrangement> bands = {};
    gridlet::strip strip = {};
    std::uint64_t version = 0;
    looks::version seen = {};
    std::int32_t room = 0;
    layout::reading read = {};
    std::vector<own_height> heights = {};           // the index is the row's place in the columns
    bool is_stale = true;                           // something has changed that `seen` does not tell
    std::size_t measured = 0;                       // the number of rows when columns were measured
    std::map<std::int32_t, std::int32_t> cut = {};  // column numbers, with the width that a number needed
    bool has_cut = false;                           // `cut` has grown since the bands were arranged

    void update() {
        const looks::version now = in.now();
        if (now == seen && !is_stale) return;
        ++version;
        const bool has_changed = now.of.definition != seen.of.definition || now.of.data != seen.of.data;
        if (has_changed) cut.clear();
        if (!bands || has_changed || of.shown_rows().count(buffer::main) > 2 * measured) arrange_bands(false);
        seen = now;
        is_stale = false;
        lay_out_rows();
    }

    void arrange_bands(bool runs_scripts) {
        has_cut = false;
        measured = of.shown_rows().count(buffer::main);
        bands = arrange(of.shown_definition(),
                        {[this](const element& each) { return of.column_number(each.name); },
                         [this](const element& each) {
                             return of.type_of({of.column_number(each.name)}).value_or(type::text);
                         },
                         [this, runs_scripts](const element& each, const draw::font& font) {
                             const auto lacked = cut.find(of.column_number(each.name));
                             return std::max(width_of_numbers(of, each, font, runs_scripts),
                                             lacked == cut.end() ? 0 : lacked->second);
                         }});
    }

    void note_if_cut(const element_place& each, std::u16string_view text) {
        const element& column = *each.of;
        const bool fits_itself = each.column && !each.is_heading && column[property::width].empty() &&
                                 column[property::child].empty();
        if (!fits_itself || !is_number(of.type_of({each.column}).value_or(type::text))) return;
        const std::int32_t width = draw::find_font(each.font)->width(text);
        if (width <= each.area.width() - 2 * each.margin || width <= cut[each.column]) return;
        cut[each.column] = width;
        has_cut = true;
    }

    std::int32_t height(band_kind kind, std::int32_t level = 0) const {
        const arranged_band* found = bands->find(kind, level);
        return found ? found->height : 0;
    }

    void lay_out_rows() {
        const rows& rows = of.shown_rows();
        const std::vector<std::vector<std::uint32_t>> starts = in.groups().starts();
        strip::heights usual{height(band_kind::detail), height(band_kind::summary)};
        if (of.shown_definition().whole[property::style] == u"form") usual.row = std::max(usual.row, room);
        for (std::int32_t level = 1; level <= static_cast<std::int32_t>(starts.size()); ++level) {
            usual.headers.push_back(height(band_kind::header, level));
            usual.footers.push_back(height(band_kind::footer, level));
        }
        const auto own = [&](std::size_t row) {
            const rows::row at = rows.at(buffer::main, row);
            return at < heights.size() && heights[at].id == rows.id_of(at) ? heights[at].height : usual.row;
        };
        const auto is_closed = [&](std::int32_t level, std::size_t row) {
            return in.groups().is_closed(level, row);
        };
        strip = gridlet::strip(rows.count(buffer::main), usual, starts,
                               heights.empty() ? strip::row_height() : own,
                               in.groups().has_closed() ? strip::is_closed(is_closed) : nullptr);
    }
};

layout::layout(looks& of) : state_(new state{of}) {}
layout::~layout() = default;

std::uint64_t layout::version() {
    state_->update();
    if (state_->has_cut) {
        state_->arrange_bands(false);
        state_->is_stale = true;
        state_->update();
    }
    return state_->version;
}
std::int32_t layout::width() {
    state_->update();
    const std::int32_t widest = state_->bands->width;
    return state_->read.from_right ? std::max(widest, state_->read.room) : widest;
}
std::int64_t layout::height() { return state_->update(), state_->strip.height(); }

void layout::set_room(std::int32_t height) {
    if (std::exchange(state_->room, height) != height) state_->is_stale = true;
}

layout::reading layout::read_as(reading how) { return std::exchange(state_->read, how); }

draw::rectangle layout::turned(const draw::rectangle& place) {
    if (!state_->read.from_right) return place;
    const std::int32_t whole = width();
    return {whole - place.right, place.top, whole - place.left, place.bottom};
}

void layout::fit_numbers() {
    state_->update();
    state_->arrange_bands(true);
    state_->is_stale = true;
}

bool layout::has_cut() const { return state_->has_cut; }

void layout::set_height(std::int32_t first, std::int32_t last, std::int32_t height) {
    const rows& rows = state_->of.shown_rows();
    for (std::int32_t row = first; row <= last; ++row) {
        const rows::row at = rows.at(buffer::main, static_cast<std::size_t>(row) - 1);
        if (at >= state_->heights.size()) state_->heights.resize(std::size_t{at} + 1);
        state_->heights[at] = {rows.id_of(at), height};
    }
    state_->is_stale = true;
}

band_place layout::fixed_band(band_kind kind) {
    state_->update();
    const auto count = static_cast<std::int32_t>(state_->of.shown_rows().count(buffer::main));
    return {kind, 0, kind == band_kind::header ? std::min(count, 1) : count, 0, state_->height(kind)};
}

std::vector<band_place> layout::bands(std::int64_t top, std::int64_t bottom) {
    state_->update();
    return state_->strip.between(top, bottom);
}

band_place layout::band_of(std::int32_t row) {
    state_->update();
    return state_->strip.of_row(row);
}

std::vector<band_place> layout::headers_above(std::int32_t row) {
    state_->update();
    return state_->strip.headers_above(row);
}

std::u16string layout::name_of(const band_place& band) {
    std::u16string name(band_words[static_cast<std::size_t>(band.kind)]);
    const std::vector<std::u16string>& groups = state_->of.shown_definition().groups;
    const auto place = static_cast<std::uint32_t>(band.level) - 1;
    return place < groups.size() ? name + u" " + groups[place] : name;
}

std::vector<element_place> layout::elements(const band_place& band) {
    state_->update();
    const arranged_band* found = state_->bands->find(band.kind, band.level);
    std::vector<element_place> shown = found ? found->shown : std::vector<element_place>();
    if (!state_->read.from_right) return shown;
    for (element_place& each : shown) {
        each.area = turned(each.area);
        each.from_right = true;
        if (each.align != draw::align::centre)
            each.align = each.align == draw::align::left ? draw::align::right : draw::align::left;
    }
    return shown;
}

std::optional<draw::colour> layout::ground_of(const band_place& band) {
    state_->update();
    const arranged_band* found = state_->bands->find(band.kind, band.level);
    return found ? found->ground : std::nullopt;
}

std::optional<element_place> layout::element_at(const band_place& band, draw::point at) {
    const std::vector<element_place> all = elements(band);
    const auto found =
        std::find_if(all.rbegin(), all.rend(), [&](const auto& each) { return each.area.contains(at); });
    return found == all.rend() ? std::nullopt : std::optional(*found);
}

void layout::paint(draw::painter& on, const band_place& band, std::int32_t width, screen_look* look) {
    const row_lock lock = state_->of.lock_rows();  // functions in computed fields can't change the rows
    const std::vector<element_place> all = elements(band);
    const draw::size area{width, band.height};
    const std::optional<draw::colour> ground = ground_of(band);
    if (ground) on.fill(draw::rectangle::at({}, area), *ground);
    // On a background of the definition, text has its built-in colour, as the developer has seen it.
    const draw::colour ink = !look    ? draw::black
                             : ground ? gui::theme::built_in_colours().text
                                      : gui::theme::colours().text;
    if (look)
        look->paint_ground(on, band, area);
    else if (state_->of.shown_definition().bands.empty())
        paint_lines(on, band, area);
    const draw::rectangle seen = on.clipped();
    for (const element_place& each : all) {
        if ((each.area & seen).empty()) continue;
        const std::u16string text = state_->in.text_in_band(each, band.row);
        if (state_->of.has_ended()) return;
        if (look && look->paint_part(on, band, each, text)) continue;
        if (look) state_->note_if_cut(each, text);
        paint_element(on, state_->in, band, each, text, ink, look);
    }
}

}  // namespace gridlet
