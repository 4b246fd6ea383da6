#include "paintelement.h"

#include "gridlet/graph/graph.h"
#include "gridlet/operations/object.h"

namespace gridlet {

namespace {

constexpr draw::colour light_line{217, 217, 217}, strong_line{89, 89, 89};

// As `columnborder` counts them.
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
    draw::text_options options;
    options.across = each.align;
    options.wrap = each.area.height() >= 2 * font->height();
    options.down = options.wrap ? draw::level::top : draw::level::middle;
    options.single = !options.wrap;
    options.too_long = draw::shorten::end;
    on.write(each.area.shrunk(each.margin, options.wrap ? each.margin / 2 : 0), text, *font, ink, options);
}

void paint_tick(draw::painter& on, const element_place& each, bool is_ticked, draw::colour ink) {
    constexpr int side = 11;
    const draw::rectangle& area = each.area;
    const draw::point corner{
        each.align == draw::align::centre ? (area.left + area.right - side) / 2 : area.left + each.margin,
        (area.top + area.bottom - side) / 2};
    on.shape(draw::shape_kind::rectangle, draw::rectangle::at(corner, {side, side}), ink, {});
    const draw::point tick[]{corner + draw::point{2, 5}, corner + draw::point{4, 8},
                             corner + draw::point{8, 2}};
    if (is_ticked) on.lines(tick, {ink, 1.5});
}

void paint_picture(draw::painter& on, object& of, const element_place& each) {
    const auto found = of.host().find_picture((*each.of)[property::file]);
    if (found) on.put(each.area.corner(), *found, {.area = each.area.area()});
}

void paint_graph(draw::painter& on, object& of, const band_place& band, const element_place& each) {
    graph shown = of.graph_in_band(*each.of, band);
    if (of.has_ended()) return;
    shown.text = {draw::find_font(each.font), each.ink};
    paint(on, each.area, shown);
}

}  // namespace

void paint_element(draw::painter& on, object& of, const band_place& band, const element_place& each,
                   std::u16string_view text, draw::colour ink) {
    const element& shown = *each.of;
    const draw::rectangle& area = each.area;
    const std::int32_t ground = number_of(shown, property::background, -1);
    const draw::brush fill =
        ground < 0 ? draw::brush() : draw::colour::of_number(static_cast<std::uint32_t>(ground));
    switch (shown.kind) {
        case kinds::line: return on.line(area.corner(), {area.right - 1, area.bottom - 1}, ink);
        case kinds::box: return on.shape(draw::shape_kind::rectangle, area, ink, fill);
        case kinds::picture: return paint_picture(on, of, each);
        case kinds::graph: return paint_graph(on, of, band, each);
        case kinds::button: return;  // nobody presses it on paper
        default:;
    }
    if (fill.fills() && !each.is_heading) on.fill(area, fill);
    if (!each.is_heading) paint_border(on, each, ink);
    if (shown[property::edit] == u"check" && !each.is_heading && band.row)
        return paint_tick(on, each, of.is_ticked(band.row, {each.column}), ink);
    paint_text(on, each, text, ink);
}

void paint_lines(draw::painter& on, const band_place& band, draw::size area) {
    underline(on, draw::rectangle::at({}, area),
              band.kind == band_kind::header && !band.level ? strong_line : light_line);
}

}  // namespace gridlet
