#include "copier.h"

namespace gridlet {

using shr::db::outcome;

copier::copier(const definition& of, shr::db::connection& to, rows& refused, const listener& tell)
    : of_(of), to_(to), refused_(refused), tell_(tell), columns_(columns_of(of)) {
    for (const element* each : columns_)
        into_ += (into_.empty() ? u"insert into " + of.table + u" (" : u", ") + sql_name(*each);
    into_ += u')';
}

std::u16string copier::definition_of_refused(const definition& of) {
    definition made;
    made.elements.push_back({kinds::column, u"error", {type::text}});
    for (const element* each : columns_of(of)) {
        made.elements.push_back({kinds::column, each->name, each->type});
        if (each->is(property::key)) made.elements.back().set[property::key] = u"yes";
    }
    return gridlet::write(made);
}

outcome copier::insert(std::span<const value> items) {
    std::u16string markers;
    for (std::size_t i = 0; i < columns_.size(); ++i) markers += i ? u", ?" : u"(?";
    markers += u')';
    std::u16string sql = into_ + u" values " + markers;
    for (std::size_t i = columns_.size(); i < items.size(); i += columns_.size()) sql += u", " + markers;
    return inserting_.execute(sql, items);
}

// Tells a refused row from a missing table or column or a lost connection, which would refuse every row.
outcome copier::can_take() {
    // Changes nothing, and fails without a connection.
    if (!to_.can().undoes_statements) return to_.set_autocommit(to_.has_autocommit());
    std::u16string nothing;
    for (std::size_t i = 0; i < columns_.size(); ++i) nothing += i ? u", null" : u" select null";
    return inserting_.execute(into_ + nothing + u" where 1 = 0");
}

outcome copier::write(std::span<const value> items) {
    const std::size_t width = columns_.size(), rows = items.size() / width;
    const outcome written = insert(items);
    if (written) {
        counts_.written += static_cast<std::int32_t>(rows);
        return {};
    }
    if (rows == 1) {
        if (const outcome usable = can_take(); !usable) return usable;
        refuse(items, written.message);
        return {};
    }
    const outcome first = write(items.first(rows / 2 * width));
    return first ? write(items.subspan(rows / 2 * width)) : first;
}

// Copies the texts, which the statement frees when it reads the next row.
void copier::keep(std::span<const value> row) {
    for (value each : row) {
        if (each.type == type::text) each.text = texts_.emplace_back(each.text);
        kept_.push_back(each);
    }
}

outcome copier::write_kept() {
    outcome written;
    if (!kept_.empty()) written = write(kept_);
    kept_.clear();
    texts_.clear();
    return written;
}

void copier::refuse(std::span<const value> row, const std::u16string& why) {
    const std::size_t place = refused_.count(buffer::main);
    const rows::row added = refused_.insert(buffer::main, place, status::new_);
    // `fill` can't fail: the columns have the types of these values.
    (void)refused_.fill(added, 0, text_value(why));
    for (std::size_t i = 0; i < row.size(); ++i) (void)refused_.fill(added, i + 1, row[i]);
    ++counts_.refused;
}

std::int32_t copier::copy(shr::db::connection& from, std::span<const argument_values> arguments,
                          copy_mistake& mistake) {
    // Some databases take no more than 900 parameters. Where a refused statement could leave some of its rows
    // in the table, each row gets its own statement.
    const std::size_t most_items = to_.can().undoes_statements ? 900 : 1;
    std::u16string sql;
    std::vector<value> parameters, row;
    if (!insert_arguments(of_, from, arguments, sql, parameters)) {
        mistake.text = u"The arguments are not those of the select";
        return answer::failed;
    }
    outcome taken = can_take();
    if (!taken) {
        mistake = {taken.message, true};
        return answer::failed;
    }
    for (const element* each : columns_) row.push_back({each->type.type});
    shr::db::statement query(from);
    outcome read = query.execute(sql, parameters);
    if (read && query.columns().size() != row.size()) {
        mistake.text = u"The select gives another number of columns than the definition has";
        return answer::failed;
    }
    while (taken && read && (read = query.fetch_exactly(row))) {
        keep(row);
        const bool is_hundred = ++counts_.read % 100 == 0;
        if (is_hundred || kept_.size() + row.size() > most_items) taken = write_kept();
        if (taken && is_hundred && !tell_(counts_)) return answer::refused;
    }
    if (taken) taken = write_kept();
    mistake = taken ? copy_mistake{read.message} : copy_mistake{taken.message, true};
    if (!tell_(counts_)) return taken ? answer::refused : answer::failed;
    return taken && read.code == outcome::not_found ? answer::done : answer::failed;
}

std::int32_t copier::repair(copy_mistake& mistake) {
    // A script may have given the Gridlet or the pipeline another definition.
    if (refused_.columns().size() != columns_.size() + 1) {
        mistake.text = u"The Gridlet has other columns than the rows that were refused";
        return answer::failed;
    }
    std::vector<value> row(columns_.size());
    outcome taken;
    for (std::size_t place = 0; taken && place < refused_.count(buffer::main);) {
        const rows::row each = refused_.at(buffer::main, place);
        for (std::size_t i = 0; i < row.size(); ++i) row[i] = refused_.columns()[i + 1].get_whole(each);
        ++counts_.read;
        if (const outcome written = insert(row)) {
            ++counts_.written;
            refused_.discard(buffer::main, place);
        } else if (taken = can_take(); taken) {
            ++counts_.refused;
            (void)refused_.fill(each, 0, text_value(written.message));
            ++place;
        }
    }
    if (!taken) mistake = {taken.message, true};
    const bool goes_on = tell_(counts_);
    return !taken ? answer::failed : goes_on ? answer::done : answer::refused;
}

}  // namespace gridlet
