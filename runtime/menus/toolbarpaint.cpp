// Paints toolbars.
#include "draw/painter.h"
#include "gui/theme/theme.h"
#include "gui/window.h"
#include "toolbarset.h"

namespace toolbars {

namespace {

namespace theme = gui::theme;

draw::rectangle face_of(const fn_toolitem& item, const draw::rectangle& arrow) {
    draw::rectangle face = item.place;
    if (arrow.empty()) return face;
    (arrow.left == face.left ? face.left : face.right) = arrow.left == face.left ? arrow.right : arrow.left;
    return face;
}

// Paints a disabled picture in the style of older desktops: the shape of its darker parts, as if engraved.
void put_etched(draw::painter& on, draw::point corner, const draw::picture& picture, draw::size area) {
    draw::picture shape(area);
    draw::painter(shape).put({}, picture, {.area = area});
    for (std::uint32_t& pixel : shape.pixels()) {
        const std::uint32_t light = (pixel >> 16 & 255) + (pixel >> 8 & 255) + (pixel & 255);
        pixel = pixel >> 24 >= 128 && light < 3 * 224 ? 0xFF000000 : 0xFFFFFFFF;
    }
    on.fill_where(shape, true, corner + draw::point{1, 1}, theme::colours().window);
    on.fill_where(shape, true, corner, theme::colours().disabled_text);
}

bool etches_disabled() {
    const char* const how = std::getenv("OVTOOLBARDISABLEMODE");
    return how && std::string_view(how) == "1";
}

}  // namespace

void paint_button(draw::painter& on, const ToolBarSet& set, ToolBarGroup& group, const fn_toolitem& item) {
    const fn_toolitem& shown = group.shown_by(item);
    const bool enabled = item.can_be_pressed() && shown.enabled, is_hot = set.hot == item.command;
    const theme::state how =
        theme::when(!enabled, theme::state::disabled) | theme::when(enabled && is_hot, theme::state::hot) |
        theme::when(enabled && is_hot && set.pressed == item.command, theme::state::pressed) |
        theme::when(shown.checked || shown.down || item.down, theme::state::checked) |
        theme::when(item.mixed, theme::state::mixed);
    const draw::rectangle arrow = arrow_of(item, set.metrics, is_mirrored(set)), face = face_of(item, arrow);
    const draw::point picture_at =
        face.corner() + set.metrics.picture + draw::point{(face.width() - set.metrics.face.width) / 2, 0};
    if (group.colours && how & (theme::state::hot | theme::state::checked))
        on.fill(item.place, group.colours->chosen);
    else
        theme::paint(on, theme::part::tool_button, how, item.place);
    const bool is_down = !set.metrics.labels && (how & (theme::state::pressed | theme::state::checked));
    const auto& picture = is_down && shown.down_picture ? shown.down_picture : shown.picture;
    if (picture && !enabled && etches_disabled())
        put_etched(on, picture_at, *picture, set.metrics.picture_size);
    else if (picture)
        on.put(picture_at, *picture,
               {.area = set.metrics.picture_size, .grey = !enabled, .transparency = enabled ? 0 : 50});
    if (item.colour)
        paint_colour(on, draw::rectangle::at(picture_at, set.metrics.picture_size).shrunk(1), *item.colour);
    const bool is_own = group.colours && enabled;
    paint_label(on, set.metrics, shown.label, face,
                is_own ? group.colours->text : theme::text_colour(theme::part::tool_button, how));
    if (arrow.empty()) return;
    theme::paint(on, theme::part::arrow_down, item.enabled && !enabled ? theme::state::normal : how, arrow);
    if (how & theme::state::hot) {
        const int x = arrow.left == item.place.left ? arrow.right : arrow.left;
        on.line({x, arrow.top + 4}, {x, arrow.bottom - 5}, draw::pen(theme::colours().line));
    }
}

namespace {

void paint_group(draw::painter& on, ToolBarSet& set, ToolBarGroup& group) {
    const tool_side side = group.bar->side;
    const bool upright = is_upright(side);
    const draw::rectangle& place = group.place;
    if (group.colours) on.fill(place, group.colours->background);
    if (side != tool_side::floating && user_may_arrange(set.session)) {
        constexpr int from = 3, width = 6, inset = 4;
        const int left = is_mirrored(set) ? place.right - from - width : place.left + from;
        theme::paint(on, theme::part::tool_grip, theme::state::normal,
                     upright ? draw::rectangle{place.left + inset, place.top + from, place.right - inset,
                                               place.top + from + width}
                             : draw::rectangle{left, place.top + inset, left + width, place.bottom - inset});
    }
    draw::rectangle before;
    for (const fn_toolitem& item : group.items) {
        if (!item.stands_in_bar() || item.place.empty()) continue;
        const draw::rectangle& at = item.place;
        const bool same_line = upright || before.top == at.top;
        if (item.space && !set.metrics.labels && !before.empty() && same_line)
            theme::paint(on, theme::part::tool_separator, theme::state::normal,
                         upright ? draw::rectangle{at.left, before.bottom, at.right, at.top}
                                 : draw::rectangle{std::min(before.right, at.right), at.top,
                                                   std::max(before.left, at.left), at.bottom});
        if (!item.control || upright) paint_button(on, set, group, item);
        before = at;
    }
    for (const int x : {-2, 2})
        if (!group.more.empty())
            theme::paint(on, is_mirrored(set) ? theme::part::arrow_left : theme::part::arrow_right,
                         theme::state::normal, group.more.moved(x, 0));
}

}  // namespace

void paint_label(draw::painter& on, const tool_metrics& metrics, std::u16string_view label,
                 const draw::rectangle& face, draw::colour colour) {
    if (!metrics.labels) return;
    on.write({face.left + 1, face.top + metrics.picture.y + metrics.picture_size.height, face.right - 1,
              face.bottom},
             label, *metrics.labels, colour,
             {.across = draw::align::centre,
              .down = draw::level::middle,
              .single = true,
              .too_long = draw::shorten::end});
}

draw::rectangle arrow_of(const fn_toolitem& item, const tool_metrics& metrics, bool mirrored) {
    if (!item.drops || item.place.width() <= metrics.face.width) return {};
    draw::rectangle arrow = item.place;
    (mirrored ? arrow.right : arrow.left) =
        mirrored ? arrow.left + tool_metrics::arrow : arrow.right - tool_metrics::arrow;
    return arrow;
}

void paint_bars(ToolBarSet& set, HWND bar, draw::painter& on) {
    RECT inside{};
    GetClientRect(bar, &inside);
    const draw::rectangle whole{0, 0, inside.right, inside.bottom};
    theme::paint(on, theme::part::tool_bar, theme::state::normal, whole);
    const std::vector<ToolBarGroup*> groups = set.shown_in(bar);
    if (groups.empty()) return;
    if (const auto& own = groups.front()->colours) on.fill(whole, own->background);
    // A thin line separates the toolbars from the window's content.
    const draw::colour line = theme::colours().light_line;
    switch (groups.front()->bar->side) {
        case tool_side::left: on.fill({whole.right - 1, 0, whole.right, whole.bottom}, line); break;
        case tool_side::top: on.fill({0, whole.bottom - 1, whole.right, whole.bottom}, line); break;
        case tool_side::right: on.fill({0, 0, 1, whole.bottom}, line); break;
        case tool_side::bottom: on.fill({0, 0, whole.right, 1}, line); break;
        case tool_side::floating: break;
    }
    for (ToolBarGroup* each : groups) paint_group(on, set, *each);
}

}  // namespace toolbars
