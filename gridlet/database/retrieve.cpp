// Retrieves rows into the columns.
#include <algorithm>

#include "access.h"

namespace gridlet {

using shr::db::outcome;

namespace {

std::vector<value> empty_row(const rows& of) {
    std::vector<value> row;
    for (const column& each : of.columns()) row.push_back({each.type().type});
    return row;
}

constexpr char16_t other_columns[] = u"The select gives another number of columns than the Gridlet has";

}  // namespace

bool insert_arguments(const definition& of, const shr::db::connection& over,
                      std::span<const argument_values> given, std::u16string& sql,
                      std::vector<value>& parameters) {
    if (given.size() < of.arguments.size()) return false;
    const std::u16string_view select = of.select;
    const char16_t* end = select.data();
    for (const std::u16string_view name : over.find_names(select)) {
        const auto declared = std::ranges::find_if(
            of.arguments, [&](const argument& each) { return same_name(each.name, name.substr(1)); });
        if (declared == of.arguments.end()) return false;  // SQLite would take it for null
        const argument_values& values = given[static_cast<std::size_t>(declared - of.arguments.begin())];
        if (values.is_array != declared->is_array) return false;
        sql.append(end, name.data());
        end = name.data() + name.size();
        if (values.items.empty()) sql += u"null";  // matches no row
        for (const value& each : values.items) {
            sql += &each == values.items.data() ? u"?" : u", ?";
            parameters.push_back(each);
            if (!convert(parameters.back(), declared->type.type)) return false;
        }
    }
    sql.append(end, select.data() + select.size());
    return true;
}

std::int32_t database_access::retrieve(const definition& of, rows& into,
                                       std::span<const argument_values> arguments) {
    return with_connection([&]() -> std::int32_t {
        status_ = {};
        const std::int32_t start = notify(event::retrievestart, {});
        if (!goes_on() || start == 1) return answer::refused;
        std::u16string sql;
        std::vector<value> parameters;
        if (of.select.empty()) return fail(u"The Gridlet has no select");
        if (!insert_arguments(of, *in_use_, arguments, sql, parameters))
            return fail(u"The arguments are not those of the select");
        const preview_answer shown = show(request::retrieve, statement_kind::select, sql);
        if (shown == preview_answer::stop) return answer::refused;
        const bool replaces = start != 2;
        if (shown == preview_answer::run) {
            if (fetch(of, into, sql, parameters, replaces) < 0) return answer::failed;
        } else if (replaces) {
            into.clear();
        }
        return static_cast<std::int32_t>(into.count(buffer::main));
    });
}

// The old rows stay until all new ones have arrived, since their changes may not be written yet.
std::int32_t database_access::fetch(const definition& of, rows& into, std::u16string_view sql,
                                    std::span<const value> parameters, bool replaces) {
    std::vector<value> row = empty_row(into);
    const std::size_t first = replaces ? 0 : into.count(buffer::main);
    std::optional<rows::replacement> replaced;
    const auto begin = [&] {
        if (replaces) replaced.emplace(into);
    };
    const auto bring_back = [&] {
        if (!replaces) into.discard(buffer::main, first, into.count(buffer::main) - first);
        replaced.reset();
    };
    const auto keep = [&] {
        if (replaced) replaced->keep(key_columns(of));
        return answer::done;
    };
    // Appends the row that was read. Returns how many of its items fit their columns.
    const auto add = [&] {
        const rows::row added = into.insert(buffer::main, into.count(buffer::main), status::unchanged);
        std::size_t filled = 0;
        while (filled < row.size() && into.fill(added, filled, row[filled])) ++filled;
        return filled;
    };
    if (!hears_(event::retrieverow)) {
        begin();
        if (in_use_->read_rows(sql, parameters, row, [&] { return add() == row.size(); })) return keep();
        bring_back();
    }
    shr::db::statement query(*in_use_);
    outcome done = query.execute(sql, parameters);
    if (!done) return fail(done, sql);
    if (query.columns().size() != row.size()) return fail(other_columns);
    begin();
    while ((done = query.fetch_exactly(row))) {
        if (const std::size_t filled = add(); filled < row.size()) {
            bring_back();
            return fail(u"A value of column " + query.columns()[filled].name +
                        u" does not fit the Gridlet's");
        }
        const std::int32_t answer =
            notify(event::retrieverow, {number_value(static_cast<std::int64_t>(into.count(buffer::main)))});
        if (!goes_on() || is_given_up_) {
            bring_back();
            return is_given_up_ ? answer::failed : fail(u"The connection to the database has ended");
        }
        if (is_cancelled_ || answer == 1) return keep();
    }
    if (done.code == outcome::not_found) return keep();
    done.message.insert(0, u"Row " + shr::digits(into.count(buffer::main) - first + 1) + u": ");
    bring_back();
    return fail(done, sql);
}

}  // namespace gridlet
