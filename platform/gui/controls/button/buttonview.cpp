#include "gui/controls/button/buttonview.h"

namespace gui::button {

namespace {

using draw::rectangle;
using theme::state;

constexpr int gap = 3;                          // between a mark and its text
constexpr int title_indent = 8, title_gap = 3;  // of group boxes

bool enabled(const view& v) { return !(v.how & state::disabled); }

void write(draw::painter& on, const view& v, const rectangle& area, draw::colour ink,
           const draw::text_options& options) {
    if (v.text.empty()) return;
    if (v.text_transparency <= 0) return on.write(area, v.text, *v.font, ink, options);
    const auto room = on.clip(area);
    const auto faded = on.fade(v.text_transparency);
    on.write(area, v.text, *v.font, ink, options);
}

draw::align across(const view& v, draw::align usual) {
    switch (v.style & BS_CENTER) {
        case BS_LEFT: return draw::align::left;
        case BS_RIGHT: return draw::align::right;
        case BS_CENTER: return draw::align::centre;
        default: return usual;
    }
}

draw::text_options one_line(const view& v, draw::align usual) {
    const bool wraps = v.style & BS_MULTILINE;
    return {.across = across(v, usual),
            .down = draw::level::middle,
            .wrap = wraps,
            .single = !wraps,
            .marks = draw::ampersands::underlined,
            .too_long = draw::shorten::end,
            .right_to_left = v.right_to_left};
}

void push_button(draw::painter& on, const view& v) {
    theme::paint(on, theme::part::button, v.how, v.area);
    write(on, v, v.area.shrunk(2), theme::text_colour(theme::part::button, v.how),
          one_line(v, draw::align::centre));
}

// Paints the face of a button; a flat one at rest has only a thin frame.
void paint_face(draw::painter& on, const view& v, bool flat, bool standard = false) {
    if (!flat || v.how & (state::hot | state::pressed))
        return theme::paint(on, theme::part::button, v.how | theme::when(standard, state::standard), v.area);
    theme::paint(on, theme::part::group_frame, v.how, v.area);
}

void flat_button(draw::painter& on, const view& v) {
    paint_face(on, v, true);
    write(on, v, v.area.shrunk(2), theme::text_colour(theme::part::button, v.how),
          one_line(v, draw::align::centre));
}

void paint_edge(draw::painter& on, const rectangle& area, edge which) {
    if (which != edge::none)
        on.edge(area, which == edge::lowered ? draw::edge_kind::sunken_thin : draw::edge_kind::raised_thin,
                draw::sides::all,
                {theme::colours().window, theme::colours().face, theme::colours().shadow,
                 theme::colours().dark_shadow});
}

void marked(draw::painter& on, const view& v, theme::part mark) {
    const bool mark_right = static_cast<bool>(v.style & BS_LEFTTEXT) != v.right_to_left;
    const draw::size size = theme::size_of(mark);
    paint_edge(on, v.area, v.inner_edge);
    rectangle text = v.area, box = v.area;
    if (v.inner_edge != edge::none) text = box = v.area.shrunk(2, 0);
    if (mark_right) {
        box.left = box.right - size.width;
        text.right = box.left - gap;
    } else {
        box.right = box.left + size.width;
        text.left = box.right + gap;
    }
    theme::paint(on, mark, v.how, box);
    const draw::text_options options = one_line(v, v.right_to_left ? draw::align::right : draw::align::left);
    write(on, v, text, enabled(v) ? v.ink : theme::colours().disabled_text, options);
    if (!(v.how & state::focused) || v.text.empty()) return;
    const draw::size room = measure(*v.font, v.text, options, text.width());
    const int width = std::min(room.width, text.width()), height = std::min(room.height + 2, v.area.height());
    const int left = options.across == draw::align::right    ? text.right - width
                     : options.across == draw::align::centre ? text.left + (text.width() - width) / 2
                                                             : text.left;
    const int top = v.area.top + (v.area.height() - height) / 2;
    theme::paint(on, theme::part::focus, v.how,
                 rectangle{left - 2, top, left + width + 2, top + height} & v.area);
}

// Paints nothing but frame and title, since the group box lies over its radio buttons.
void group_box(draw::painter& on, const view& v) {
    const draw::text_options options{.marks = draw::ampersands::underlined,
                                     .too_long = draw::shorten::end,
                                     .right_to_left = v.right_to_left};
    const draw::size room = v.text.empty() ? draw::size{} : measure(*v.font, v.text, options);
    rectangle frame = v.area;
    frame.top += v.font->height() / 2;
    rectangle title;
    if (room.width) {
        const draw::align where = across(v, v.right_to_left ? draw::align::right : draw::align::left);
        const rectangle inside = v.area.shrunk(title_indent, 0);
        const int width = std::min(room.width, inside.width());
        title = {inside.left, inside.top, inside.left + width, inside.top + room.height};
        if (where == draw::align::right) title = title.moved(inside.width() - width, 0);
        if (where == draw::align::centre) title = title.moved((inside.width() - width) / 2, 0);
    }
    {
        draw::region line(v.area);
        if (!title.empty()) line.subtract(title.shrunk(-title_gap, 0));
        const auto beside = on.clip(line);
        if (v.inner_edge == edge::none)
            theme::paint(on, theme::part::group_frame, v.how, frame);
        else
            paint_edge(on, frame, v.inner_edge);
    }
    if (title.empty()) return;
    on.fill(title.shrunk(-title_gap, 0), v.ground);
    write(on, v, title, enabled(v) ? v.ink : theme::colours().disabled_text, options);
}

void paint_label(draw::painter& on, const view& v, const label& how) {
    paint_edge(on, v.area, v.inner_edge);
    const draw::text_options options{.across = how.across,
                                     .wrap = true,
                                     .marks = draw::ampersands::underlined,
                                     .too_long = draw::shorten::end,
                                     .right_to_left = v.right_to_left};
    if (how.embossed && !enabled(v)) {
        write(on, v, v.area.moved(1, 1), theme::colours().window, options);
        write(on, v, v.area, theme::colours().shadow, options);
    } else {
        write(on, v, v.area, v.ink, options);
    }
    if (how.focus_frame && v.how & state::focused)
        theme::paint(on, theme::part::focus, state::normal, v.area.shrunk(1));
}

void paint_image(draw::painter& on, const view& v, const image& how) {
    if (how.picture) {
        draw::picture_options options;
        if (!how.original_size) options.area = v.area.area();
        options.grey = how.greyed;
        options.frame = v.frame;
        on.put(v.area.corner(), *how.picture, options);
    } else {
        on.shape(draw::shape_kind::rectangle, v.area,
                 draw::pen(theme::colours().dark_shadow, 1, draw::line_style::dot), {});
    }
    if (how.inverted) on.invert(v.area);
    if (how.focus_frame && v.how & state::focused)
        theme::paint(on, theme::part::focus, state::normal, v.area.shrunk(1));
}

void paint_drawing(draw::painter& on, const view& v, const drawing& how) {
    how.paint(on, v.area);
    if (how.focus_frame && v.how & state::focused)
        theme::paint(on, theme::part::focus, state::normal, v.area.shrunk(1));
}

struct places {
    rectangle picture, text;
};

// Returns where picture and text go. A program's picture fills the button, behind the text. One of our own
// drawings stands above the text in a high button, below a text that is at the top, and else beside it.
places share(const view& v, const picture_button& how, const draw::text_options& options,
             const rectangle& content) {
    const draw::picture* const picture = shown_picture(how, enabled(v));
    const rectangle text = content.shrunk(2);
    if (picture && how.original_size && v.text.empty()) {
        const draw::size own = picture->area();
        return {content.moved(std::max(0, (content.width() - own.width) / 2),
                              std::max(0, (content.height() - own.height) / 2)),
                text};
    }
    if (!picture || !picture->is_drawn() || how.original_size || v.text.empty()) return {content, text};
    const int line = measure(*v.font, v.text, options, text.width()).height + 2;
    places parts{content, text};
    if (how.down == picture_button::lines::top) {
        parts.picture.top = std::min(text.top + line, content.bottom);
    } else if (content.height() > 2 * line) {
        parts.text.top = parts.picture.bottom = std::max(text.bottom - line, content.top);
    } else {
        const int side = std::min(content.height(), content.width());
        parts.picture.right = content.left + side;
        if (v.right_to_left)
            parts.text.right -= side + gap;
        else
            parts.text.left += side + gap;
        const int free = std::max(0, parts.text.width() - measure(*v.font, v.text, options).width);
        const int before = options.across == draw::align::left     ? 0
                           : options.across == draw::align::centre ? free / 2
                                                                   : free;
        parts.picture =
            parts.picture.moved(v.right_to_left ? content.width() - side - (free - before) : before, 0);
    }
    return parts;
}

// Paints the face. A background colour that the program has set fills it up to the frame.
void paint_ground(draw::painter& on, const view& v, const picture_button& how) {
    theme::palette colours = theme::colours();
    if (how.ground)
        colours.button = colours.button_hot = colours.button_pressed = colours.button_disabled = *how.ground;
    const theme::with_colours its_own(&colours);
    paint_face(on, v, how.flat && !how.ground, how.standard);
}

void paint_picture_button(draw::painter& on, const view& v, const picture_button& how) {
    paint_ground(on, v, how);
    const int sunk = v.how & state::pressed ? 1 : 0;
    const rectangle content = v.area.shrunk(picture_margin).moved(sunk, sunk);
    const auto inside = on.clip(content);
    using lines = picture_button::lines;
    draw::text_options options;
    options.across = how.across;
    options.wrap = how.down == lines::several;
    options.single = !options.wrap;
    options.down = how.down == lines::middle   ? draw::level::middle
                   : how.down == lines::bottom ? draw::level::bottom
                                               : draw::level::top;
    options.marks = draw::ampersands::underlined;
    options.too_long = draw::shorten::end;
    options.right_to_left = v.right_to_left;
    const places parts = share(v, how, options, content);
    if (const draw::picture* picture = shown_picture(how, enabled(v))) {
        draw::picture_options look;
        if (!how.original_size) look.area = parts.picture.area();
        const bool is_faded = !enabled(v) && !how.disabled_picture;
        look.grey = how.greyed || is_faded;
        look.transparency = is_faded ? 50 : 0;
        look.frame = v.frame;
        on.put(parts.picture.corner(), *picture, look);
    }
    const draw::colour usual = theme::text_colour(theme::part::button, v.how);
    write(on, v, parts.text, enabled(v) && how.text ? *how.text : usual, options);
}

struct painter_of_face {
    draw::painter& on;
    const view& v;

