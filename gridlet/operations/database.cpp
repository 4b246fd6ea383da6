// Retrieving and updating rows, and documents in them.
#include "gridlet/exchange/json.h"
#include "object.h"

namespace gridlet {

std::int32_t object::retrieve(std::span<const argument_values> arguments) {
    if (!is_movable()) return answer::failed;
    std::int32_t answer;
    {
        const row_lock lock(data_);
        answer = crosstab_ ? database_.retrieve(crosstab_->of, crosstab_->rows, arguments)
                           : database_.retrieve(definition_, data_->rows, arguments);
    }
    if (crosstab_ && !has_ended() && answer >= 0) answer = show_crosstab();
    if (has_ended()) return answer;
    if (answer >= 0) return show_retrieved();
    // During a failed retrieval, a script may have chosen a row that is gone now.
    keep_current_row();
    return tell_row(answer);
}

std::int32_t object::retrieve_json(std::u16string_view json, std::u16string& mistake) {
    if (!is_movable()) return answer::failed;
    rows::replacement replaced(rows());
    const std::int32_t answer = read_json(definition_, rows(), json, {.are_retrieved = true}, true, mistake);
    if (answer < 0) return answer;
    replaced.keep(key_columns(definition_));
    return show_retrieved();
}

std::int32_t object::retrieve_result(std::size_t column_count, const next_row& next) {
    gridlet::rows& into = crosstab_ ? crosstab_->rows : rows();
    if (!is_movable() || column_count != into.columns().size()) return answer::failed;
    {
        const std::shared_ptr<row_data> data = data_;
        const row_lock lock(data);  // `next` may run scripts
        rows::replacement replaced(into);
        std::vector<value> items(column_count);
        std::int32_t answer;
        while ((answer = next(items)) > 0 && !has_ended()) {
            const rows::row added = into.insert(buffer::main, into.count(buffer::main), status::unchanged);
            for (std::size_t i = 0; i < column_count; ++i)
                if (!into.fill(added, i, items[i])) return answer::failed;
        }
        if (answer < 0 || has_ended()) return answer::failed;
        replaced.keep(key_columns(definition_));
    }
    if (crosstab_ && show_crosstab() < 0) return answer::failed;
    return show_retrieved();
}

// Sorts and filters retrieved rows, and returns their number. In a window the current row stays.
std::int32_t object::show_retrieved() {
    selected_.clear();
    take_saved_documents();
    go_on_typing();
    if (!window_) current_ = 0;
    if (!find_near(current_, row_)) row_ = 0;
    const std::uint32_t before = current_;
    if (!definition_.whole[property::filter].empty()) apply_filter();
    // The first row of those that are left may not be the first one when they are sorted.
    const bool is_other = current_ != before;
    if (!definition_.groups.empty() || !definition_.whole[property::sort].empty()) apply_sort();
    if (is_other) current_ = row_ = 0;
    const std::int32_t count = row_count();
    keep_current_row();
    told_row_ = 0;
    notify(event::retrieveend, {number_value(count)});
    if (std::ranges::count(definition_.elements, kinds::graph, &element::kind))
        notify(event::graphcreate, {});
    if (row_ == telling_row_) told_row_ = current_;  // else a `rowchange` that retrieves never ends
    return tell_row(count);
}

// Replaces the statement by which rows are retrieved.
std::int32_t object::set_sql_select(std::u16string_view select) {
    if (!is_movable()) return answer::failed;
    definition_.select = select;
    if (crosstab_) crosstab_->of.select = select;
    return answer::done;
}

std::int32_t object::update(std::optional<bool> accepts, std::optional<bool> resets) {
    if (accepts.value_or(true)) {
        // A script of `itemchange` can't save while the typed text is not stored yet.
        const std::shared_ptr<object> refusing =
            edited_.is_accepting() ? find_gridlet(number_) : gridlet_refusing_text();
        if (refusing) {
            database_.refuse(refusing->edited_.refusal());
            return answer::refused;
        }
    }
    if (has_ended() || !is_movable()) return answer::failed;
    take_saved_documents();
    const row_lock lock(data_);
    const std::int32_t answer =
        database_.update(definition_, data_->rows, data_->documents, resets.value_or(true));
    if (answer == answer::done && resets.value_or(true))
        for (const auto& each : users()) each->edited_.rows_are_written();
    return answer;
}

std::int32_t object::reselect_row(std::int32_t row) {
    if (find_row(row) == rows::none) return answer::not_there;
    if (!is_movable()) return answer::failed;
    const row_lock lock(data_);
    const std::int32_t answer = database_.reselect(definition_, data_->rows, {row, buffer::main});
    if (!has_ended()) go_on_typing();
    return answer;
}

// Takes over the documents that other programs have saved. Documents whose rows have gone are closed.
void object::take_saved_documents() {
    std::erase_if(data_->documents, [&](const auto& each) { return !rows().may_come_back(each.row); });
    for (opened_document& each : data_->documents)
        if (auto saved = each.shown->take_saved()) each.now = std::move(*saved);
}

std::int32_t object::ole_activate(std::int32_t row, column_place column, std::int32_t verb) {
    return run_document(row, column, verb, nullptr);
}

std::int32_t object::run_document(std::int32_t row, column_place column, std::int32_t verb, HWND asked_by) {
    const auto run = [=](shown_document& document) {
        if (document.run(verb)) return true;
        if (asked_by) document.tell_why(asked_by);  // a script may end the document meanwhile
        return false;
    };
    const element* const of = find_column(column);
    if (find_row(row) == rows::none || !of || of->kind != kinds::document || !is_movable())
        return answer::failed;
    const std::shared_ptr<row_data> data = data_;
    const std::uint32_t id = rows().id_of(find_row(row));
    for (const opened_document& each : data->documents)
        if (each.row == id && same_name(each.column, of->name))
            return run(*each.shown) ? answer::done : answer::failed;
    opened_document made{id, of->name, {}, {}, nullptr};
    {
        const row_lock lock(data);
        const std::int32_t answer =
            database_.read_document(definition_, data->rows, {row, buffer::main}, *of, made.stored);
        if (answer != answer::done || has_ended()) return answer::failed;
    }
    made.now = made.stored;
    made.shown = host_.read_document(made.stored);
    if (!made.shown || !run(*made.shown)) return answer::failed;
    data->documents.push_back(std::move(made));
    return answer::done;
}

std::int32_t object::reset_trans_object() {
    database_.use_nothing();
    return answer::done;
}

std::int32_t object::db_cancel() {
    database_.cancel();
    return answer::done;
}

std::int32_t object::db_error_code() { return database_.error_code(); }
std::u16string object::db_error_message() { return database_.error_message(); }

// Tells at which row and buffer the last update or retrieval failed.
std::int32_t object::get_update_status(std::int32_t& row, std::int32_t& in) {
    row = database_.update_status().row;
    in = static_cast<std::int32_t>(database_.update_status().in);
    return answer::done;
}

std::u16string object::get_sql_preview() { return database_.preview(); }
std::int32_t object::set_sql_preview(std::u16string_view sql) {
    database_.set_preview(sql);
    return answer::done;
}

}  // namespace gridlet
