// The window that shows a Gridlet. Data stores have none; what leads through rows works there all the same.
#include "gridlet/view/viewcontrol.h"
#include "object.h"

namespace gridlet {

view_control* object::view() const { return window_ ? gui::control_of<view_control>(window_) : nullptr; }

void object::show_in(HWND window) {
    window_ = window;
    if (view_control* shown = view()) shown->show(find_gridlet(number_));
}

void object::note_click(std::int32_t row, std::int32_t column) {
    clicked_row_ = row;
    clicked_column_ = column;
}
std::int32_t object::get_clicked_row() { return clicked_row_; }
std::int32_t object::get_clicked_column() { return clicked_column_; }

pointed_place object::under_pointer() {
    view_control* const shown = view();
    if (!shown) return {};
    const view_control::spot where = shown->spot_under_pointer();
    if (!where.is_inside) return {};
    return {where.band.row, where.element ? where.element->of->name : std::u16string()};
}

// "amount 5", and nothing beside all elements.
std::u16string object::get_object_at_pointer() {
    const pointed_place where = under_pointer();
    return where.element.empty() ? u"" : where.element + u" " + quillon::digits(where.row);
}

std::u16string object::get_band_at_pointer() {
    view_control* const shown = view();
    if (!shown) return {};
    const view_control::spot where = shown->spot_under_pointer();
    return where.is_inside ? shown->name_of(where) + u" " + quillon::digits(where.band.row) : u"";
}

void object::mark_current_row(const row_mark& mark) {
    mark_ = mark;
    ++choice_version_;
}

void object::set_width(column_place column, std::int32_t width) {
    (void)set_property(column, property::width, quillon::digits(width));
}

// These give the row that is the current one then.
std::int32_t object::scroll_to_row(std::int32_t row) {
    const auto count = static_cast<std::int32_t>(rows().count(buffer::main));
    if (!count) return answer::failed;
    const std::int32_t is_set = set_row(std::clamp(row, 1, count));
    if (is_set < 0 || has_ended()) return std::min(is_set, answer::failed);
    if (view_control* const shown = view()) shown->reveal(row_);
    return row_;
}
std::int32_t object::scroll_next_row() { return scroll_to_row(row_ + 1); }
std::int32_t object::scroll_prior_row() { return scroll_to_row(row_ - 1); }

std::int32_t object::scroll_page(std::int32_t by) {
    view_control* const shown = view();
    return scroll_to_row(row_ + by * (shown ? shown->rows_in_page() : 1));
}
std::int32_t object::scroll_next_page() { return scroll_page(1); }
std::int32_t object::scroll_prior_page() { return scroll_page(-1); }

}  // namespace gridlet
