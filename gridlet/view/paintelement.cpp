#include "paintelement.h"

#include "gridlet/graph/graph.h"
#include "gui/theme/theme.h"
#include "items/itemkind.h"
#include "looks.h"

namespace gridlet {

namespace {

constexpr draw::colour light_line{217, 217, 217}, strong_line{89, 89, 89};

// The values of the enumeration `columnborder` in scripts.
enum border { plain, box, line, sunken };

void underline(draw::painter& on, const draw::rectangle& area, draw::colour ink) {
    on.line({area.left, area.bottom - 1}, {area.right - 1, area.bottom - 1}, ink);
}

void paint_border(draw::painter& on, const element_place& each, draw::colour ink) {
    switch (number_of(*each.of, property::border, plain)) {
        case box: on.shape(draw::shape_kind::rectangle, each.area, ink, {}); break;
        case line: underline(on, each.area, ink); break;
        case sunken: on.edge(each.area, draw::edge_kind::sunken_thin); break;
        default:;
    }
}

void paint_text(draw::painter& on, const element_place& each, std::u16string_view text, draw::colour ink) {
    const auto font = draw::find_font(each.font);
    const bool has_lines = each.area.height() >= 2 * font->height();
    draw::text_options options = in_middle(each.align, each.from_right);
    if (has_lines) {
        options.down = draw::level::top;
        options.wrap = true;
        options.single = false;
    }
    on.write(each.area.shrunk(each.margin, has_lines ? each.margin / 2 : 0), text, *font, ink, options);
}

void paint_picture(draw::painter& on, const looks& in, const element_place& each) {
    const auto found = in.of().host().find_picture((*each.of)[property::file]);
    if (found) on.put(each.area.corner(), *found, {.area = each.area.area()});
}

void paint_graph(draw::painter& on, looks& in, const band_place& band, const element_place& each,
                 draw::colour ink) {
    graph shown = in.graph_in_band(*each.of, band);
    if (in.of().has_ended()) return;
    shown.text = {draw::find_font(each.font), ink};
    paint(on, each.area, shown);
}

bool paint_item(draw::painter& on, looks& in, const band_place& band, const element_place& each,
                const item_look& look) {
    if (!each.column || each.is_heading || band.kind != band_kind::detail) return false;
    const placed_item item{in, each, band.row, in.of().type_of({each.column}).value_or(type::text)};
    return kind_of(*each.of, item.its_type).paint(on, item, look);
}

}  // namespace

void paint_element(draw::painter& on, looks& in, const band_place& band, const element_place& each,
                   std::u16string_view text, draw::colour ink, screen_look* look) {
    using gui::theme::state;
    const element& shown = *each.of;
    const draw::rectangle& area = each.area;
    const std::int32_t ground = number_of(shown, property::background, -1);
    if (look && ground >= 0) ink = gui::theme::built_in_colours().text;
    item_look how{each.ink.value_or(ink)};
    if (look) how.on_screen = look->state_of(band);
    if (look && *how.on_screen & (state::chosen | state::disabled))
        how.ink = gui::theme::text_colour(gui::theme::part::row, *how.on_screen);
    const draw::brush fill =
        ground < 0 ? draw::brush() : draw::colour::of_number(static_cast<std::uint32_t>(ground));
    switch (shown.kind) {
        case kinds::line: return on.line(area.corner(), {area.right - 1, area.bottom - 1}, how.ink);
        case kinds::box: return on.shape(draw::shape_kind::rectangle, area, how.ink, fill);
        case kinds::picture: return paint_picture(on, in, each);
        case kinds::graph: return paint_graph(on, in, band, each, how.ink);
        case kinds::button: return;  // buttons are not printed, and the window paints its own
        default:;
    }
    if (fill.fills() && !each.is_heading) on.fill(area, fill);
    if (!each.is_heading) paint_border(on, each, how.ink);
    if (look && !each.is_heading) look->paint_frame(on, band, each);
    if (!paint_item(on, in, band, each, how)) paint_text(on, each, text, how.ink);
}

void paint_lines(draw::painter& on, const band_place& band, draw::size area) {
    underline(on, draw::rectangle::at({}, area),
              band.kind == band_kind::header && !band.level ? strong_line : light_line);
}

}  // namespace gridlet
