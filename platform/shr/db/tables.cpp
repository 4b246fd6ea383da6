// What the layer knows of tables: their names in queries, their keys, and what they put into new rows.
#include <algorithm>

#include "shr/db/cursor.h"
#include "shr/text.h"

namespace shr::db {

namespace {

// `join` is left out on purpose of the search: a join then stays among the tables, and find_table
// sees that there is more than one.
constexpr std::string_view ends_of_table[] = {"where",     "group",  "having", "order", "limit", "union",
                                              "intersect", "except", "offset", "fetch", "for",   "window"};

// The tokens between a query's own "from" and the next clause.
std::span<const token> tables_in(const sql_text& query) {
    // Parentheses are skipped by depth, so `select (select a from b) from c where d` gives c, and
    // the `from` in `extract(year from d)` doesn't count. The span points into the query's tokens
    // and must not outlive it.
    const std::span<const token> tokens = query.tokens();
    std::size_t first = 0;
    int depth = 0;
    for (std::size_t i = 0; i < tokens.size(); ++i) {
        depth += tokens[i].is(u'(') - tokens[i].is(u')');
        if (depth) continue;
        // 0 can stand for "not found yet", as the index behind a "from" is at least 1.
        if (!first && tokens[i].is("from")) first = i + 1;
        const bool ends = tokens[i].is(u';') ||
                          std::ranges::any_of(ends_of_table, [&](auto word) { return tokens[i].is(word); });
        if (first && ends) return tokens.subspan(first, i - first);
    }
    return first ? tokens.subspan(first) : std::span<const token>();
}

bool is_name(const token& each) {
    // A word that begins with a digit is a number, and a quote that begins with an apostrophe is a
    // text.
    return (each.what == token::kind::word && (each.text[0] < u'0' || each.text[0] > u'9')) ||
           (each.what == token::kind::quoted && each.text[0] != u'\'');
}

// Returns the tokens of each column in a query's list.
std::vector<std::vector<token>> columns_in(const sql_text& query) {
    // There is one column from the start, so the result has an empty one even if the query lists
    // nothing.
    std::vector<std::vector<token>> columns(1);
    int depth = 0;
    // Leaves out the first word, the "select"; the minimum keeps subspan() valid for an empty
    // text.
    for (const token& each : query.tokens().subspan(std::min<std::size_t>(1, query.tokens().size()))) {
        depth += each.is(u'(') - each.is(u')');
        if (!depth && each.is("from")) break;
        // A comma inside parentheses belongs to a call: `select f(a, b), c from d` has two
        // columns.
        if (!depth && each.is(u','))
            columns.emplace_back();
        else if (columns.size() > 1 || !columns[0].empty() || !(each.is("distinct") || each.is("all")))
            columns.back().push_back(each);
    }
    return columns;
}

// Leaves out the conditions of a "case", which don't show in its result.
std::vector<token> without_conditions(std::span<const token> part) {
    // `case when a = 1 then 'x' else b end` leaves `'x' b`. find_types also learns from the
    // shorter result that there was a "case".
    std::vector<token> left;
    bool is_condition = false;
    for (const token& each : part) {
        const bool ends = each.is("then") || each.is("else") || each.is("end");
        if (each.is("case") || each.is("when"))
            is_condition = true;
        else if (ends)
            is_condition = false;
        else if (!is_condition)
            left.push_back(each);
    }
    return left;
}

// Whether there is an operator outside parentheses. A "*" at the end stands for all columns.
bool has_arithmetic(std::span<const token> part) {
    int depth = 0;
    for (const token& each : part) {
        depth += each.is(u'(') - each.is(u')');
        // The star of `count(*)` has depth 1 and isn't an operator here, while `a * 2` has one.
        const bool is_operator = each.is(u'*') || each.is(u'/') || each.is(u'+') || each.is(u'-');
        if (!depth && is_operator && &each != &part.back()) return true;
    }
    return false;
}

// Returns the length of a column's name with table and schema at the beginning, 0 when there is none.
std::size_t end_of_name(std::span<const token> part) {
    // These words look like names but give a value, so they have no column as their source.
    constexpr std::string_view values[] = {
        "null",         "true",         "false",        "current_date",   "current_time", "current_timestamp",
        "current_user", "session_user", "current_role", "localtimestamp", "localtime",    "user"};
    std::size_t end = 0;
    if (part.empty() || !is_name(part[0])) return 0;
    if (std::ranges::any_of(values, [&](auto word) { return part[0].is(word); })) return 0;
    // Goes on by a dot and a name at a time: `a.b.c` gives 5. For `a.*` it stops at 1, as the star
    // is no name.
    for (end = 1; end + 1 < part.size() && part[end].is(u'.') && is_name(part[end + 1]);) end += 2;
    return end;
}

// A default that calls a function counts as generated, too; any other is only a usual value.
constexpr char16_t sqlite_keys[] =
    u"select name, upper(type) = 'INTEGER' and (select count(*) from pragma_table_info(?) where pk) = 1 "
    u"or coalesce(dflt_value glob '[a-zA-Z]*(*', false) from pragma_table_info(?) where pk order by pk";
// Gives the key's columns in the order of the index, with a flag for identity columns and for
// defaults that begin with a call, such as nextval(...). to_regclass gives null for an unknown
// table, so there are no rows then instead of an error.
constexpr char16_t postgresql_keys[] =
    u"select a.attname, a.attidentity <> '' or coalesce(pg_get_expr(d.adbin, d.adrelid) ~ '^[\\w.]+\\(', "
    u"false) "
    u"from pg_index i join pg_attribute a on a.attrelid = i.indrelid and a.attnum = any (i.indkey) "
    u"left join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum "
    u"where i.indisprimary and i.indrelid = to_regclass(?::text) "
    u"order by array_position(i.indkey::int2[], a.attnum)";

// A row means that the column can't hold an empty text. The second join finds the base type of a
// domain, so that a domain over uuid is recognized too. parse_ident treats the column's name as
// the server would, with or without quotes.
constexpr char16_t types_without_empty_text[] =
    u"select 1 from pg_attribute a join pg_type t on t.oid = a.atttypid "
    u"left join pg_type b on b.oid = t.typbasetype "
    u"where a.attrelid = to_regclass(?::text) and a.attname = (parse_ident(?::text))[1] "
    u"and (t.typcategory in ('A', 'B', 'D', 'E', 'G', 'I', 'N', 'R', 'T') or coalesce(b.typname, t.typname) "
    u"in ('uuid', 'json', 'jsonb', 'jsonpath', 'macaddr', 'macaddr8', 'pg_lsn'))";

// The name may exist in several attached databases. The group joins these rows, and min() demands
// that all of them are plain tables; without a match there is no group and no row.
constexpr char16_t sqlite_tables[] =
    u"select 1 from pragma_table_list where name = ? collate nocase group by 1 having min(type = 'table')";
// Leaves out views, tables that others inherit from and tables with an INSTEAD rule. Partitioned
// tables are let in by their own kind.
constexpr char16_t postgresql_tables[] =
    u"select 1 from pg_class c where oid = to_regclass(?::text) and (relkind = 'p' or relkind = 'r' and not "
    u"relhassubclass) and not exists (select 1 from pg_rewrite where ev_class = c.oid and is_instead)";

}  // namespace

bool connection::has_autocommit() const { return link_->autocommit; }

// Finds names such as `:id`, with the colon and as often as they occur. The views point into
// `sql`, not into the local sql_text, so they stay valid after the return.
std::vector<std::u16string_view> connection::find_names(std::u16string_view sql) const {
    const sql_text text(sql, link_->spoken);
    const std::span<const token> tokens = text.tokens();
    std::vector<std::u16string_view> names;
    for (std::size_t i = 0; i + 1 < tokens.size(); ++i) {
        // In `a::text` the second colon has another before it and is a cast; the first is followed
        // by a sign and fails the test for a word.
        const bool is_cast = i && tokens[i - 1].is(u':');
        const bool touches = tokens[i].text.end() == tokens[i + 1].text.begin();
        if (tokens[i].is(u':') && tokens[i + 1].what == token::kind::word && touches && !is_cast)
            names.push_back(text_of(tokens.subspan(i, 2)));
    }
    return names;
}

// Returns the table as it is written, with its schema, or nothing unless the query reads from
// exactly one named table. For `from main.a as b` the length is 3 and the end 5, which is the
// number of tokens, so the result is `main.a`.
std::u16string_view connection::find_table(std::u16string_view sql) const {
    const sql_text text(sql, link_->spoken);
    const std::span<const token> tables = tables_in(text);
    std::size_t length = 1;
    if (tables.empty() || !is_name(tables[0])) return {};
    while (length + 1 < tables.size() && tables[length].is(u'.') && is_name(tables[length + 1])) length += 2;
    // An alias may follow.
    std::size_t end = length + (length < tables.size() && tables[length].is("as"));
    end += end < tables.size() && is_name(tables[end]);
    // Tokens left over come from a comma, a join or the like, so there is no single table.
    return end == tables.size() ? text_of(tables.first(length)) : std::u16string_view();
}

std::vector<std::u16string> connection::find_sources(std::u16string_view query) const {
    const sql_text text(query, link_->spoken);
    std::vector<std::u16string> sources;
    for (const std::vector<token>& part : columns_in(text)) {
        // A star stands for an unknown number of columns. Names could no longer be matched by
        // position, so none are returned.
        if (part.empty() || part.back().is(u'*')) return {};
        const std::size_t end = end_of_name(part);
        const std::size_t other = end + (end < part.size() && part[end].is("as"));  // index of an alias
        // The name must fill the column, apart from an alias: `a.b as c` has end 3, other 4 and
        // size 5 and gives b. `b + 1` is computed and gets an empty name, which keeps the
        // positions.
        const bool is_column = end && (other == part.size() || other + 1 == part.size());
        std::u16string& name = sources.emplace_back(is_column ? plain_name(part[end - 1].text) : u"");
        // PostgreSQL folds the case of names without quotes; a quoted one must stay as it is.
        if (is_column && part[end - 1].what == token::kind::word && link_->spoken == dialect::postgresql)
            for (char16_t& each : name) each = shr_fold_case(each);
    }
    return sources;
}

void connection::find_types(std::u16string_view query, std::span<column> columns) const {
    constexpr std::pair<std::string_view, type> functions[] = {
        {"count", type::int64}, {"length", type::int64},  {"sum", type::decimal}, {"total", type::decimal},
        {"avg", type::decimal}, {"round", type::decimal}, {"abs", type::decimal}};
    const sql_text text(query, link_->spoken);
    const std::vector<std::vector<token>> computed = columns_in(text);
    // Types are matched by position, so different counts, as after a star, leave the columns
    // untouched.
    if (link_->spoken != dialect::sqlite || computed.size() != columns.size()) return;
    for (std::size_t i = 0; i < columns.size(); ++i) {
        const std::vector<token> part = without_conditions(computed[i]);
        // Tokens are missing only if there was a "case". A text constant then may be the result,
        // while elsewhere it may be a mere argument.
        const bool chooses = part.size() < computed[i].size();
        // -> and ->> take parts of JSON.
        const bool is_text = std::ranges::any_of(part, [&](const token& each) {
            // One `|` is enough for `||`, and one `>` for the JSON operators, as the tokens are
            // single signs.
            return each.is(u'|') || each.is(u'>') || (chooses && each.text.starts_with(u'\''));
        });
        // A column with another type than text keeps it.
        if (columns[i].type != type::text || is_text) continue;
        if (has_arithmetic(part)) columns[i].type = type::decimal;
        if (part.size() < 3 || !part[1].is(u'(')) continue;
        // A function at the beginning wins over arithmetic: `count(*) + 1` is made decimal above
        // and int64 here.
        for (const auto& [name, given] : functions)
            if (part[0].is(name)) columns[i].type = given;
    }
}

// Success with an empty list can mean a table without a key, an unknown table or an unknown
// database. After an error the list may hold a part of the keys.
outcome connection::find_keys(std::u16string_view table, std::vector<key_column>& found) {
    found.clear();
    if (link_->spoken == dialect::standard) return {};
    const bool is_sqlite = link_->spoken == dialect::sqlite;
    const std::u16string name = is_sqlite ? plain_name(table) : std::u16string(table);
    value parameters[2];
    for (value& each : parameters) each.text = name;
    statement query(*this);
    // The query for SQLite has two markers, both for the table's name; the one for PostgreSQL has
    // one.
    outcome done = query.execute(is_sqlite ? sqlite_keys : postgresql_keys,
                                 std::span(parameters).first(is_sqlite ? 2 : 1));
    value row[] = {{type::text}, {type::boolean}};
    while (done && (done = query.fetch(row)))
        found.push_back({std::u16string(row[0].text), row[1].integer != 0});
    // Running out of rows is how the loop normally ends, so it isn't passed on as a failure.
    return done.code == outcome::not_found ? outcome{} : done;
}

bool connection::takes_empty_text(std::u16string_view table, std::u16string_view column) {
    if (link_->spoken != dialect::postgresql) return true;
    const value names[] = {{.text = table}, {.text = column}};
    value found[] = {{type::int32}};
    statement query(*this);
    // A row is what speaks against empty texts. If the query fails or finds no such column, the
    // answer is true.
    return !query.execute(types_without_empty_text, names) || !query.fetch(found);
}

bool connection::counts_rows_of(std::u16string_view table) {
    if (link_->spoken == dialect::standard) return false;
    const bool is_sqlite = link_->spoken == dialect::sqlite;
    const std::u16string name = is_sqlite ? plain_name(table) : std::u16string(table);
    const value given{.text = name};
    value found[] = {{type::int32}};
    statement query(*this);
    // Here a row speaks for the table, so a failed query gives false, unlike in takes_empty_text.
    return query.execute(is_sqlite ? sqlite_tables : postgresql_tables, {&given, 1}) && query.fetch(found);
}

// Whether a rule replaces inserts or updates of the table. Such a statement fails with RETURNING.
bool cursor::gives_nothing_back(std::u16string_view table) {
    // One value serves twice: as the parameter and then as the place for the fetched row.
    value name;
    name.text = table;
    cursor asking(*over);
    return asking.execute({u"select 1 from pg_rewrite where ev_class = to_regclass(cast(? as text)) and "
                           u"is_instead and ev_type in ('2', '3')",
                           over->spoken},
                          {&name, 1}) &&
           asking.fetch({&name, 1}, direction::next);
}

outcome cursor::execute_returning(std::u16string_view sql, std::span<const value> parameters,
                                  std::u16string_view table, std::span<const std::u16string> columns) {
    if (over->spoken == dialect::postgresql && !columns.empty() && silent_table_ != table) {
        const std::u16string returning = std::u16string(sql) + u" returning " + list_of(columns);
        outcome done = execute(returning, parameters);
        // Asks for the rule only after a failure, so the usual case costs no extra query. An error
        // with another cause goes back to the caller.
        if (done || !gives_nothing_back(table)) return done;
        // Remembers one table, so that the next call for it goes straight to the plain statement.
        // Another table with such a rule takes its place.
        silent_table_ = table;
    }
    return execute(sql, parameters);
}

outcome statement::insert(std::u16string_view sql, std::span<const value> parameters,
                          std::u16string_view table, std::span<const std::u16string> columns,
                          std::span<value> made) {
    // With PostgreSQL this already fills `made` through RETURNING. The steps below are for SQLite,
    // where the new row is read by a second query.
    outcome done = update(sql, parameters, table, columns, made);
    // When a conflict clause has left the row out, last_insert_rowid() is that of another one.
    if (!done || !done.rows || columns.empty() || cursor_->over->spoken != dialect::sqlite) return done;
    // Views and some tables have no rowid.
    if (!execute(u"select " + list_of(columns) + u" from " + std::u16string(table) +
                 u" where rowid = last_insert_rowid()"))
        return done;
    // The row is in the table by now, so finding none to read back doesn't turn the insert into a
    // failure. Other errors of reading are reported.
    const outcome read = fetch_exactly(made);
    return read || read.code == outcome::not_found ? done : read;
}

outcome statement::update(std::u16string_view sql, std::span<const value> parameters,
                          std::u16string_view table, std::span<const std::u16string> columns,
                          std::span<value> made) {
    // Done before anything can fail, so that the caller finds nulls and no old values when no row
    // comes back.
    for (value& each : made) each.is_null = true;
    if (outcome usable = cursor_->start(); !usable) return usable;
    outcome done = cursor_->execute_returning(sql, parameters, table, columns);
    // Without RETURNING there are no result columns and nothing to fetch.
    if (!done || this->columns().empty()) return done;
    const outcome read = fetch_exactly(made);
    return read || read.code == outcome::not_found ? done : read;
}

}  // namespace shr::db
