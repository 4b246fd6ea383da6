// Draws the parts. Each family has a function; parts that differ only in colour or mark share one.
#include "gui/theme/theme.h"

#include <algorithm>

#include "gui/theme/strokes.h"

namespace gui::theme {

namespace {

using draw::pen;
using draw::rectangle;

struct job {
    draw::painter& on;
    const palette& c;
    part what;
    state how;
    rectangle area;

    bool is(state any) const { return how & any; }
    bool upright() const { return area.height() > area.width(); }
};

// Returns the background of a part that can be pressed.
draw::colour pressable(const job& j) {
    if (j.is(state::disabled)) return j.c.button_disabled;
    if (j.is(state::pressed)) return j.c.button_pressed;
    return j.is(state::hot) ? j.c.button_hot : j.c.button;
}

void button(const job& j) {
    const bool enabled = !j.is(state::disabled);
    const draw::colour line = !enabled                                 ? j.c.light_line
                              : j.is(state::standard | state::focused) ? j.c.accent
                              : j.is(state::hot | state::pressed)      ? mix(j.c.line, j.c.accent, 60)
                                                                       : j.c.line;
    box(j.on, j.area, pen(line, enabled && j.is(state::focused) ? 2 : 1), pressable(j));
}

// Draws a background only under the pointer, or while the part is on.
void flat(const job& j, const rectangle& area) {
    if (j.is(state::disabled)) return;
    if (j.is(state::checked | state::chosen))
        box(j.on, area, pen(mix(j.c.line, j.c.accent, 60)), j.c.button_pressed);
    else if (j.is(state::pressed))
        box(j.on, area, {}, j.c.button_pressed);
    else if (j.is(state::mixed))
        box(j.on, area, pen(mix(j.c.line, j.c.accent, 60)),
            j.is(state::hot) ? draw::brush(j.c.hot) : draw::brush());
    else if (j.is(state::hot))
        box(j.on, area, {}, j.c.hot);
}

struct mark_colours {
    draw::colour line, ground, sign;
};
mark_colours of_mark(const job& j) {
    const bool on = j.is(state::checked | state::mixed);
    if (j.is(state::disabled))
        return on ? mark_colours{j.c.thumb, j.c.thumb, j.c.on_accent}
                  : mark_colours{j.c.thumb, j.c.button_disabled, j.c.thumb};
    if (on) {
        const draw::colour ground = j.is(state::pressed) ? j.c.accent_pressed
                                    : j.is(state::hot)   ? j.c.accent_hot
                                                         : j.c.accent;
        return {ground, ground, j.c.on_accent};
    }
    return {j.is(state::hot | state::pressed) ? j.c.accent : j.c.mark_line,
            j.is(state::pressed) ? j.c.button_pressed : j.c.window, j.c.accent};
}

void check_mark(const job& j) {
    const rectangle at = middle_of(j.area, size_of(part::check_mark));
    const mark_colours c = of_mark(j);
    box(j.on, at, pen(c.line), c.ground, {3, 3});
    if (j.is(state::mixed))
        j.on.fill({at.left + 4, at.top + 6, at.right - 4, at.top + 8}, c.sign);
    else if (j.is(state::checked))
        tick(j.on, at, c.sign);
}

void radio_mark(const job& j) {
    const rectangle at = middle_of(j.area, size_of(part::radio_mark));
    const mark_colours c = of_mark(j);
    j.on.shape(draw::shape_kind::oval, at, pen(c.line), c.ground);
    if (j.is(state::checked | state::mixed)) j.on.shape(draw::shape_kind::oval, at.shrunk(4), {}, c.sign);
}

pen field_line(const job& j) {
    if (j.is(state::disabled)) return pen(j.c.light_line);
    if (j.is(state::focused)) return pen(j.c.accent, 2);
    return pen(j.is(state::hot) ? j.c.mark_line : j.c.field_line);
}

void arrow_button(const job& j, towards where) {
    flat(j, j.area.shrunk(2));
    arrow(j.on, j.area, where, j.is(state::disabled) ? j.c.thumb : j.c.quiet_text);
}

void scroll_arrow(const job& j, towards where) {
    j.on.fill(j.area, j.c.track);
    if (j.is(state::hot | state::pressed) && !j.is(state::disabled))
        box(j.on, j.area.shrunk(2), {}, j.is(state::pressed) ? j.c.thumb : j.c.line, {3, 3});
    arrow(j.on, j.area, where, j.is(state::disabled) ? j.c.thumb : j.c.quiet_text);
}

// Darker than other parts that are dragged, since the track has no line around it.
void scroll_thumb(const job& j) {
    const int more = j.is(state::disabled) ? 0 : j.is(state::hot | state::pressed) ? 60 : 40;
    const rectangle pill = j.upright() ? j.area.shrunk(4, 1) : j.area.shrunk(1, 4);
    box(j.on, pill, {}, j.is(state::focused) ? j.c.accent : mix(j.c.thumb, j.c.text, more));
}

void row(const job& j) {
    if (j.is(state::chosen))
        j.on.fill(j.area, j.is(state::inactive | state::disabled) ? j.c.chosen_inactive : j.c.accent);
    else if (j.is(state::hot) && !j.is(state::disabled))
        j.on.fill(j.area, j.c.hot);
}

// Draws a line that is one pixel thick at any scale, along the upper or left edge of the area.
void thin_line(const job& j, const rectangle& a, draw::colour ink) {
    const auto inside = j.on.clip(a);
    const bool upright = a.height() > a.width();
    j.on.line(a.corner(), {upright ? a.left : a.right, upright ? a.bottom : a.top}, pen(ink));
}

void header(const job& j) {
    const rectangle& a = j.area;
    j.on.fill(a, j.is(state::pressed) ? j.c.button_pressed : j.is(state::hot) ? j.c.hot : j.c.face);
    thin_line(j, {a.left, a.bottom - 1, a.right, a.bottom}, j.c.line);
    const int edge = j.is(state::mirrored) ? a.left : a.right - 1;
    thin_line(j, {edge, a.top + 4, edge + 1, a.bottom - 5}, j.c.line);
}

void dotted(const job& j) {
    const rectangle& a = j.area;
    const pen line(j.c.thumb, 1, draw::line_style::dot);
    const int x = a.left + a.width() / 2, y = a.top + a.height() / 2;
    if (j.upright())
        j.on.line({x, a.top}, {x, a.bottom - 1}, line);
    else
        j.on.line({a.left, y}, {a.right - 1, y}, line);
}

void day(const job& j) {
    const draw::colour chosen = j.is(state::inactive) ? j.c.chosen_inactive : j.c.accent;
    const rectangle at = j.area.shrunk(1);
    const pen today = j.is(state::standard) ? pen(j.c.accent) : pen();
    if (j.is(state::chosen))
        box(j.on, at, today, chosen);
    else if (j.is(state::hot))
        box(j.on, at, today, j.c.hot);
    else if (j.is(state::standard))
        box(j.on, at, today, {});
}

void tab(const job& j) {
    const bool chosen = j.is(state::chosen);
    const rectangle& a = j.area;
    if (!chosen) {
        const bool across = j.what == part::tab_top || j.what == part::tab_bottom;
        flat(j, across ? a.shrunk(2, 3) : a.shrunk(3, 2));
        return;
    }
    // The tab's background covers the line of the page, and its round corners there are cut off.
    constexpr int hidden = 6, bar = 2;
    rectangle whole = a, mark = a;
    switch (j.what) {
        case part::tab_top:
            whole.bottom += hidden;
            mark.bottom = a.top + bar;
            break;
        case part::tab_bottom:
            whole.top -= hidden;
            mark.top = a.bottom - bar;
            break;
        case part::tab_left:
            whole.right += hidden;
            mark.right = a.left + bar;
            break;
        default:
            whole.left -= hidden;
            mark.left = a.right - bar;
            break;
    }
    const auto inside = j.on.clip(a);
    box(j.on, whole, pen(j.c.line), j.c.face);
    const auto at_edge = j.on.clip(mark);
    box(j.on, whole, {}, j.is(state::disabled | state::inactive) ? j.c.thumb : j.c.accent);
}

void slider_groove(const job& j) {
    const draw::colour ground = j.what == part::slider_groove ? j.c.thumb : j.c.accent;
    const int thick = size_of(part::slider_groove).width;
    const rectangle at = j.upright() ? middle_of(j.area, {thick, j.area.height()})
                                     : middle_of(j.area, {j.area.width(), thick});
    box(j.on, at, {}, j.is(state::disabled) ? j.c.light_line : ground, {2, 2});
}

void slider_thumb(const job& j) {
    const rectangle at = middle_of(j.area, size_of(part::slider_thumb));
    const bool enabled = !j.is(state::disabled);
    j.on.shape(draw::shape_kind::oval, at,
               enabled && j.is(state::focused) ? pen(j.c.accent, 2) : pen(j.c.mark_line), j.c.button);
    j.on.shape(draw::shape_kind::oval,
               at.shrunk(j.is(state::pressed) ? 5
                         : j.is(state::hot)   ? 3
                                              : 4),
               {}, enabled ? j.c.accent : j.c.thumb);
}

// A disabled item under the pointer has only a frame.
void menu_item(const job& j) {
    if (!j.is(state::hot | state::chosen | state::pressed)) return;
    const bool is_lit = has_accent(j.what, j.how);
    box(j.on, j.area.shrunk(j.what == part::menu_item ? 2 : 1, j.what == part::menu_item ? 0 : 2),
        j.is(state::disabled) ? pen(j.c.accent) : pen(),
        is_lit                  ? j.c.accent
        : j.is(state::disabled) ? draw::transparent
                                : j.c.hot);
}

// Draws a line in the middle, across or down.
void separator(const job& j, bool across, int margin) {
    const rectangle& a = j.area;
    const int x = a.left + a.width() / 2, y = a.top + a.height() / 2;
    if (across)
        j.on.line({a.left + margin, y}, {a.right - margin - 1, y}, pen(j.c.light_line));
    else
        j.on.line({x, a.top + margin}, {x, a.bottom - margin - 1}, pen(j.c.line));
}

void grip(const job& j) {
    const rectangle at = j.upright() ? middle_of(j.area, {5, j.area.height() - 8})
                                     : middle_of(j.area, {j.area.width() - 8, 5});
    for (int x = at.left; x + 2 <= at.right; x += 3)
        for (int y = at.top; y + 2 <= at.bottom; y += 3) j.on.fill({x, y, x + 2, y + 2}, j.c.thumb);
}

void size_grip(const job& j) {
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column <= row; ++column) {
            const int x = j.area.right - 4 - 4 * column, y = j.area.bottom - 12 + 4 * row;
            j.on.fill({x, y, x + 2, y + 2}, j.c.thumb_hot);
        }
}

void caption(const job& j) {
    j.on.fill(j.area, j.c.face);
    if (j.is(state::chosen)) j.on.fill({j.area.left, j.area.top, j.area.right, j.area.top + 2}, j.c.accent);
    j.on.fill({j.area.left, j.area.bottom - 1, j.area.right, j.area.bottom}, j.c.light_line);
}

void caption_button(const job& j) {
    const bool closes = j.what == part::caption_close;
    const bool lit = j.is(state::hot | state::pressed) && !j.is(state::disabled);
    if (lit)
        box(j.on, j.area, {},
            closes                 ? (j.is(state::pressed) ? mix(j.c.close, draw::black, 15) : j.c.close)
            : j.is(state::pressed) ? j.c.thumb
                                   : j.c.light_line,
            {3, 3});
    const draw::colour ink = closes && lit                   ? j.c.on_accent
                             : j.is(state::disabled)         ? j.c.thumb
                             : j.is(state::inactive) && !lit ? j.c.quiet_text
                                                             : j.c.text;
    const rectangle at = middle_of(j.area, {10, 10});
    switch (j.what) {
        case part::caption_close: return cross(j.on, j.area, ink);
        case part::caption_minimise:
            return j.on.fill({at.left + 1, at.top + 5, at.right - 1, at.top + 6}, ink);
        case part::caption_maximise: return box(j.on, at.shrunk(1), pen(ink), {}, {1, 1});
        default:  // restore
            j.on.fill({at.left + 3, at.top + 1, at.right - 1, at.top + 2}, ink);
            j.on.fill({at.right - 2, at.top + 1, at.right - 1, at.bottom - 3}, ink);
            return box(j.on, {at.left + 1, at.top + 3, at.right - 3, at.bottom - 1}, pen(ink), {}, {1, 1});
    }
}

void draw_part(const job& j) {
    const palette& c = j.c;
    const rectangle& a = j.area;
    const draw::colour sign = has_accent(j.what, j.how) ? c.on_accent
                              : j.is(state::disabled)   ? c.thumb
                              : j.is(state::hot)        ? c.text
                                                        : c.quiet_text;
    const draw::colour mark = has_accent(j.what, j.how) ? c.on_accent
                              : j.is(state::disabled)   ? c.thumb
                                                        : c.accent;
    switch (j.what) {
        case part::face:
        case part::tool_bar:
        case part::menu_bar:
        case part::splitter:
            j.on.fill(a, j.what == part::splitter && j.is(state::hot | state::pressed) ? c.accent : c.face);
            break;
        case part::scroll_track:
        case part::scroll_corner: j.on.fill(a, c.track); break;
        case part::window: j.on.fill(a, c.window); break;
        case part::workspace: j.on.fill(a, c.workspace); break;

        case part::button: button(j); break;
        case part::flat_button:
        case part::tool_button: flat(j, a); break;
        case part::check_mark: check_mark(j); break;
        case part::radio_mark: radio_mark(j); break;
        case part::group_frame: box(j.on, a, pen(c.line), {}); break;

        case part::field_frame: box(j.on, a, field_line(j), {}); break;
        case part::thin_frame: j.on.shape(draw::shape_kind::rectangle, a, pen(c.field_line), {}); break;
        case part::field:
            paint_field(j.on, j.how, a, j.is(state::disabled | state::read_only) ? c.face : c.window);
            break;
        case part::drop_button: arrow_button(j, towards::down); break;
        case part::spin_up: arrow_button(j, towards::up); break;
        case part::spin_down: arrow_button(j, towards::down); break;
        case part::selected_text:
            j.on.fill(a, j.is(state::inactive | state::disabled) ? c.chosen_inactive : c.accent);
            break;

        case part::scroll_thumb: scroll_thumb(j); break;
        case part::scroll_up: scroll_arrow(j, towards::up); break;
        case part::scroll_down: scroll_arrow(j, towards::down); break;
        case part::scroll_left: scroll_arrow(j, towards::left); break;
        case part::scroll_right: scroll_arrow(j, towards::right); break;

        case part::row: row(j); break;
        case part::grid_line: thin_line(j, a, c.light_line); break;
        case part::header: header(j); break;
        case part::tree_line: dotted(j); break;
        case part::rubber_band: box(j.on, a, pen(c.accent), c.accent.with_alpha(40), {2, 2}); break;
        case part::day: day(j); break;

        case part::tab_top:
        case part::tab_bottom:
        case part::tab_left:
        case part::tab_right: tab(j); break;
        case part::tab_page: j.on.shape(draw::shape_kind::rectangle, a, pen(c.line), c.face); break;

        case part::progress_track: box(j.on, a, {}, c.light_line, {3, 3}); break;
        case part::progress_bar: box(j.on, a, {}, j.is(state::disabled) ? c.thumb : c.accent, {3, 3}); break;
        case part::slider_groove:
        case part::slider_range: slider_groove(j); break;
        case part::slider_thumb: slider_thumb(j); break;
        case part::slider_tick: j.on.fill(a, j.is(state::disabled) ? c.light_line : c.mark_line); break;

        case part::menu: j.on.shape(draw::shape_kind::rectangle, a, pen(c.line), c.window); break;
        case part::menu_bar_item:
        case part::menu_item: menu_item(j); break;
        case part::menu_check: tick(j.on, a, mark); break;
        case part::menu_separator: separator(j, true, 8); break;
        case part::tool_separator: separator(j, !j.upright(), 3); break;
        case part::tool_grip: grip(j); break;
        case part::status_bar:
            j.on.fill(a, c.face);
            j.on.fill({a.left, a.top, a.right, a.top + 1}, c.line);
            break;
        case part::status_field: j.on.fill({a.right - 1, a.top + 4, a.right, a.bottom - 4}, c.line); break;
        case part::size_grip: size_grip(j); break;

        case part::window_frame:
            j.on.shape(draw::shape_kind::rectangle, a, pen(c.face, 4), {});
            j.on.shape(draw::shape_kind::rectangle, a, pen(j.is(state::inactive) ? c.thumb : c.accent), {});
            break;
        case part::caption: caption(j); break;
        case part::caption_close:
        case part::caption_minimise:
        case part::caption_maximise:
        case part::caption_restore: caption_button(j); break;

        case part::tip: j.on.fill(a, c.tip); break;
        case part::focus: box(j.on, a, pen(j.is(state::chosen) ? c.on_accent : c.accent), {}, {3, 3}); break;
        case part::arrow_up:
        case part::sorted_up: arrow(j.on, a, towards::up, sign); break;
        case part::arrow_down:
        case part::tree_open:
        case part::sorted_down: arrow(j.on, a, towards::down, sign); break;
        case part::arrow_left: arrow(j.on, a, towards::left, sign); break;
        case part::tree_closed:
        case part::menu_arrow:
        case part::arrow_right:
            arrow(j.on, a, j.is(state::mirrored) ? towards::left : towards::right, sign);
            break;
    }
}

}  // namespace

void paint(draw::painter& on, part what, state how, const rectangle& area) {
    if (!area.empty()) draw_part({on, colours(), what, how, area});
}

void paint_field(draw::painter& on, state how, const rectangle& area, draw::colour ground) {
    if (!area.empty()) box(on, area, field_line({on, colours(), part::field, how, area}), ground);
}

void paint_field_frame(draw::painter& on, state how, const draw::rectangle& area, draw::colour ground) {
    if (area.empty()) return;
    draw::region frame(area);
    frame.subtract(area.shrunk(size_of(part::field_frame).width));
    const auto outside = on.clip(frame);
    paint_field(on, how, area, ground);
}

}  // namespace gui::theme
