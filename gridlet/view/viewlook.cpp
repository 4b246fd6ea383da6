// Painting of rows, headings and items in a window.
#include "viewcontrol.h"

namespace gridlet {

namespace {

using gui::theme::part;
using gui::theme::state;

constexpr std::int32_t least_with_button = 50;  // narrower items show no button

}  // namespace

bool view_control::is_current(const band_place& band, const element_place& element) {
    return band.kind == band_kind::detail && band.row == of_->current_row() && element.column &&
           element.column == of_->get_column() && !element.is_heading;
}

state view_control::state_of_row(const band_place& band) {
    const bool is_row = band.kind == band_kind::detail && of_->is_selected(band.row);
    const bool is_group =
        band.kind == band_kind::header && band.level && of_->groups().is_chosen(band.row, band.level);
    return gui::theme::when(is_row || is_group, state::chosen) |
           gui::theme::when(!has_focus(), state::inactive) | gui::theme::when(!enabled(), state::disabled);
}

void view_control::paint_ground(draw::painter& on, const band_place& band, draw::size size) {
    const draw::rectangle whole = draw::rectangle::at({}, size);
    const definition& shown = of_->shown_definition();
    const bool has_lines = shown.bands.empty() && shown.whole[property::style] != u"form";
    if (!band.level && band.kind == band_kind::header && has_lines)
        return gui::theme::paint(on, part::header, state::normal, {-2, 0, size.width + 2, size.height});
    const bool is_current_row = band.kind == band_kind::detail
                                    ? band.row == of_->current_row()
                                    : band.kind == band_kind::header && !band.is_open &&
                                          shown_band_of(of_->current_row()).top == band.top;
    const row_mark& mark = of_->looks().mark();
    const bool is_marked = is_current_row && mark.kind == row_mark::usual && has_lines;
    gui::theme::paint(on, part::row, state_of_row(band) | gui::theme::when(is_marked, state::hot), whole);
    if (has_lines)
        gui::theme::paint(on, part::grid_line, state::normal, {0, size.height - 1, size.width, size.height});
    if (is_current_row && mark.kind == row_mark::frame)
        gui::theme::paint(on, part::focus, state_of_row(band), whole);
    if (is_current_row && mark.kind == row_mark::picture && mark.shown)
        on.put(of_->layout().turned(draw::rectangle::at({mark.x, mark.y}, mark.shown->area())).corner(),
               *mark.shown);
    if (band.kind != band_kind::header || !band.level || shown.whole[property::style] != u"tree") return;
    gui::theme::paint(
        on, band.is_open ? part::tree_open : part::tree_closed,
        state_of_row(band) | gui::theme::when(reads_from_right(), state::mirrored),
        of_->layout().turned({(band.level - 1) * tree_indent, 0, band.level * tree_indent, size.height}));
}

void view_control::paint_heading(draw::painter& on, const element_place& element, std::u16string_view text) {
    const bool is_hot = hot_heading_ == element.column;
    const bool is_held = held_.what == held_part::heading && held_.column == element.column;
    const state how = gui::theme::when(is_hot, state::hot) | gui::theme::when(is_held, state::pressed) |
                      gui::theme::when(!enabled(), state::disabled);
    gui::theme::paint(on, part::header, how, element.area);
    on.write(element.area.shrunk(element.margin, 0), text, *draw::find_font(element.font),
             gui::theme::text_colour(part::header, how), in_middle(element.align, element.from_right));
}

void view_control::paint_button(draw::painter& on, const band_place& band, const element_place& element,
                                std::u16string_view text) {
    const bool is_held =
        held_.what == held_part::button && held_.row == band.row && held_.name == element.of->name;
    const state how =
        gui::theme::when(!enabled(), state::disabled) | gui::theme::when(is_held, state::pressed);
    gui::theme::paint(on, part::button, how, element.area);
    on.write(element.area, text, *draw::find_font(element.font), gui::theme::text_colour(part::button, how),
             in_middle(draw::align::centre, element.from_right));
}

bool view_control::paint_part(draw::painter& on, const band_place& band, const element_place& element,
                              std::u16string_view text) {
    const bool is_heading = element.is_heading && band.kind == band_kind::header;
    const bool is_button = !element.is_heading && element.of->kind == kinds::button;
    if (is_heading) paint_heading(on, element, text);
    if (is_button) paint_button(on, band, element, text);
    return is_heading || is_button;
}

void view_control::paint_frame(draw::painter& on, const band_place& band, const element_place& element) {
    if (band.kind != band_kind::detail || !element.column) return;
    const item_kind& kind = kind_of(*element.of, of_->type_of({element.column}).value_or(type::text));
    const bool edits = can_edit(element), is_now = is_current(band, element) && has_focus();
    const bool is_field = edits && of_->shown_definition().whole[property::style] == u"form" &&
                          kind.changes != item_kind::change::by_press;
    const state how = gui::theme::when(!enabled(), state::disabled);
    if (is_field) gui::theme::paint(on, part::field, how, element.area);
    if (is_now) gui::theme::paint(on, part::focus, state_of_row(band), element.framed(band.height));
    constexpr std::int32_t button = 18;
    draw::rectangle end = element.area;
    (element.from_right ? end.right : end.left) = element.from_right ? end.left + button : end.right - button;
    if (edits && (is_now || is_field) && has_button(kind) && element.area.width() > least_with_button)
        gui::theme::paint(on, part::drop_button, how, end);
}

// Paints the notice about a refused text below the item, or above it when there is no space.
void view_control::paint_refusal(draw::painter& on) {
    noticed_ = {};
    const std::u16string reason = notice();
    const auto item = item_of(of_->get_column());
    if (reason.empty() || !item) return;
    constexpr std::int32_t margin = 8, bar = 3;
    const draw::font& font = *gui::theme::usual_font();
    const draw::rectangle place = editor_ ? editor_.area() : place_of_item(of_->current_row(), *item);
    const gui::theme::palette& colours = gui::theme::colours();
    on.shape(draw::shape_kind::rectangle, {place.left - 1, place.top - 1, place.right + 1, place.bottom + 1},
             draw::pen(colours.close), {});
    const draw::text_options options{.wrap = true};
    const std::int32_t widest = std::min(360, area().width() - 2 * margin - bar);
    const draw::size needed = draw::measure(font, reason, options, widest);
    const draw::size whole{needed.width + 2 * margin + bar, needed.height + margin};
    const std::int32_t left = std::clamp(place.left, 0, std::max(area().width() - whole.width, 0));
    const bool is_below = place.bottom + 2 + whole.height <= area().height();
    const draw::rectangle box =
        draw::rectangle::at({left, is_below ? place.bottom + 2 : place.top - 2 - whole.height}, whole);
    noticed_ = box;
    gui::theme::paint(on, part::tip, state::normal, box);
    on.fill({box.left, box.top, box.left + bar, box.bottom}, colours.close);
    on.write({box.left + bar + margin, box.top + margin / 2, box.right, box.bottom}, reason, font,
             colours.on_tip, options);
}

void view_control::paint_on_letter(draw::painter& on) {
    if (is_lost()) return;
    const std::shared_ptr<object> held = of_;
    const auto item = item_of(held->get_column());
    if (item && held->current_row() && has_focus())
        gui::theme::paint(on, part::focus, gui::theme::when(!enabled(), state::disabled),
                          place_of_item(held->current_row(), *item));
    paint_refusal(on);
}

// A form has the background of its window.
draw::colour view_control::ground() {
    if (is_lost()) return gui::theme::colours().window;
    const element& whole = of_->shown_definition().whole;
    const std::int32_t wanted = number_of(whole, property::background, -1);
    if (wanted >= 0) return draw::colour::of_number(static_cast<std::uint32_t>(wanted));
    return whole[property::style] == u"form" ? its_look().background : gui::theme::colours().window;
}

void view_control::note_shown() {
    shown_.clear();
    for (const band_place& each : of_->layout().bands(down_, down_ + rows_area().height()))
        if (each.kind == band_kind::detail)
            shown_.push_back({of_->get_row_id(each.row, 0), corner_of(each), each.height});
}

void view_control::paint(draw::painter& on) {
    on.fill(on.clipped(), ground());
    if (is_lost() || letter_) return;
    const std::shared_ptr<object> held = of_;
    note_shown();
    layout& shown = held->layout();
    const draw::rectangle room = rows_area(), whole = area();
    const std::int32_t left = left_of_bands(), width = std::max(shown.width(), whole.width() - left);
    const auto paint_band = [&](const band_place& band, std::int32_t top) {
        const auto moved = on.move_origin({left, top});
        if (band.height && !is_lost()) shown.paint(on, band, width, this);
    };
    {
        const auto inside = on.clip(room);
        const draw::rectangle seen = on.clipped();
        if (!seen.empty())
            for (const band_place& each :
                 shown.bands(down_ + seen.top - room.top, down_ + seen.bottom - room.top))
                paint_band(each, static_cast<std::int32_t>(each.top - down_) + room.top);
    }
    if (is_lost()) return;
    paint_band(shown.fixed_band(band_kind::header), 0);
    paint_band(shown.fixed_band(band_kind::footer), room.bottom);
    if (!is_lost()) paint_refusal(on);
    if (!is_lost() && shown.has_cut()) views_look_again();
}

}  // namespace gridlet