    void operator()(std::monostate) const {}
    void operator()(flat_face) const { flat_button(on, v); }
    void operator()(const label& how) const { paint_label(on, v, how); }
    void operator()(const image& how) const { paint_image(on, v, how); }
    void operator()(const drawing& how) const { paint_drawing(on, v, how); }
    void operator()(const picture_button& how) const { paint_picture_button(on, v, how); }
};

}  // namespace

std::uint32_t kind_of(std::uint32_t style) { return style & 0x0F; }
bool is_check_box(std::uint32_t kind) {
    return kind == BS_CHECKBOX || kind == BS_AUTOCHECKBOX || kind == BS_3STATE || kind == BS_AUTO3STATE;
}
bool is_radio_button(std::uint32_t kind) { return kind == BS_RADIOBUTTON || kind == BS_AUTORADIOBUTTON; }
bool is_push_button(std::uint32_t kind) { return kind <= BS_DEFPUSHBUTTON; }

const draw::picture* shown_picture(const face& of, bool enabled) {
    if (const auto* found = std::get_if<image>(&of)) return found->picture.get();
    const auto* const found = std::get_if<picture_button>(&of);
    if (!found) return nullptr;
    return (!enabled && found->disabled_picture ? found->disabled_picture : found->picture).get();
}

void paint(draw::painter& on, const view& v, const face& own) {
    const std::uint32_t kind = kind_of(v.style);
    if (kind == BS_OWNERDRAW)
        std::visit(painter_of_face{on, v}, own);
    else if (kind == BS_GROUPBOX)
        group_box(on, v);
    else if (is_check_box(kind))
        marked(on, v, theme::part::check_mark);
    else if (is_radio_button(kind))
        marked(on, v, theme::part::radio_mark);
    else
        push_button(on, v);
}

}  // namespace gui::button
