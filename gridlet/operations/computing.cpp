// Sorting, filtering and searching rows, and choosing the current row and column.
#include "gridlet/view/viewcontrol.h"
#include "object.h"
#include "win/cause.h"

namespace gridlet {

namespace {

std::int32_t told(bool is_done) { return is_done ? answer::done : answer::failed; }

std::u16string mistakes_in(std::u16string_view condition, const scope& names) {
    quillon::report mistakes;
    (void)analyser(names, mistakes).analyse_condition(condition, 1);  // fails again, for its messages
    return text_of(mistakes, false);
}

}  // namespace

template <typename Work>
std::int32_t object::arrange(const Work& work) {
    if (!is_movable()) return answer::failed;
    const bool is_done = compute(work);
    if (has_ended()) return answer::failed;
    keep_current_row();
    return told(is_done);
}

std::int32_t object::apply_sort() {
    return arrange([](gridlet::calculator& by) { return by.sort(); });
}

// When a timer filters, the rows in which users are stay visible.
std::int32_t object::apply_filter() {
    return arrange([this](gridlet::calculator& by) {
        const bool is_done = by.filter();
        if (win::cause()) return is_done;
        for (const auto& each : users()) rows().show_again(rows().find(each->user_row()));
        return is_done;
    });
}

// Typed texts are accepted first, since their rows may get hidden. While a script of `itemchange` is asked,
// it may still sort and filter.
std::int32_t object::sort() { return gridlet_refusing_text() ? answer::refused : tell_row(apply_sort()); }
std::int32_t object::filter() { return gridlet_refusing_text() ? answer::refused : tell_row(apply_filter()); }

std::int32_t object::set_sort(std::u16string_view fields) {
    if (!is_movable()) return answer::failed;
    const bool is_done = compute([&](gridlet::calculator& by) { return by.set_sort(fields); });
    if (!is_done)
        edited_.tell(u"Rows can't be sorted by \"" + std::u16string(fields) +
                     u"\": name columns, each with asc or desc behind it, and commas between them");
    return told(is_done);
}

std::int32_t object::set_filter(std::u16string_view given) {
    if (!is_movable()) return answer::failed;
    const std::u16string condition = with_named_line_ends(given);
    const bool is_done = compute([&](gridlet::calculator& by) { return by.set_filter(condition); });
    if (!is_done) edited_.tell(mistakes_in(condition, {definition_, &host_, is_from_outside_, false, true}));
    return told(is_done);
}

std::int32_t object::find(std::u16string_view given, std::int32_t first, std::int32_t last,
                          std::optional<std::int32_t> in) {
    const std::u16string condition = with_named_line_ends(given);
    const auto of = static_cast<buffer>(std::clamp(in.value_or(0), 0, 2));
    if (!is_movable()) return answer::failed;
    const std::int32_t found =
        compute([&](gridlet::calculator& by) { return by.find(condition, first, last, of); });
    if (found < 0 && !has_ended())
        edited_.tell(mistakes_in(condition, {definition_, &host_, is_from_outside_, true, true}));
    return found;
}

std::int32_t object::find_group_change(std::int32_t row, std::int32_t level) {
    if (!is_movable()) return answer::failed;
    return compute([&](gridlet::calculator& by) { return by.find_group_change(row, level); });
}

// Does nothing, since groups are found anew whenever rows have changed.
std::int32_t object::group_calc() { return answer::done; }

// Finds the next empty item of a required column, from the given row and column on. Returns row 0 for none.
std::int32_t object::find_required(buffer in, std::int32_t& row, std::int32_t& column, std::u16string& name,
                                   std::int32_t only_written) {
    const auto count = static_cast<std::int32_t>(rows().count(in));
    for (row = std::max(row, 1), column = std::max(column, 1); row <= count; ++row, column = 1) {
        const rows::row at = find_row(row, in);
        const status its_status = rows().status_of(at);
        if (only_written && (its_status == status::unchanged || its_status == status::new_)) continue;
        for (; static_cast<std::size_t>(column) <= stored_; ++column) {
            const element& each = *find_column({column});
            const value item = rows().get(at, static_cast<std::size_t>(column) - 1);
            if (!each.is(property::required) ||
                !(item.is_null || (item.type == type::text && item.text.empty())))
                continue;
            name = each.name;
            return answer::done;
        }
    }
    row = column = 0;
    name.clear();
    return answer::done;
}

std::int32_t object::get_row() { return row_; }
std::int32_t object::get_column() { return column_; }
std::u16string object::get_column_name() {
    const element* current = find_column({column_});
    return current ? current->name : u"";
}

// Scripts that run here may refuse the step, and may move or delete the row.
std::int32_t object::set_row(std::int32_t row) {
    if (find_row(row) == rows::none) return answer::not_there;
    if (row == row_) return answer::done;
    // The step leads to this record, also when a script moves it.
    const std::int32_t id = get_row_id(row, 0);
    const auto follow = [&] {
        if (!has_ended() && get_row_id(row, 0) != id) row = get_row_from_id(id, 0);
        return !has_ended() && row;
    };
    if (lead_to_refused(edited_.accept()) < 0) return answer::refused;
    if (!follow()) return answer::failed;
    if (notify(event::rowchanging, {number_value(row_), number_value(row)})) return answer::refused;
    if (!follow()) return answer::failed;
    row_ = row;
    current_ = static_cast<std::uint32_t>(id);
    lead_on();
    return tell_row(answer::done);
}

std::int32_t object::tell_row(std::int32_t answer) {
    const rows::row current = find_row(row_);
    const std::uint32_t id = current == rows::none ? 0 : rows().id_of(current);
    if (std::exchange(told_row_, id) == id || !id) return answer;
    const std::int32_t outer = std::exchange(telling_row_, row_);
    notify(event::rowchange, {number_value(row_)});
    telling_row_ = outer;
    return answer;
}

std::int32_t object::set_column(column_place column) {
    const element* chosen = find_column(column);
    if (!chosen) return answer::not_there;
    with_view([](view_control& view) { view.note_chosen_item(); });
    if (column.number == column_) return answer::done;
    const std::u16string name = chosen->name;
    if (lead_to_refused(edited_.accept()) < 0) return answer::refused;
    if (has_ended() || !find_column(column)) return answer::failed;
    column_ = column.number;
    lead_on();
    notify(event::itemfocuschanged, {number_value(row_), text_value(name)});
    return answer::done;
}

}  // namespace gridlet
