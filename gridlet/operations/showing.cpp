// The window that shows a Gridlet. Data stores have none, but can scroll, which chooses the current row.
#include "gridlet/view/viewcontrol.h"
#include "object.h"
#include "shr/textview.h"
#include "win/cause.h"

namespace gridlet {

bool object::with_view(const std::function<void(view_control&)>& work) const {
    auto* const shown = window_ ? gui::control_of<view_control>(window_) : nullptr;
    if (shown) gui::keep_control(window_, [&] { work(*shown); });
    return shown;
}

std::int32_t object::lead_to_refused(std::int32_t answer) const {
    if (answer == answer::refused && win::cause() && IsWindowVisible(window_) && gui::has_gone_on(window_))
        with_view([](view_control& view) { view.lead_to_refused(); });
    return answer;
}

void object::show_in(HWND window) {
    window_ = window;
    with_view([this](view_control& view) { view.show(find_gridlet(number_)); });
}

HWND object::letter() const {
    HWND found = nullptr;
    with_view([&](view_control& view) { found = view.letter().window(); });
    return found;
}

// A script may have changed the letter in the window.
std::u16string object::document() const {
    std::u16string found = definition_.document;
    with_view([&](view_control& view) {
        if (const letter_window& shown = view.letter()) found = shown.document();
    });
    return found;
}

void object::note_click(std::int32_t row, std::int32_t column) {
    clicked_row_ = row;
    clicked_column_ = column;
}
std::int32_t object::get_clicked_row() { return clicked_row_; }
std::int32_t object::get_clicked_column() { return clicked_column_; }

pointed_place object::under_pointer() {
    pointed_place found;
    with_view([&](view_control& view) {
        const view_control::spot where = view.spot_under_pointer();
        if (where.is_inside) found = {where.band.row, where.element ? where.element->of->name : u""};
    });
    return found;
}

bool object::choose_under_pointer() {
    bool is_chosen = false;
    with_view([&](view_control& view) { is_chosen = view.choose(view.spot_under_pointer()); });
    return is_chosen;
}

// Returns a text such as "amount 5", or an empty one beside all elements.
std::u16string object::get_object_at_pointer() {
    const pointed_place where = under_pointer();
    return where.element.empty() ? u"" : where.element + u" " + shr::digits(where.row);
}

std::u16string object::get_band_at_pointer() {
    std::u16string found;
    with_view([&](view_control& view) {
        const view_control::spot where = view.spot_under_pointer();
        if (where.is_inside) found = view.name_of(where) + u" " + shr::digits(where.band.row);
    });
    return found;
}

void object::mark_current_row(const row_mark& mark) { looks_.mark_current_row(mark); }

void object::set_width(column_place column, std::int32_t width) {
    (void)set_property(column, property::width, shr::digits(width));  // every column has this property
}

// The functions that scroll return the number of the new current row.
std::int32_t object::scroll_to_row(std::int32_t row) {
    const auto count = static_cast<std::int32_t>(rows().count(buffer::main));
    if (!count || row == answer::not_there) return answer::failed;
    const std::int32_t there = std::clamp(row, 1, count);
    const std::int32_t is_set = set_row(there);
    if (is_set < 0 || has_ended()) return std::min(is_set, answer::failed);
    with_view([this](view_control& view) { view.reveal(row_); });
    return row_;
}
std::int32_t object::scroll_next_row() { return scroll_to_row(row_ + 1); }
std::int32_t object::scroll_prior_row() { return scroll_to_row(row_ - 1); }

std::int32_t object::scroll_page(std::int32_t by) {
    std::int32_t rows = 1;
    with_view([&](view_control& view) { rows = view.rows_in_page(); });
    return scroll_to_row(row_ + by * rows);
}
std::int32_t object::scroll_next_page() { return scroll_page(1); }
std::int32_t object::scroll_prior_page() { return scroll_page(-1); }

}  // namespace gridlet
