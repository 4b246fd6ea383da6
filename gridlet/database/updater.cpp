#include "updater.h"

#include "gridlet/definition/shown.h"

namespace gridlet {

using shr::db::outcome;

namespace {

// Joined and computed columns have an empty `source`.
bool is_in_table(const element& column) {
    const auto source = column.set.find(property::source);
    return source == column.set.end() || !source->second.empty();
}

}  // namespace

updater::updater(database_access& over, const definition& of, rows& written)
    : over_(over),
      of_(of),
      rows_(written),
      key_columns_(key_columns(of)),
      writing_(shr::db::statement::repeated(*over.in_use_)),
      reading_(shr::db::statement::repeated(*over.in_use_)) {
    for (const element* each : columns_of(of))
        columns_.push_back({sql_name(*each), each->type.type, is_in_table(*each), each->is(property::key),
                            each->is(property::generated)});
    for (std::size_t i = 0; i < columns_.size(); ++i)
        if (columns_[i].is_in_table) table_columns_.push_back(i);
    into_ = over.in_use_->database_name() + u" " + of.table + u" " + list_of(table_columns_);
}

bool updater::write(opened_documents& documents) {
    shr::db::whole_work work(*over_.in_use_);
    if (const outcome begun = work.begin(); !begun) return over_.fail(begun) > 0;
    for (opened_document& each : documents) each.bring_back_lost();
    rows_.begin_update(into_);
    over_.written_ = &work;
    over_.written_rows_ = &rows_;
    const bool is_written = write_all(documents);
    over_.written_ = nullptr;
    const outcome kept = is_written ? work.keep() : outcome{};
    if (!kept) (void)over_.fail(kept);  // runs the script of `dberror`
    over_.written_rows_ = nullptr;
    if (is_written && kept) return true;
    rows_.give_up_update();
    if (!is_written && !work.is_open() && over_.error_message_.empty())
        over_.refuse(u"A script has ended the transaction while the rows were written");
    return false;
}

// Writes documents first, while the table still has the retrieved keys. Rows that are new again, after a lost
// transaction, get theirs last.
bool updater::write_all(opened_documents& documents) {
    if (of_.table.empty()) return fail(u"The Gridlet names no table to update");
    for (const buffer in : {buffer::main, buffer::filtered})
        if (!write_documents(documents, in, false)) return false;
    for (std::size_t i = 0; i < rows_.count(buffer::deleted); ++i) {
        const rows::row row = rows_.at(buffer::deleted, i);
        if (rows_.is_done(row, into_)) continue;
        rows_.pass(row);
        if (status_of(row) >= status::new_) continue;  // a new row that was never written
        over_.status_ = {static_cast<std::int32_t>(i + 1), buffer::deleted};
        if (!erase(row)) return false;
    }
    for (const bool is_new : {false, true})
        for (const buffer in : {buffer::main, buffer::filtered})
            if (!write_buffer(in, is_new)) return false;
    for (const buffer in : {buffer::main, buffer::filtered})
        if (!write_documents(documents, in, true)) return false;
    return true;
}

bool updater::write_documents(opened_documents& documents, buffer in, bool are_new) {
    for (std::size_t i = 0; !documents.empty() && i < rows_.count(in); ++i) {
        const rows::row row = rows_.at(in, i);
        const status now = status_of(row);
        if (are_new ? now != status::new_changed : now >= status::new_) continue;
        const std::size_t before = documents_.size();
        for (opened_document& each : documents) {
            const element* const column = each.row == rows_.id_of(row) ? of_.find(each.column) : nullptr;
            if (!column || column->kind != kinds::document || !(are_new || each.has_changed())) continue;
            over_.status_ = {static_cast<std::int32_t>(i + 1), in};
            if (!write_document(row, *column, each)) return false;
            documents_.push_back(&each);
        }
        // A row whose items have changed, too, is counted when its items are written.
        changed_ += documents_.size() > before && now == status::unchanged;
    }
    return true;
}

bool updater::write_document(rows::row row, const element& column, const opened_document& written) {
    const bool is_new = status_of(row) >= status::new_;
    std::string found;
    if (!is_new && !read_document(row, column, true, found)) return false;
    if (!is_new && found != written.stored)
        return over_.fail(
                   u"Somebody else has changed the document " + label_of(column) + u" of " + name_of(row),
                   database_access::changed_by_others) > 0;
    sql made{u"update " + of_.table + u" set " + sql_name(column) + u" = ?"};
    made.parameters.push_back({type::blob});
    made.parameters.back().blob = std::as_bytes(std::span(written.now));
    if (!(is_new ? add_new_key(made, row) : add_key(made, row))) return false;
    if (const result shown = show(statement_kind::update, made, row); shown != result::written)
        return shown == result::left_out;
    const outcome done = shr::db::statement(*over_.in_use_).execute(made.text, made.parameters);
    if (!done) return over_.fail(done, made.text) > 0;
    return is_one(done.rows);
}

void updater::keep_documents(const std::shared_ptr<const shr::db::fate>& work) {
    for (opened_document* const each : documents_) {
        each->keep(work);
        if (work) rows_.keep_document(each->row, work);
    }
}

bool updater::read_document(rows::row row, const element& column, bool locks, std::string& found) {
    if (of_.table.empty()) return fail(u"The Gridlet names no table");
    shr::db::statement query(*over_.in_use_);
    value item{type::blob};
    if (!is_there(select_by_key(sql_name(column), row, locks, query, {&item, 1}), row)) return false;
    found.assign(reinterpret_cast<const char*>(item.blob.data()), item.blob.size());
    return true;
}

bool updater::write_buffer(buffer in, bool is_new) {
    for (std::size_t i = 0; i < rows_.count(in); ++i) {
        const rows::row row = rows_.at(in, i);
        if (status_of(row) != (is_new ? status::new_changed : status::changed)) continue;
        over_.status_ = {static_cast<std::int32_t>(i + 1), in};
        rows_.pass(row);
        if (!(is_new ? insert(row) : change(row))) return false;
    }
    return true;
}

// Whether the insert names this column. Null items that were not set are left to the database, and so are
// columns that the database fills, unless a script or the user has set them.
bool updater::brings(rows::row row, std::size_t column, const value& item) const {
    const auto was_set = [&] { return status_of(row, column) == status::changed; };
    if (columns_[column].is_generated) return !item.is_null && was_set();
    return !item.is_null || (!columns_[column].is_key && was_set());
}

// Whether to write null. An emptied field means that there is no value, so null is written where the column
// can't hold an empty text.
bool updater::is_nothing(std::size_t column, const value& item) {
    if (item.type != type::text || item.is_null || !item.text.empty()) return item.is_null;
    const auto [known, is_new] = take_empty_texts_.try_emplace(column);
    if (is_new) known->second = over_.in_use_->takes_empty_text(of_.table, columns_[column].sql_name);
    return !known->second;
}

std::u16string updater::insertion_of(std::span<const std::size_t> columns) const {
    if (columns.empty()) return u"insert into " + of_.table + u" default values";
    std::u16string markers;
    bool has_generated = false;
    for (const std::size_t each : columns) {
        has_generated |= columns_[each].is_generated;
        markers += markers.empty() ? u"?" : u", ?";
    }
    // PostgreSQL refuses a given value for some identity columns without these words.
    const bool overrides = has_generated && over_.in_use_->product() == u"PostgreSQL";
    return u"insert into " + of_.table + u" (" + list_of(columns) +
           (overrides ? u") overriding system value" : u")") + u" values (" + markers + u")";
}

bool updater::insert(rows::row row) {
    sql made;
    std::vector<std::size_t> brought;
    brought.reserve(table_columns_.size());
    made.parameters.reserve(table_columns_.size());
    for (const std::size_t each : table_columns_) {
        value item = rows_.get(row, each);
        if (!brings(row, each, item)) continue;
        item.is_null = is_nothing(each, item);
        brought.push_back(each);
        made.parameters.push_back(item);
    }
    // Most rows set the same columns as the row before, so the text is kept.
    if (insertion_.empty() || brought != inserted_columns_) insertion_ = insertion_of(brought);
    inserted_columns_ = std::move(brought);
    made.text = insertion_;
    if (const result shown = show(statement_kind::insert, made, row); shown != result::written)
        return shown == result::left_out;
    // An insert that a script has changed may go into a table that only has the key columns.
    if (!insert(row, made, !made.is_of_script && has_all_columns())) return false;
    ++inserted_;
    return true;
}

// Whether the table has all these columns. Some may be joined ones: not every select tells their tables.
bool updater::has_all_columns() {
    if (has_all_columns_) return *has_all_columns_;
    has_all_columns_ =
        bool(shr::db::statement(*over_.in_use_)
                 .execute(u"select " + list_of(table_columns_) + u" from " + of_.table + u" where 1 = 0"));
    return *has_all_columns_;
}

// Whether the table will hold exactly these items of a new row, so that it need not be read back. When a
// script hears `sql`, it may change the table or the row.
bool updater::are_exact(std::span<const value> items) {
    if (!inserted_ || over_.hears_(event::sql)) return false;
    if (!exact_) exact_.emplace(*over_.in_use_, of_.table, names_of(table_columns_));
    std::size_t next = 0;
    for (std::size_t i = 0; i < table_columns_.size() && next < items.size(); ++i)
        if (table_columns_[i] == inserted_columns_[next] && !exact_->keeps(i, items[next++])) return false;
    return true;
}

bool updater::insert(rows::row row, const sql& made, bool reads_all) {
    const bool is_exact = reads_all && are_exact(made.parameters);
    std::vector<std::size_t> read;
    for (const std::size_t each : table_columns_) {
        const bool is_brought = std::ranges::binary_search(inserted_columns_, each),
                   is_key = columns_[each].is_generated || columns_[each].is_key;
        if (is_brought ? reads_all && !is_exact : reads_all || is_key) read.push_back(each);
    }
    std::vector<value> items = items_for(read);
    const outcome done = writing_.insert(made.text, made.parameters, of_.table, names_of(read), items);
    if (!done) return over_.fail(done, made.text) > 0;
    if (!done.rows && !made.is_of_script && over_.in_use_->counts_rows_of(of_.table))
        return fail(u"The database has left the new row out");
    // When no row was inserted, the table may hold another row with this key.
    if (is_exact ? done.rows : !std::ranges::all_of(items, &value::is_null))
        keep_made(row, read, items);
    else
        read_written(row, is_exact ? table_columns_ : read, keys_of(row));
    return true;
}

std::vector<std::u16string> updater::names_of(std::span<const std::size_t> columns) const {
    std::vector<std::u16string> names;
    for (const std::size_t each : columns) names.push_back(columns_[each].sql_name);
    return names;
}

std::u16string updater::list_of(std::span<const std::size_t> columns) const {
    std::u16string list;
    for (const std::size_t each : columns)
        list.append(list.empty() ? u"" : u", ").append(columns_[each].sql_name);
    return list;
}

std::vector<value> updater::items_for(std::span<const std::size_t> columns) const {
    std::vector<value> items;
    items.reserve(columns.size());
    for (const std::size_t each : columns) items.push_back({columns_[each].type});
    return items;
}

std::vector<value> updater::keys_of(rows::row row) const {
    std::vector<value> keys;
    for (const std::size_t each : key_columns_)
        keys.push_back(rows_.columns()[each].get_whole(rows_.as_passed(row)));
    return keys;
}

// Adds the key of a row that this update has just written.
bool updater::add_new_key(sql& to, rows::row row) {
    std::vector<value> keys = keys_of(row);
    for (const made_item& each : made_) {
        const auto found = std::ranges::find(key_columns_, each.column);
        if (each.row != row || found == key_columns_.end()) continue;
        value& key = keys[static_cast<std::size_t>(found - key_columns_.begin())];
        (key = each.item).text = each.text;
    }
    if (keys.empty() || std::ranges::any_of(keys, &value::is_null))
        return fail(u"The database does not tell the key of the new row, which its document needs");
    add_keys(to, keys);
    return true;
}

// Reads the row back: triggers and the types of the columns may have changed what was written.
void updater::read_written(rows::row row, std::span<const std::size_t> columns, std::span<const value> keys) {
    // The row can't be found again when a part of its key is unknown, such as one that the database has made
    // and does not tell.
    if (columns.empty() || keys.empty() || !std::ranges::none_of(keys, &value::is_null)) return;
    sql made{u"select " + list_of(columns) + u" from " + of_.table};
    add_keys(made, keys);
    std::vector<value> items = items_for(columns);
    if (reading_.execute(made.text, made.parameters) && reading_.fetch_exactly(items))
        keep_made(row, columns, items);
}

void updater::keep_made(rows::row row, std::span<const std::size_t> columns, std::span<const value> items) {
    const bool is_new = status_of(row) >= status::new_;
    for (std::size_t i = 0; i < columns.size(); ++i)
        if (!is_equal(items[i], rows_.columns()[columns[i]].get_whole(rows_.as_passed(row))))
            made_.push_back({row, columns[i], items[i], std::u16string(items[i].text),
                             is_new && !std::ranges::binary_search(inserted_columns_, columns[i])});
}

void updater::take_made() {
    for (made_item& each : made_) {
        each.item.text = each.text;
        rows_.take_made(each.row, each.column, each.item, each.was_left);
    }
}

bool updater::change(rows::row row) {
    sql made{u"update " + of_.table + u" set "};
    std::vector<std::size_t> seen;
    for (std::size_t i = 0; i < columns_.size(); ++i) {
        if (status_of(row, i) != status::changed || !columns_[i].is_in_table) continue;
        made.text += (seen.empty() ? u"" : u", ") + columns_[i].sql_name + u" = ?";
        made.parameters.push_back(rows_.get(row, i));
        made.parameters.back().is_null = is_nothing(i, made.parameters.back());
        seen.push_back(i);
    }
    if (seen.empty()) return true;
    written_keys_ = keys_of(row);
    const bool has_new_key =
        std::ranges::any_of(seen, [&](std::size_t each) { return columns_[each].is_key; });
    const std::optional<value> number = has_new_key ? number_in_table(row) : std::nullopt;
    const result done = run_on_row(statement_kind::update, made, row, seen, has_new_key);
    if (done == result::failed) return false;
    changed_ += done == result::written;
    // A script may have run another statement, so the row is read again.
    if (number) read_keys(*number);
    if (has_all_columns()) seen = table_columns_;
    read_written(row, seen, written_keys_);
    return true;
}

// Returns SQLite's rowid, which stays the same when the row's key changes; empty where there is none.
std::optional<value> updater::number_in_table(rows::row row) {
    sql made{u"select rowid from " + of_.table};
    value number{type::int64};
    const bool is_told = over_.in_use_->product() == u"SQLite" && add_key(made, row) &&
                         reading_.execute(made.text, made.parameters) && reading_.fetch({&number, 1});
    return is_told ? std::optional(number) : std::nullopt;
}

void updater::read_keys(const value& number) {
    std::vector<value> keys = items_for(key_columns_);
    if (reading_.execute(u"select " + list_of(key_columns_) + u" from " + of_.table + u" where rowid = ?",
                         {&number, 1}) &&
        reading_.fetch_exactly(keys))
        take_keys(keys);
}

// Takes over the keys that the table has now: a trigger may have changed the written ones.
void updater::take_keys(std::span<const value> keys) {
    written_texts_.clear();
    for (std::size_t i = 0; i < keys.size(); ++i) {
        if (keys[i].is_null) continue;
        written_keys_[i] = keys[i];
        written_keys_[i].text = written_texts_.emplace_back(keys[i].text);
    }
}

bool updater::erase(rows::row row) {
    const result done = run_on_row(statement_kind::erase, {u"delete from " + of_.table}, row, table_columns_);
    deleted_ += done == result::written;
    return done != result::failed;
}

// Shows the statement to the script of `sql`, which may change it. The values are passed when the new text
// has markers for them. A script that answers "leave out" has written the row itself.
updater::result updater::show(statement_kind kind, sql& given, rows::row row) {
    const std::u16string own = given.text;
    const auto answer = over_.show(database_access::request::update, kind, given.text);
    if (answer == database_access::preview_answer::stop) return result::failed;
    if (answer == database_access::preview_answer::leave_out) {
        rows_.pass(row);
        return result::left_out;
    }
    given.is_of_script = !std::ranges::equal(given.text, own);
    if (given.is_of_script && over_.in_use_->find_markers(given.text).empty()) given.parameters.clear();
    return result::written;
}

// Casts columns for PostgreSQL, where json has no "=", money none with numbers, and timestamp none with
// times. Keys are not cast: they have "=", and an index.
void updater::add_condition(sql& to, std::size_t column, const value& held, std::u16string_view word) const {
    const char16_t* const as = held.type == type::text      ? u" as text)"
                               : held.type == type::decimal ? u" as numeric)"
                               : held.type == type::time    ? u" as time)"
                                                            : nullptr;
    const bool is_cast =
        as && !held.is_null && !columns_[column].is_key && over_.in_use_->product() == u"PostgreSQL";
    const std::u16string& name = columns_[column].sql_name;
    to.text += std::u16string(word) + (is_cast ? u"cast(" + name + as : name) +
               (held.is_null ? u" is null" : u" = ?");
    if (!held.is_null) to.parameters.push_back(held);
}

void updater::add_keys(sql& to, std::span<const value> keys) const {
    for (std::size_t i = 0; i < keys.size(); ++i)
        add_condition(to, key_columns_[i], keys[i], i ? u" and " : u" where ");
}

bool updater::add_key(sql& to, rows::row row) {
    std::vector<value> keys;
    for (const std::size_t each : key_columns_) keys.push_back(in_table(row, each));
    add_keys(to, keys);
    return !keys.empty() || fail(u"The Gridlet has no key, so no row can be found again");
}

updater::result updater::run_on_row(statement_kind kind, const sql& start, rows::row row,
                                    std::span<const std::size_t> seen, bool has_new_key) {
    sql made = start;
    if (!add_key(made, row)) return result::failed;
    for (const std::size_t each : seen)
        if (!columns_[each].is_key) add_condition(made, each, in_table(row, each), u" and ");
    if (const result shown = show(kind, made, row); shown != result::written) return shown;
    std::int64_t met = 0;
    if (!run(made, has_new_key && !made.is_of_script, met)) return result::failed;
    if (met == 0) {
        const lookup found = compare_with_table(row, seen);
        // Another user has deleted the row, so there is nothing left to do.
        if (found == lookup::gone && kind == statement_kind::erase) return result::written;
        sql by_key = start;
        if (!is_there(found, row) || !add_key(by_key, row) || !run(by_key, has_new_key, met))
            return result::failed;
    }
    return is_one(met) ? result::written : result::failed;
}

// Counts the rows that the triggers of an SQLite view have written so far, since the statement's own count
// leaves them out. 0 for tables and other databases.
std::int64_t updater::written_by_triggers() {
    if (!is_view_)
        is_view_ = over_.in_use_->product() == u"SQLite" && !over_.in_use_->counts_rows_of(of_.table);
    value count{type::int64};
    const bool is_told =
        *is_view_ && reading_.execute(u"select total_changes()", {}) && reading_.fetch({&count, 1});
    return is_told ? count.integer : 0;
}

// Fails unless the statement has changed exactly one row.
bool updater::is_one(std::int64_t met) {
    return met == 1 || fail(met ? u"The key of the row is that of several rows"
                                : u"The database has left the row as it was");
}

bool updater::run(const sql& made, bool tells_keys, std::int64_t& met) {
    std::vector<std::u16string> names;
    std::vector<value> keys;
    if (tells_keys) {
        names = names_of(key_columns_);
        keys = items_for(key_columns_);
    }
    const std::int64_t by_triggers = written_by_triggers();
    const outcome done = tells_keys ? writing_.update(made.text, made.parameters, of_.table, names, keys)
                                    : writing_.execute(made.text, made.parameters);
    if (!done) return over_.fail(done, made.text) > 0;
    take_keys(keys);
    met = done.rows ? done.rows : written_by_triggers() != by_triggers;
    return true;
}

// Whether these columns still hold the retrieved values. Locks the row.
updater::lookup updater::compare_with_table(rows::row row, std::span<const std::size_t> seen) {
    shr::db::statement query(*over_.in_use_);
    std::vector<value> found;
    if (const lookup done = select_row(row, true, query, found); done != lookup::found) return done;
    for (const std::size_t each : seen) {
        if (is_equal(found[each], in_table(row, each))) continue;
        (void)over_.fail(u"Somebody else has changed " + name_of(row) + u": " +
                             label_of(*columns_of(of_)[each]) + u" is " + as_shown(each, found[each]) +
                             u" now",
                         database_access::changed_by_others);
        return lookup::failed;
    }
    return lookup::found;
}

bool updater::is_there(lookup done, rows::row row) {
    if (done != lookup::gone) return done == lookup::found;
    return over_.fail(u"Somebody else has deleted " + name_of(row), database_access::changed_by_others) > 0;
}

std::u16string updater::as_shown(std::size_t column, const value& item) const {
    return item.is_null ? u"null" : shown_text(*columns_of(of_)[column], item, shr::user_country());
}

std::u16string updater::name_of(rows::row row) const {
    std::u16string name = u"the row";
    for (const std::size_t each : key_columns_)
        name += (each == key_columns_.front() ? u" with " : u" and ") + label_of(*columns_of(of_)[each]) +
                u' ' + as_shown(each, in_table(row, each));
    return name;
}

updater::lookup updater::select_row(rows::row row, bool locks, shr::db::statement& query,
                                    std::vector<value>& found) {
    std::u16string names;
    for (const table_column& each : columns_) {
        names += (found.empty() ? u"" : u", ") + (each.is_in_table ? each.sql_name : u"null");
        found.push_back({each.type});
    }
    return select_by_key(names, row, locks, query, found);
}

updater::lookup updater::select_by_key(std::u16string_view names, rows::row row, bool locks,
                                       shr::db::statement& query, std::span<value> found) {
    sql made{u"select " + std::u16string(names) + u" from " + of_.table};
    if (!add_key(made, row)) return lookup::failed;
    if (locks && over_.in_use_->product() == u"PostgreSQL") made.text += u" for update";
    outcome done = query.execute(made.text, made.parameters);
    if (done) done = query.fetch_exactly(found);
    if (done.code == outcome::not_found) {
        const auto is_known = [&](std::size_t key) { return !in_table(row, key).is_null; };
        if (std::ranges::all_of(key_columns_, is_known)) return lookup::gone;
        // A trigger has made the key, and the database doesn't tell it, as for a new row of a view.
        fail(u"The key of the row is not known before the row is retrieved again");
        return lookup::failed;
    }
    if (done) return lookup::found;
    (void)over_.fail(done, made.text);  // runs the script of `dberror`
    return lookup::failed;
}

bool updater::read_again(rows::row row) {
    if (of_.table.empty()) return fail(u"The Gridlet names no table");
    shr::db::statement query(*over_.in_use_);
    std::vector<value> found;
    if (!is_there(select_row(row, false, query, found), row)) return false;
    rows_.set_status(row, status::unchanged);
    for (std::size_t i = 0; i < found.size(); ++i)
        if (columns_[i].is_in_table && !rows_.fill(row, i, found[i]))
            return fail(u"A value does not fit its column");
    return true;
}

std::int32_t database_access::update(const definition& of, rows& written, opened_documents& documents,
                                     bool resets) {
    if (written_) return answer::refused;  // called by a script of this update
    return with_connection([&]() -> std::int32_t {
        status_ = {};
        if (notify(event::updatestart, {}) == 1 || !goes_on()) return answer::refused;
        updater writer(*this, of, written);
        if (!writer.write(documents)) return answer::failed;
        writer.take_made();
        const auto work = in_use_ ? in_use_->follow_work() : nullptr;
        written.keep_update(work, resets);
        writer.keep_documents(work);
        status_ = {};
        notify(event::updateend, {number_value(writer.inserted()), number_value(writer.changed()),
                                  number_value(writer.deleted())});
        if (work && *work == shr::db::fate::lost) {
            refuse(u"A script has rolled back what was written");
            return answer::failed;
        }
        return answer::done;
    });
}

template <typename Read>
std::int32_t database_access::read_stored(const definition& of, rows& in, row_place which, const Read& read) {
    return with_connection([&]() -> std::int32_t {
        status_ = which;
        const auto place = static_cast<std::uint32_t>(which.row) - 1;
        if (place >= in.count(which.in)) return answer::not_there;
        const rows::row row = in.at(which.in, place);
        if (in.status_of(row) >= status::new_) return answer::failed;
        updater reader(*this, of, in);
        return read(reader, row) ? answer::done : answer::failed;
    });
}

std::int32_t database_access::reselect(const definition& of, rows& into, row_place which) {
    return read_stored(of, into, which, [](updater& by, rows::row row) { return by.read_again(row); });
}

std::int32_t database_access::read_document(const definition& of, rows& in, row_place which,
                                            const element& column, std::string& found) {
    return read_stored(of, in, which, [&](updater& by, rows::row row) {
        return by.read_document(row, column, false, found);
    });
}

}  // namespace gridlet
