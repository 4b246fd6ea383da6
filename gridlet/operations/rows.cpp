// Inserting, deleting, moving, copying and marking rows, and their statuses.
#include "object.h"
#include "win/cause.h"

namespace gridlet {

namespace {

bool is_modified(status each) { return each == status::changed || each == status::new_changed; }

std::int32_t number_of(std::size_t count) { return static_cast<std::int32_t>(count); }

// The rows as a range that counts from 0; none when one of them does not exist.
struct range {
    std::size_t first, count;
};
std::optional<range> find_range(const rows& in, buffer of, std::int32_t first, std::int32_t last) {
    if (first < 1 || last < first || static_cast<std::size_t>(last) > in.count(of)) return {};
    return range{static_cast<std::size_t>(first) - 1, static_cast<std::size_t>(last) - first + 1};
}

// Where to insert rows before `row`. For 0 and numbers beyond the end, this is behind the last row.
std::size_t place_before(const rows& in, buffer of, std::int32_t row) {
    const std::size_t count = in.count(of);
    return row < 1 ? count : std::min<std::size_t>(static_cast<std::size_t>(row) - 1, count);
}

bool copy_rows(const rows& from, std::span<const rows::row> copied, rows& to, buffer target,
               std::size_t before, std::span<const std::size_t> places) {
    for (std::size_t i = 0; i < copied.size(); ++i)
        if (!to.copy(from, copied[i], target, before + i, places)) {
            to.discard(target, before, i);
            return false;
        }
    return true;
}

}  // namespace

std::int32_t object::row_count() { return number_of(rows().count(buffer::main)); }
std::int32_t object::filtered_count() { return number_of(rows().count(buffer::filtered)); }
std::int32_t object::deleted_count() { return number_of(rows().count(buffer::deleted)); }

std::int32_t object::modified_count() {
    std::int32_t found = 0;
    for (const buffer in : {buffer::main, buffer::filtered})
        for (std::size_t i = 0; i < rows().count(in); ++i)
            found += is_modified(rows().status_of(rows().at(in, i)));
    // A row with a typed text counts as modified, also when the text was refused.
    for (const auto& each : users()) {
        const rows::row typed = rows().find(each->edited_.typed_row());
        found += typed != rows::none && !is_modified(rows().status_of(typed));
    }
    return found;
}

std::int32_t object::insert_row(std::int32_t row) {
    if (!is_movable()) return answer::failed;
    std::vector<value> begins(stored_);
    std::vector<std::u16string> texts(stored_);
    const bool is_computed = compute([&](gridlet::calculator& by) {
        for (std::size_t i = 0; i < stored_ && !has_ended(); ++i) {
            begins[i] = by.initial(columns_[i]);
            begins[i].text = texts[i] = begins[i].text;
        }
        return !has_ended();
    });
    if (!is_computed) return answer::failed;
    const std::size_t place = place_before(rows(), buffer::main, row);
    const rows::row added = rows().insert(buffer::main, place, status::new_);
    for (std::size_t i = 0; i < stored_; ++i)
        if (!begins[i].is_null &&
            !(convert(begins[i], rows().columns()[i].type().type) && rows().fill(added, i, begins[i]))) {
            rows().discard(buffer::main, place);
            return answer::failed;
        }
    keep_current_row();
    return tell_row(number_of(place + 1));
}

std::int32_t object::delete_row(std::int32_t row) {
    if (!row && win::has_run_since(lost_at_)) return answer::failed;  // a timer has removed the row
    if (!row) row = row_;
    if (find_row(row) == rows::none) return answer::not_there;
    if (!is_movable()) return answer::failed;
    const auto place = static_cast<std::size_t>(row) - 1;
    rows_leave(place, 1);
    rows().erase(buffer::main, place);
    keep_current_row();
    return tell_row(answer::done);
}

std::int32_t object::reset() {
    if (!is_movable()) return answer::failed;
    const gridlet::rows earlier = rows().set_aside();
    for (const buffer in : {buffer::main, buffer::filtered})  // rows that are retrieved again keep their ids
        if (window_) rows().note_ids(earlier, earlier.list(in), key_columns(definition_));
    selected_.clear();
    keep_current_row();
    return answer::done;
}

std::int32_t object::reset_update() {
    if (!is_movable()) return answer::failed;
    rows().reset_update();
    return answer::done;
}

std::int32_t object::rows_discard(std::int32_t first, std::int32_t last, buffer in) {
    const auto found = find_range(rows(), in, first, last);
    if (!found) return answer::not_there;
    if (!is_movable()) return answer::failed;
    if (in == buffer::main) rows_leave(found->first, found->count);
    rows().discard(in, found->first, found->count);
    keep_current_row();
    return tell_row(answer::done);
}

std::int32_t object::rows_copy(std::int32_t first, std::int32_t last, buffer in, other_gridlet target,
                               std::int32_t before, buffer to) {
    const std::shared_ptr<object> other = find_gridlet(target.number);
    const auto found = find_range(rows(), in, first, last);
    if (!found) return answer::not_there;
    if (!other || !other->has_definition() || !other->is_movable()) return answer::failed;
    std::vector<rows::row> copied;
    for (std::size_t i = 0; i < found->count; ++i) copied.push_back(rows().at(in, found->first + i));
    const std::size_t place = place_before(other->rows(), to, before);
    text_row names;
    for (const element* each : columns_of(definition_)) names.emplace_back(each->name);
    const bool is_done = copy_rows(rows(), copied, other->rows(), to, place,
                                   columns_for(columns_of(other->definition_), names));
    // A copy beside its original can't have the same generated key.
    if (is_done && other->data_ == data_) leave_to_database(to, place, copied.size());
    other->keep_current_row();
    return other->tell_row(is_done ? answer::done : answer::failed);
}

// Empties the columns of copied rows that the database generates, and marks them as unchanged, so that it
// fills them again.
void object::leave_to_database(buffer in, std::size_t first, std::size_t count) {
    for (std::size_t i = 0; i < stored_; ++i) {
        if (!definition_.elements[columns_[i]].is(property::generated)) continue;
        for (std::size_t each = first; each < first + count; ++each) {
            // Neither can fail: null fits every column, and any item can be unchanged.
            (void)rows().fill(rows().at(in, each), i, {rows().columns()[i].type().type, true});
            (void)rows().set_status(rows().at(in, each), i, status::unchanged);
        }
    }
}

void object::follow_transaction() {
    rows().bring_back_lost_changes();
    for (opened_document& each : data_->documents) each.bring_back_lost();
}

// Within shared rows, rows keep their ids and statuses. Into other Gridlets they are copied and discarded
// here.
std::int32_t object::rows_move(std::int32_t first, std::int32_t last, buffer in, other_gridlet target,
                               std::int32_t before, buffer to) {
    const std::shared_ptr<object> other = find_gridlet(target.number);
    if (!is_movable() || !other) return answer::failed;
    if (other->data_ != data_) {
        const std::int32_t copied = rows_copy(first, last, in, target, before, to);
        return copied == answer::done ? rows_discard(first, last, in) : copied;
    }
    if (in == buffer::main && to == buffer::filtered && !take_texts()) return answer::failed;
    const auto found = find_range(rows(), in, first, last);
    if (!found) return answer::not_there;
    // Rows can't come back when an update has deleted them in the table and is still to be reset.
    for (std::size_t i = 0; in == buffer::deleted && to != in && i < found->count; ++i)
        if (const rows::row each = rows().at(in, found->first + i);
            rows().is_written(each) && rows().as_passed(each) == each)
            return answer::failed;
    if (in == buffer::main && to != in) rows_leave(found->first, found->count);
    rows().move(in, found->first, found->count, to, place_before(rows(), to, before));
    keep_current_row();
    return tell_row(answer::done);
}

// Copies numbers with all places that the database has given, also where the column shows fewer: an update of
// the copy compares them with the table.
number object::copy(buffer in) {
    if (!take_texts()) return 0;
    const gridlet::number made = make_gridlet(host_);
    std::size_t row = 0;
    const auto next = [&](std::span<value> items) {
        if (row == rows().count(in)) return false;
        const rows::row copied = rows().at(in, row++);
        for (std::size_t i = 0; i < items.size(); ++i) items[i] = rows().columns()[i].get_whole(copied);
        return true;
    };
    if (find_gridlet(made)->take_result(columns(), next)) return made;
    end_gridlet(made);
    return 0;
}

std::vector<shr::db::column> object::columns() const {
    std::vector<shr::db::column> all;
    for (const element* each : columns_of(definition_)) all.push_back({each->name, each->type.type});
    return all;
}

// Defines the columns, and takes the rows of a result set as new ones.
bool object::take_result(std::span<const shr::db::column> given,
                         const std::function<bool(std::span<value>)>& next) {
    definition made;
    std::u16string mistakes;
    for (const shr::db::column& each : given) {
        if (each.type == type::blob) return false;
        made.elements.push_back({kinds::column, free_name(each.name, made), {kept_type(each.type)}});
    }
    if (!is_movable() || made.elements.empty() || !define(write(made), mistakes, {})) return false;
    bool fits = true;
    for (std::vector<value> items(given.size()); fits && next(items);) {
        const rows::row added = rows().insert(buffer::main, rows().count(buffer::main), status::new_);
        for (std::size_t i = 0; i < items.size(); ++i) fits = rows().set(added, i, items[i]) && fits;
    }
    keep_current_row();
    return fits;
}

std::int32_t object::get_row_id(std::int32_t row, std::optional<std::int32_t> in) {
    const rows::row found = find_row(row, static_cast<buffer>(std::clamp(in.value_or(0), 0, 2)));
    return found == rows::none ? 0 : static_cast<std::int32_t>(rows().id_of(found));
}

std::int32_t object::get_row_from_id(std::int32_t id, std::optional<std::int32_t> in) {
    const rows::row found = rows().find(static_cast<std::uint32_t>(id));
    if (found == rows::none) return 0;
    const auto of = static_cast<buffer>(std::clamp(in.value_or(0), 0, 2));
    for (std::size_t i = 0; i < rows().count(of); ++i)
        if (rows().at(of, i) == found) return number_of(i + 1);
    return 0;
}

// Returns the status of the row for column 0.
std::int32_t object::get_item_status(std::int32_t row, column_place column, buffer in) {
    const rows::row found = find_row(row, in);
    const auto place = stored_place(column);
    if (found == rows::none || (column.number && !place)) return answer::not_there;
    return static_cast<std::int32_t>(place ? rows().status_of(found, *place) : rows().status_of(found));
}

std::int32_t object::set_item_status(std::int32_t row, column_place column, buffer in, status wanted) {
    const rows::row found = find_row(row, in);
    const auto place = stored_place(column);
    if (found == rows::none || (column.number && !place)) return answer::not_there;
    if (rows().is_passed(found)) return answer::failed;
    if (place) return rows().set_status(found, *place, wanted) ? answer::done : answer::failed;
    rows().set_status(found, wanted);
    return answer::done;
}

std::int32_t object::get_next_modified(std::int32_t row, buffer in) {
    for (auto i = static_cast<std::size_t>(std::max(row, 0)); i < rows().count(in); ++i)
        if (is_modified(rows().status_of(rows().at(in, i)))) return number_of(i + 1);
    return 0;
}

// Marks a row, or takes the mark away; row 0 stands for all rows.
std::int32_t object::select_row(std::int32_t row, bool select) {
    if (row && find_row(row) == rows::none) return answer::not_there;
    if (!row) selected_.clear();
    looks_.rows_are_marked();
    const std::size_t first = row ? static_cast<std::size_t>(row) - 1 : 0,
                      end = row ? first + 1 : rows().count(buffer::main);
    for (std::size_t i = first; i < end; ++i) {
        const std::uint32_t id = rows().id_of(rows().at(buffer::main, i));
        if (select)
            selected_.insert(id);
        else
            selected_.erase(id);
    }
    return answer::done;
}

bool object::is_selected(std::int32_t row) {
    const rows::row found = find_row(row);
    return found != rows::none && selected_.contains(rows().id_of(found));
}

std::int32_t object::get_selected_row(std::int32_t row) {
    if (selected_.empty()) return 0;
    for (std::int32_t each = std::max(row, 0) + 1; each <= row_count(); ++each)
        if (is_selected(each)) return each;
    return 0;
}

}  // namespace gridlet
