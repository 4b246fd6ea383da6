/*
 * Runs the database layer against real SQLite files and real PostgreSQL databases and checks what
 * comes back. Each fixture opens a connection of its own on a fresh database, kept in db, while
 * login holds the settings so that further connections can reach the same data. Tests send SQL
 * through small helpers that flatten the result rows into one string, which keeps most
 * expectations to a string comparison. Whether work was really committed is judged from a second
 * connection, since the first one also sees its own open transaction. Parameterised tests run once
 * for each system and branch on GetParam(), which is true for PostgreSQL; the others need one
 * system's behaviour.
 */
#include "shr/database.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "../folders.h"
#include "../postgres.h"
#include "shr/secrets.h"

// PostgreSQL's ODBC driver leaks memory when the server refuses a prepared statement.
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_suppressions() {
    // LeakSanitizer's runtime looks this hook up by its plain name, which is why it has C linkage
    // and default visibility. Each line of the result is one suppression, matched as a part of the
    // module, function or file names in a leak's stack.
    return "leak:psqlodbcw\n";
}

namespace {

using namespace shr::db;

value text(std::u16string_view it) { return {.text = it}; }
value integer(std::int64_t it, type its_type = type::int32) { return {.type = its_type, .integer = it}; }
value number(double it, type its_type = type::double_) { return {.type = its_type, .number = it}; }
value blob(std::span<const std::byte> it) { return {.type = type::blob, .blob = it}; }
value decimal(const char* digits) {
    value made{type::decimal};
    shr_dec_from_ansi(&made.decimal, digits);
    return made;
}
// Callers pass zeros for the parts a type doesn't have: a date has no time of day, a time no year,
// month or day. The comparison in same() covers those parts too, so they must be zero here.
value moment(type its_type, int year, int month, int day, int hour, int minute, int second,
             std::uint32_t microsecond) {
    value made{its_type};
    shr_datetime_set(&made.moment, year, month, day, hour, minute, second, microsecond);
    return made;
}

// Compares by the type of a alone, so the expected type belongs in the first argument or both must
// agree. Null equals null and nothing else, whatever else the two values hold.
bool same(const value& a, const value& b) {
    if (a.is_null || b.is_null) return a.is_null == b.is_null;
    switch (a.type) {
        // Both sides are narrowed, since 0.1f held in a double differs from 0.1 but not once both
        // are floats again.
        case type::real: return static_cast<float>(a.number) == static_cast<float>(b.number);
        case type::double_: return a.number == b.number;
        // Decimals are compared by amount, so 2.5 equals 2.50. A test that also cares about the
        // number of places has to compare the structures itself.
        case type::decimal: return shr_dec_compare(&a.decimal, &b.decimal) == 0;
        case type::text: return a.text == b.text;
        case type::blob: return std::ranges::equal(a.blob, b.blob);
        case type::date:
        case type::time:
        // A comparison of bytes covers all fields down to the microsecond, so a lost fraction of a
        // second counts as a difference.
        case type::datetime: return std::memcmp(&a.moment, &b.moment, sizeof a.moment) == 0;
        default: return a.integer == b.integer;
    }
}

// The code and message are attached whether or not the outcome is a success, so a failed
// expectation shows what the database said.
testing::AssertionResult succeeds(const outcome& done) {
    return testing::AssertionResult(bool(done)) << done.code << ' ' << win::to_utf8(done.message);
}

// Returns the rows as "1,a 2,b".
std::string rows_of(statement& query) {
    // There is one value per column, made without a type and read back through its text member, so
    // numbers and dates arrive here as text.
    std::vector<value> row(query.columns().size());
    std::string all;
    outcome step;
    // A comma goes before each column but the first, and a space before each row but the first.
    // The first row is recognised by the string still being empty.
    while ((step = query.fetch(row)))
        for (const value& each : row)
            all += (&each != row.data() ? ","
                    : all.empty()       ? ""
                                        : " ") +
                   (each.is_null ? "null" : win::to_utf8(each.text));
    // Only the plain end of the rows, not_found with code 100, returns the rows. After any other
    // end the message is returned instead, so a failure halfway can't pass for a shorter result.
    return step.code == outcome::not_found && step.dbms_code == 100 ? all : win::to_utf8(step.message);
}

// Gives each test an empty database, whichever system it is on, and the helpers to query it.
// Derived fixtures choose the system by calling connect() from SetUp().
class DatabaseTest : public testing::Test {
  protected:
    // This body runs before the members are destroyed, so db may still have the file open. POSIX
    // systems allow an open file to be removed.
    ~DatabaseTest() override { std::filesystem::remove_all(folder); }

    // The folder is made for PostgreSQL as well. The assertion returns from this function only,
    // which is why it is the last step.
    void connect(bool to_postgresql) {
        std::filesystem::create_directories(folder);
        login = to_postgresql ? postgres_server::shared().new_database()
                              : settings{(folder / "test.db").u16string()};
        ASSERT_TRUE(succeeds(db.open(login)));
    }
    // The statement is a temporary that is gone on return, so this suits statements whose outcome
    // matters but whose rows don't. It expects nothing itself, which lets tests use it for
    // statements that should fail.
    outcome attempt(std::u16string_view sql, std::vector<value> parameters = {}) {
        return statement(db).execute(sql, parameters);
    }
    // A failure is recorded together with the SQL, but the test goes on.
    void run(std::u16string_view sql) { EXPECT_TRUE(succeeds(attempt(sql))) << win::to_utf8(sql); }
    std::string ask(std::u16string_view sql, std::vector<value> parameters = {}) {
        return ask(db, sql, parameters);
    }
    // Returns the failure's message in place of rows when the statement can't run, so a comparison
    // with the expected rows then fails and shows the reason.
    static std::string ask(connection& over, std::u16string_view sql, std::vector<value> parameters = {}) {
        statement query(over);
        outcome ran = query.execute(sql, parameters);
        return ran ? rows_of(query) : win::to_utf8(ran.message);
    }
    // Returns the rows that another connection sees.
    std::string committed(std::u16string_view sql) {
        // A new connection has a transaction of its own and sees nothing that db hasn't committed.
        // It uses login as it stands at the time of the call, so tests that change login also
        // choose whom this connects as.
        connection other;
        EXPECT_TRUE(succeeds(other.open(login)));
        return ask(other, sql);
    }

    // The semicolon, braces, space, percent sign and question mark have meanings in connection
    // strings or file URIs, so every SQLite test also checks that a path gets through unharmed.
    // The process id keeps test processes that run at the same time apart.
    std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("data;base {é} 100%? " + std::to_string(getpid()));
    settings login;
    connection db;
};

class Database : public DatabaseTest, public testing::WithParamInterface<bool> {
  protected:
    void SetUp() override { connect(GetParam()); }
};
// testing::Bool() yields false and then true, so every TEST_P of Database runs as
// Both/Database.<test>/SQLite and as Both/Database.<test>/PostgreSQL.
INSTANTIATE_TEST_SUITE_P(Both, Database, testing::Bool(),
                         [](auto& it) { return it.param ? "PostgreSQL" : "SQLite"; });

class SQLite : public DatabaseTest {
    void SetUp() override { connect(false); }
};
class PostgreSQL : public DatabaseTest {
    void SetUp() override { connect(true); }
};

// Each value is stored twice, once written into the SQL and once as a parameter. Both rows must
// read back as the value given, and must also equal it when the database itself compares them.
TEST_P(Database, ValuesComeBackAsTheyWentBoundAndAsLiterals) {
    // The emoji takes two UTF-16 units, 62 and 63, and in UTF-8 the bytes 62 to 65, so reading in
    // pieces of 64 bytes would cut through it. The whole is 70064 units long, more than 16 bits
    // can count.
    const std::u16string long_text = std::u16string(62, u'x') + u"😀" + std::u16string(70000, u'é');
    std::vector<std::byte> bytes(1000);
    // The conversion keeps the low eight bits, so 256 becomes 0 again and the 1000 bytes hold
    // every byte value at least three times, zero included.
    for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = std::byte(i);
    // Each case is a column type and the values to store in it. The decimal of 33 digits goes into
    // a text column on SQLite, because numeric affinity there would turn it into a floating-point
    // number and lose digits.
    const std::pair<std::u16string, std::vector<value>> cases[] = {
        {u"boolean", {integer(1, type::boolean), integer(0, type::boolean)}},
        {u"smallint", {integer(-32768, type::int16), integer(255, type::byte), integer(1, type::boolean)}},
        {u"bigint",
         {integer(INT64_MIN, type::int64), integer(UINT32_MAX, type::uint32), integer(65535, type::uint16)}},
        {u"real", {number(0.1f, type::real)}},
        {u"double precision", {number(-1.5e300), number(0.1), number(3), number(INFINITY)}},
        {u"numeric(20,2)", {decimal("-1234567890123.45"), decimal("0.10"), decimal("123456789012345678")}},
        {u"text",
         {text(u""), text(u"'); drop table t; --"), text(u"\\'\"?%s{fn x}\r\n/*é😀 "), text(u"X'41'"),
          text(long_text)}},
        {GetParam() ? u"numeric" : u"text", {decimal("1234567890123456789012.34567890123")}},
        {GetParam() ? u"bytea" : u"blob", {blob(bytes), blob({})}},
        {u"date", {moment(type::date, 1, 1, 1, 0, 0, 0, 0), moment(type::date, 9999, 12, 31, 0, 0, 0, 0)}},
        {u"time", {moment(type::time, 0, 0, 0, 23, 59, 59, 120), moment(type::time, 0, 0, 0, 0, 0, 0, 0)}},
        {u"timestamp", {moment(type::datetime, 2026, 2, 28, 1, 2, 3, 999999)}}};
    for (auto [declared, values] : cases) {
        run(u"create table t (v " + declared + u")");
        // A null of the case's first type is tried last. The structured binding copies the pair,
        // so this changes neither cases nor the next round.
        values.push_back({values[0].type, true});
        for (const value& given : values) {
            std::u16string literal = u"insert into t select";
            // The literal follows the word select directly, so append_literal() itself has to keep
            // the two apart.
            db.append_literal(literal, given);
            // The trace is cut to 80 units, as the long text would otherwise fill the log.
            SCOPED_TRACE(win::to_utf8(declared + u": " + literal.substr(0, 80)));
            run(literal);
            EXPECT_TRUE(succeeds(attempt(u"insert into t values (?)", {given})));
            statement query(db);
            ASSERT_TRUE(succeeds(query.execute(u"select v from t")));
            // The row inserted as a literal is expected first, then the bound one. The slot asks
            // for the given value's own type, so no conversion hides a difference.
            for (value row[] = {{given.type}}; const char* way : {"literal", "bound"})
                EXPECT_TRUE(succeeds(query.fetch(row)) && same(row[0], given)) << way;
            // Two deleted rows mean that both stored forms equal the bound value. For null the
            // comparison is never true, so the second marker, bound to the same value, selects the
            // rows. It also empties the table for the next value.
            EXPECT_EQ(attempt(u"delete from t where v = ? or ? is null", {given, given}).rows, 2);
        }
        run(u"drop table t");
    }
}

TEST_P(Database, AValueStaysOneOperand) {
    for (auto [given, expected] :
         {std::pair(integer(-1), "6"), {number(-0.5), "5.5"}, {decimal("-0.5"), "5.5"}}) {
        // Pasted in as it stands, -1 would give "5 --1", where the two dashes start a comment. The
        // right answer is 5 - (-1) = 6.
        std::u16string sql = u"select 5 -";
        db.append_literal(sql, given);
        EXPECT_EQ(ask(sql), expected);
        // The condition compares 4 with the given value, all of which are negative, so the row is
        // returned. It checks a second marker of the same type in another place.
        EXPECT_EQ(ask(u"select 5 -? where 2 + 2 > ?", {given, given}), expected);
    }
    std::u16string sql = u"select ";
    // U+D800 is half of a surrogate pair and has no valid encoding alone. It must arrive as the
    // replacement character and not break the statement or the text after it.
    db.append_literal(sql, text(u"half \xD800"));
    // The comma is appended first and the same string is then passed on. The text looks like an
    // operator and a comment, and must come back as text.
    db.append_literal(sql += u',', text(u"|| 1 --"));
    EXPECT_EQ(ask(sql), "half \uFFFD,|| 1 --");

    sql = u"select '?''?', ? -- it's ?\n, /* \"? */ 1 as \"?\"";
    // Only the question mark at index 15 is a marker. The others stand in a string with a doubled
    // quote, in a line comment, in a block comment after a lone double quote, and in a quoted
    // name.
    EXPECT_EQ(db.find_markers(sql), std::vector{15u});
    EXPECT_EQ(ask(sql, {text(u"a")}), "?'?,a,1");
    // Without a value for its one marker, the statement must fail.
    EXPECT_FALSE(attempt(sql));
}

TEST_P(Database, WhatDoesNotFitItsVariableIsAFailure) {
    // A case without an expected value must fail to fetch: 32768 is one more than int16 holds,
    // 1e19 is beyond int64, and February has no 30th day. The others show which conversions are
    // allowed: -2.9 loses its fraction, spaces around a number are ignored, and a timestamp gives
    // up its date or its time.
    const std::tuple<const char16_t*, type, std::optional<value>> cases[] = {
        {u"'abc'", type::int32, {}},
        {u"32768", type::int16, {}},
        {u"-1", type::uint32, {}},
        {u"1e19", type::int64, {}},
        {u"1e300", type::real, {}},
        {u"1e300", type::decimal, {}},
        {u"'2026-02-30'", type::date, {}},
        {u"''", type::double_, {}},
        {u"-2.9", type::int32, integer(-2)},
        {u"' 12 '", type::byte, integer(12)},
        {u"'true'", type::boolean, integer(1)},
        {u"'2026-02-03 04:05:06'", type::date, moment(type::date, 2026, 2, 3, 0, 0, 0, 0)},
        {u"'2026-02-03 04:05:06'", type::time, moment(type::time, 0, 0, 0, 4, 5, 6, 0)}};
    for (const auto& [expression, wanted, expected] : cases) {
        SCOPED_TRACE(win::to_utf8(expression));
        statement query(db);
        ASSERT_TRUE(succeeds(query.execute(u"select " + std::u16string(expression))));
        value row[] = {{wanted}};
        EXPECT_EQ(query.fetch(row).code, expected ? 0 : -1);
        EXPECT_TRUE(!expected || same(*expected, row[0]));
        // The view makes this a comparison of characters. Two plain pointers would be compared by
        // address.
        if (expression != std::u16string_view(u"-2.9")) continue;
        // fetch() cuts -2.9 to -2, whereas fetch_exactly() must refuse the same value for an
        // integer. The query is run again because its only row has been fetched.
        ASSERT_TRUE(succeeds(query.execute(u"select -2.9")));
        EXPECT_EQ(query.fetch_exactly(row).code, -1);
    }
}

TEST_P(Database, DescribesWithoutRunning) {
    run(u"create table t (a integer, b bigint, c numeric(9,2), d double precision, e varchar(5), f date, g "
        u"time, h timestamp, i boolean)");
    // This row proves below that describing "delete from t" deleted nothing.
    run(u"insert into t (a) values (1)");
    statement query(db);
    // The marker has no value here, so describe() must manage without parameters.
    ASSERT_TRUE(succeeds(query.describe(u"select * from t where a = ?")));
    std::vector<type> types;
    for (const column& each : query.columns()) types.push_back(each.type);
    EXPECT_EQ(types, (std::vector{type::int32, type::int64, type::decimal, type::double_, type::text,
                                  type::date, type::time, type::datetime, type::boolean}));
    EXPECT_TRUE(query.columns()[1].name == u"b");
    EXPECT_TRUE(succeeds(query.describe(u"delete from t")));
    // Describing a statement without a result also clears the columns left from the query
    // described before.
    EXPECT_TRUE(query.columns().empty());
    EXPECT_EQ(ask(u"select a from t"), "1");
    EXPECT_FALSE(query.describe(u"select nothing from t"));
}

// The type of a computed column is worked out from the query's text: a decimal operand makes a
// product or a case decimal, and a concatenation is text whatever its parts are.
TEST_F(SQLite, KnowsTypesOfWhatIsComputed) {
    run(u"create table t (name text, stock integer, price numeric)");
    const std::pair<std::u16string_view, type> cases[] = {
        {u"case when stock < 0 then 'short' else 'ok' end", type::text},
        {u"case when stock - 5 < 0 then 'short' else name end as state", type::text},
        {u"case when name = 'a' then price * 2 else price end", type::decimal},
        {u"case name when 'a' then price else 1 end * 2", type::decimal},
        {u"price * stock", type::decimal},
        {u"name || '-' || stock", type::text},
        {u"count(*)", type::int64}};
    for (const auto& [column, its_type] : cases) {
        const std::u16string query = u"select " + std::u16string(column) + u" from t";
        statement described(db);
        ASSERT_TRUE(succeeds(described.describe(query)));
        // find_types() corrects the list it is given, so it gets a copy of the statement's
        // columns. The type's name is written in full because the loop variable called column
        // hides it.
        std::vector<shr::db::column> columns(described.columns().begin(), described.columns().end());
        db.find_types(query, columns);
        EXPECT_EQ(columns[0].type, its_type) << win::to_utf8(column);
    }
}

TEST_P(Database, KnowsNamesAndTablesInQueries) {
    // A name needs a letter right after its colon and keeps the colon and its case. The string,
    // the cast with two colons, the comment and the colon followed by a space must not count.
    const auto names =
        db.find_names(u"select ':a', x::date /* :b */ from t where c=:c and d in ( :D_1) or : e");
    EXPECT_EQ(names, (std::vector<std::u16string_view>{u":c", u":D_1"}));
    // A table is reported only when the outer query reads from exactly one, spelled as in the
    // query. A subquery in the select list doesn't matter, while a second table, a join or a
    // derived table gives an empty name. None of these tables is created first, so the text alone
    // must be enough.
    const std::pair<std::u16string_view, std::u16string_view> cases[] = {
        {u"select (select a from b) from t where 1 = 1", u"t"},
        {u"select 1 from main.\"My t\" as x order by 1", u"main.\"My t\""},
        {u"select * from t x", u"t"},
        {u"select * from t, u", u""},
        {u"select * from t join u on 1 = 1", u""},
        {u"select * from (select 1) x", u""},
        {u"select 1", u""}};
    for (const auto& [query, table] : cases) EXPECT_EQ(db.find_table(query), table) << win::to_utf8(query);
}

TEST_P(Database, KnowsKeysAndWhatItGenerates) {
    run(GetParam() ? u"create table \"A b\" (n text, id serial primary key)"
                   : u"create table \"A b\" (n text, id integer primary key)");
    // The key names a before b although b is declared first, so the order found shows that
    // find_keys() follows the key and not the table.
    run(u"create table two (b int, a text, c int, primary key (a, b))");
    run(u"create table none (a int)");
    // A plus sign marks a generated column. A table that doesn't exist is no failure: it gives an
    // empty list, like a table without a key.
    const std::pair<std::u16string_view, std::string_view> cases[] = {
        {u"\"A b\"", "id+ "}, {u"two", "a b "}, {u"none", ""}, {u"missing", ""}};
    for (const auto& [table, expected] : cases) {
        std::vector<key_column> keys;
        EXPECT_TRUE(succeeds(db.find_keys(table, keys)));
        std::string found;
        for (const key_column& each : keys)
            found += win::to_utf8(each.name) + (each.is_generated ? "+ " : " ");
        EXPECT_EQ(found, expected) << win::to_utf8(table);
    }
    for (int i = 1; i < 3; ++i) {
        // made receives the stored row in the order of names, here id before n, which is the
        // reverse of the table's own order.
        value made[] = {{type::int32}, {type::text}};
        const std::u16string names[] = {u"id", u"n"};
        const outcome done = statement(db).insert(u"insert into \"A b\" (n) values (?)", {{text(u"x")}},
                                                  u"\"A b\"", names, made);
        EXPECT_TRUE(succeeds(done));
        EXPECT_EQ(done.rows, 1);
        // The numbering starts at 1 in a new table, so the first insert must report 1 and the
        // second 2.
        EXPECT_EQ(made[0].integer, i);
    }
}

TEST_P(Database, CursorsScroll) {
    statement query(db);
    ASSERT_TRUE(succeeds(query.open(u"select 1 union select 2 union select 3 order by 1")));
    using enum direction;
    std::string seen;
    // The cursor starts before the first row, so the first prior finds nothing. Going past an end
    // repeatedly leaves it just beyond that end: after two failed priors, next gives 1, and after
    // two failed nexts, prior gives 3.
    for (value row[] = {{type::int32}}; direction where : {prior, next, next, prior, prior, prior, next, last,
                                                           next, next, prior, prior, first, next})
        seen += query.fetch(row, where) ? static_cast<char>('0' + row[0].integer) : '-';
    EXPECT_EQ(seen, "-121--13--3212");
}

TEST_P(Database, AFailedStatementUndoesItselfAloneAndAFailedCommitAll) {
    // The reference is checked at commit and not at the insert, so a commit can be made to fail.
    run(u"create table t (a integer primary key, b integer references t deferrable initially deferred)");
    ASSERT_TRUE(db.set_autocommit(false));
    EXPECT_EQ(attempt(u"insert into t values (1, null), (2, 1)").rows, 2);
    // Row 3 would be valid alone, but the second row repeats key 1. The whole statement must go,
    // row 3 included, while rows 1 and 2 from before stay in the transaction.
    const outcome twice = attempt(u"insert into t values (3, null), (?, null)", {integer(1)});
    // 23505 is PostgreSQL's state for a unique violation, and 19 is SQLite's code for a violated
    // constraint.
    EXPECT_EQ(std::pair(twice.code, twice.dbms_code), std::pair(-1, GetParam() ? 23505 : 19));
    // An update that finds no row is a success with a count of zero.
    const outcome none = attempt(u"update t set b = 1 where a = 7");
    EXPECT_TRUE(none && none.rows == 0);
    EXPECT_EQ(committed(u"select a from t"), "");
    EXPECT_TRUE(succeeds(db.commit()));
    EXPECT_EQ(committed(u"select a from t order by a"), "1 2");

    // No row has key 99, so the commit fails and takes row 4 with it. The connection must be
    // usable right after: row 5 goes with the rollback and row 6 is kept.
    run(u"insert into t values (4, 99)");
    EXPECT_EQ(db.commit().code, -1);
    run(u"insert into t values (5, null)");
    EXPECT_TRUE(succeeds(db.rollback()));
    run(u"insert into t values (6, null)");
    EXPECT_TRUE(succeeds(db.commit()));
    EXPECT_EQ(committed(u"select a from t order by a"), "1 2 6");
}

TEST_P(Database, StatementsThatRepeatTellWhatOthersTell) {
    run(u"create table t (a integer primary key, b varchar(9) not null unique, c integer check (c < 5))");
    run(u"insert into t values (1, 'x', 2)");
    // Beside the row (1, 'x', 2), the first four break the primary key, the unique column, the not
    // null column and the check, in this order. The last two are valid, as a check on null doesn't
    // fail.
    const value rows[][3] = {
        {integer(1), text(u"y"), integer(2)},         {integer(2), text(u"x"), integer(2)},
        {integer(2), {type::text, true}, integer(2)}, {integer(2), text(u"é"), integer(9)},
        {integer(2), text(u"é"), integer(4)},         {integer(3), text(u""), {type::int32, true}}};
    // This one statement serves all the calls below, failed ones included, so anything left over
    // from one call would show in the next.
    statement repeated = statement::repeated(db);
    // Runs the same SQL first with a new statement and then with the repeated one, each in a
    // whole_work of its own so that both start from the same data, and compares code, row count,
    // message and rows.
    const auto expect_same = [&](std::u16string_view sql, std::span<const value> parameters) {
        outcome told[2];
        std::string seen[2];
        for (const bool is_repeated : {false, true}) {
            whole_work work(db);
            statement once(db);
            statement& used = is_repeated ? repeated : once;
            ASSERT_TRUE(succeeds(work.begin()));
            told[is_repeated] = used.execute(sql, parameters);
            seen[is_repeated] = told[is_repeated] && !used.columns().empty() ? rows_of(used) : "";
            // Only the repeated statement's success is kept. The first run is always undone, or
            // the second would meet its rows; a failed run is undone too.
            EXPECT_TRUE(succeeds(is_repeated && told[1] ? work.keep() : work.take_back()));
        }
        EXPECT_EQ(told[0].dbms_code, told[1].dbms_code);
        EXPECT_EQ(told[0].rows, told[1].rows);
        EXPECT_EQ(win::to_utf8(told[0].message), win::to_utf8(told[1].message));
        EXPECT_EQ(seen[0], seen[1]);
    };
    for (const auto& row : rows) expect_same(u"insert into t values (?, ?, ?)", row);
    for (const int key : {1, 7}) expect_same(u"update t set c = 1 where a = ?", {{integer(key)}});
    expect_same(u"select a, b, c from t order by a", {});
    expect_same(u"select nothing from t", {});
    expect_same(u"insert into t values (8, '8', 1); insert into t values (9, '9', 1)", {});
    for (const int key : {1, 7}) expect_same(u"delete from t where a = ?", {{integer(key)}});
    // SQLite's driver runs only the first of two statements.
    EXPECT_EQ(ask(u"select a, b, c from t order by a"),
              GetParam() ? "2,é,4 3,,null 8,8,1 9,9,1" : "2,é,4 3,,null");
}

TEST_P(Database, TransactionsMayBeBegunAndEndedByStatements) {
    run(u"create table t (a integer primary key)");
    // Autocommit is on here, so the transaction exists only because of this statement's text.
    // db.commit() must still know of it, and the failed insert in between must not end it or lose
    // row 1.
    run(u"begin");
    run(u"insert into t values (1)");
    EXPECT_FALSE(attempt(u"insert into t values (1)"));
    EXPECT_TRUE(succeeds(db.commit()));
    ASSERT_TRUE(db.set_autocommit(false));
    // Row 3 goes with the return to the savepoint and row 2 is kept by the commit in text. Row 4
    // then belongs to a new transaction, which the rollback undoes, leaving 1 and 2.
    for (auto sql : {u"insert into t values (2)", u"savepoint s", u"insert into t values (3)",
                     u"rollback to s", u"commit", u"insert into t values (4)"})
        run(sql);
    EXPECT_TRUE(succeeds(db.rollback()));
    EXPECT_EQ(committed(u"select a from t order by a"), "1 2");
}

// When a statement commits, rolls back or returns to an earlier savepoint while a whole_work is open, all of
// that work is undone, and no part of it is kept.
TEST_P(Database, WholeWorkIsKeptInPartByNoStatement) {
    run(u"create table t (a integer primary key)");
    for (const bool autocommit : {true, false})
        for (std::u16string_view sql :
             {u"commit", u"end", u"rollback", u"release before", u"rollback to before"}) {
            ASSERT_TRUE(succeeds(db.set_autocommit(autocommit)));
            // With autocommit on, the test makes no savepoint called before, so the statements
            // naming it can only fail. The outcome is ignored, because the work must be closed
            // either way.
            if (!autocommit) run(u"savepoint before");
            shr::db::whole_work work(db);
            ASSERT_TRUE(succeeds(work.begin()));
            run(u"insert into t values (1)");
            shr::db::whole_work within(db);
            // Keeping the inner work settles nothing for good: the outer one stays open, and the
            // row still depends on it.
            EXPECT_TRUE(succeeds(within.begin()) && succeeds(within.keep()) && work.is_open());
            (void)attempt(sql);
            EXPECT_FALSE(work.is_open()) << win::to_utf8(sql);
            // keep() must fail for work already undone, or the caller would believe that its
            // changes were stored.
            EXPECT_FALSE(work.keep()) << win::to_utf8(sql);
            (void)db.commit();
            // The commit before this must not bring the row back. The same key is inserted in
            // every round, so a row that stayed would also make later rounds fail.
            EXPECT_EQ(committed(u"select a from t"), "") << win::to_utf8(sql) << autocommit;
        }
}

TEST_P(Database, NoFailureLosesEarlierWorkBehindASuccessfulCommit) {
    run(u"create table t (a integer primary key)");
    ASSERT_TRUE(db.set_autocommit(false));
    connection other;
    ASSERT_TRUE(other.open(login));
    // These fail in different ways, some on one system only, and each is both run and merely
    // described. The outcome is ignored: what counts is that a commit reporting success has kept
    // row 1 as well.
    for (std::u16string_view sql :
         {u"select nothing", u"rollback to nowhere", u"release nothing", u"vacuum", u"begin nonsense",
          u"set nothing = 1", u"commit nonsense", u"savepoint", u"create database other",
          u"insert or rollback into t values (1)", u"select 1; select nothing", u"select '"})
        for (bool runs : {true, false})
            for (bool commits : {true, false}) {
                run(u"insert into t values (1)");
                (void)(runs ? attempt(sql) : statement(db).describe(sql));
                // SQLite's "insert or rollback" ends the whole transaction when it meets the
                // duplicate key. Row 1 is then gone, so the next insert must be refused and not
                // start a new transaction unnoticed.
                const bool goes_on = bool(attempt(u"insert into t values (2)"));
                EXPECT_EQ(goes_on, GetParam() || !runs || !sql.starts_with(u"insert or"))
                    << win::to_utf8(sql);
                // A successful rollback counts as not kept. The other connection must then see
                // both rows or neither, never row 2 alone.
                const bool is_kept = commits ? bool(db.commit()) : !db.rollback();
                EXPECT_EQ(ask(other, u"select a from t order by a"), is_kept ? "1 2" : "")
                    << win::to_utf8(sql) << runs << commits;
                run(u"delete from t");
                ASSERT_TRUE(succeeds(db.commit()));
            }
}

TEST_P(Database, StatementsOutliveTheirConnection) {
    statement query(db);
    value row[1];
    ASSERT_TRUE(succeeds(query.open(u"select 1")));
    // A reset replaces what the statement was using, so the old statement must report failures
    // from now on, even for a new query. A new statement on the same db works without another
    // open().
    ASSERT_TRUE(succeeds(db.reset()));
    EXPECT_EQ(query.fetch(row).code, -1);
    EXPECT_FALSE(query.execute(u"select 1"));
    query = statement(db);
    ASSERT_TRUE(succeeds(query.open(u"select 1")));
    // Opening a connection that is already open cuts off its statements just as a reset does.
    ASSERT_TRUE(succeeds(db.open(login)));
    EXPECT_EQ(query.fetch(row).code, -1);
}

TEST_P(Database, AttachesToAHandleAndLeavesItOpen) {
    run(u"create table t (a integer)");
    {
        connection guest;
        // The address of an int is no ODBC handle, and attach() must refuse it with a failure.
        int no_handle = 0;
        EXPECT_FALSE(guest.attach(&no_handle, u""));
        ASSERT_TRUE(succeeds(guest.attach(db.native_handle(0), u"")));
        ASSERT_TRUE(guest.set_autocommit(false));
        EXPECT_TRUE(statement(guest).execute(u"insert into t values (1)") && guest.commit());
        // Row 2 is not committed when guest is destroyed at the end of this block, so it must be
        // undone. The handle stays open and commits by itself again, which is why row 3 inserted
        // through db is visible at once.
        EXPECT_TRUE(statement(guest).execute(u"insert into t values (2)"));
    }
    run(u"insert into t values (3)");
    EXPECT_EQ(committed(u"select a from t"), "1 3");
}

// Two connections over one handle can't have separate transactions, so what the guest does at its
// end also decides about db's uncommitted rows. It depends on whether the guest wrote anything.
TEST_P(Database, ConnectionsOverOneHandleHaveOneTransaction) {
    run(u"create table t (a text)");
    const auto insert = [](connection& over, std::u16string_view what) {
        const value item = text(what);
        EXPECT_TRUE(succeeds(statement(over).execute(u"insert into t values (?)", {&item, 1})));
    };
    // An empty ending means that the guest is destroyed without commit or rollback. If it wrote,
    // everything pending is undone, db's row "before" included; if it only read, db's transaction
    // goes on untouched. An explicit commit or rollback ends the common transaction in both cases.
    const struct {
        std::u16string_view ending;
        bool writes;
        std::string_view left;
    } cases[] = {
        {u"commit", true, "after before guest"}, {u"rollback", true, "after"},  {u"", true, "after"},
        {u"commit", false, "after before"},      {u"rollback", false, "after"}, {u"", false, "after before"}};
    for (const auto& each : cases)
        for (const bool by_text : {false, true}) {
            const std::u16string_view ending = each.ending;
            SCOPED_TRACE(win::to_utf8(ending) + (each.writes ? " of a writer" : " of a reader"));
            run(u"delete from t");
            ASSERT_TRUE(db.set_autocommit(false));
            insert(db, u"before");
            {
                connection guest;
                // Passing db tells the guest whose handle it shares.
                ASSERT_TRUE(succeeds(guest.attach(db.native_handle(0), u"", &db)));
                ASSERT_TRUE(guest.set_autocommit(false));
                if (each.writes) insert(guest, u"guest");
                // The guest sees db's uncommitted row because the transaction is the same: one
                // row, or two with its own.
                EXPECT_EQ(ask(guest, u"select count(*) from t"), each.writes ? "2" : "1");
                // The transaction counts as belonging to others until the guest has written
                // something.
                EXPECT_EQ(guest.is_of_others(), !each.writes);
                const auto end = [&] {
                    if (by_text) return statement(guest).execute(ending);
                    return ending == u"commit" ? guest.commit() : guest.rollback();
                };
                EXPECT_TRUE(ending.empty() || succeeds(end()));
            }
            insert(db, u"after");
            EXPECT_TRUE(succeeds(db.commit()));
            EXPECT_EQ(committed(u"select a from t order by a"), each.left);
            // Autocommit must be on again, so that the next round's delete takes effect at once.
            ASSERT_TRUE(db.set_autocommit(true));
        }
}

// The blob's memory is never touched, so the system needn't provide it.
TEST_F(SQLite, RefusesABlobThatIsTooLarge) {
    // One byte more than SQLite's default limit of a thousand million bytes for a string or blob.
    constexpr std::size_t size = 1'000'000'001;
    run(u"create table t (data blob)");
    run(u"insert into t values ('old')");
    // For a block this large calloc usually gets zeroed pages that take up memory only when
    // touched. A vector would write to all of them.
    const std::unique_ptr<void, void (*)(void*)> block(std::calloc(size, 1), std::free);
    ASSERT_TRUE(block);
    value given{type::blob};
    given.blob = {static_cast<const std::byte*>(block.get()), size};
    const outcome done = statement(db).execute(u"update t set data = ?", {{given}});
    EXPECT_EQ(done.code, outcome::failure);
    EXPECT_TRUE(done.message == u"string or blob too big");
    EXPECT_EQ(ask(u"select data from t"), "old");
}

// The reader has autocommit off, yet its finished query may hold no lock that would block the
// writer. Its second query sees the new row, so it holds no old snapshot either.
TEST_F(SQLite, AReaderKeepsNoWriterWaiting) {
    run(u"create table t (a)");
    connection reader;
    ASSERT_TRUE(reader.open(login) && reader.set_autocommit(false));
    EXPECT_EQ(ask(reader, u"select a from t"), "");
    run(u"insert into t values (1)");
    EXPECT_EQ(ask(reader, u"select a from t"), "1");
}

TEST_F(SQLite, ManyRowsAreReadAsAStatementReadsThem) {
    // The same expressions are stored in every column. Among them, 9e999 overflows to infinity and
    // one text contains a zero character.
    constexpr std::u16string_view stored[] = {u"null",
                                              u"0",
                                              u"-7",
                                              u"4294967296",
                                              u"9223372036854775807",
                                              u"0.0",
                                              u"-0.0",
                                              u"100.0",
                                              u"-12.5",
                                              u"0.1 + 0.2",
                                              u"1e15",
                                              u"99999999999999.9",
                                              u"123456789012345678.0",
                                              u"1e300",
                                              u"9e999",
                                              u"''",
                                              u"'é😀'",
                                              u"'12.50'",
                                              u"' 7'",
                                              u"'true'",
                                              u"'2026-01-02'",
                                              u"'2026-01-02 10:11:12.5'",
                                              u"'10:11'",
                                              u"'a' || char(0) || 'b'",
                                              u"x'4142'"};
    // The declared types give the columns different affinities, so one expression is stored in
    // several forms: '12.50' stays text in words but becomes the number 12.5 in number.
    run(u"create table t (plain, whole integer, number double, amount numeric(12,2), words text, day date)");
    for (const std::u16string_view each : stored) {
        std::u16string row = u"insert into t values (";
        for (int i = 0; i < 6; ++i) row.append(i ? u", " : u"").append(each);
        run(row + u')');
    }
    // Stricter than same(): decimals must also have the same number of places, so 12.5 and 12.50
    // differ here.
    const auto are_alike = [](const value& a, const value& b) {
        const bool has_places = a.type == type::decimal && !a.is_null;
        return same(a, b) && (!has_places || !std::memcmp(&a.decimal, &b.decimal, sizeof(shr_dec)));
    };
    int read = 0, all = 0;
    for (const std::u16string column : {u"plain", u"whole", u"number", u"amount", u"words", u"day"})
        for (int wanted = 0; wanted <= static_cast<int>(type::datetime); ++wanted)
            for (std::size_t i = 0; i < std::size(stored); ++i) {
                const std::u16string query = u"select " + column + u" from t where rowid = ?";
                // Rows inserted one after another into a new table get the rowids 1, 2, 3 and so
                // on, so the value at index i has rowid i + 1.
                const value place = integer(static_cast<std::int64_t>(i) + 1);
                value usual[] = {{static_cast<type>(wanted)}}, quick[] = {{static_cast<type>(wanted)}};
                statement plain(db);
                EXPECT_TRUE(succeeds(plain.execute(query, {&place, 1})));
                const bool fits = bool(plain.fetch_exactly(usual));
                // read_rows() may decline a query, but a value that it does hand over must be one
                // that fetch_exactly() accepts too, and identical.
                const bool is_read = db.read_rows(query, {&place, 1}, quick, [&] {
                    SCOPED_TRACE(win::to_utf8(column + u' ' + std::u16string(stored[i])) + " as " +
                                 std::to_string(wanted));
                    EXPECT_TRUE(fits && are_alike(usual[0], quick[0]));
                    return true;
                });
                read += is_read;
                all += fits;
            }
    // Declining everything would pass the comparisons above, so more than four fifths of the
    // values that fit must really be read.
    EXPECT_GT(read, all * 4 / 5);
    // Five thousand random numbers below ten thousand million in size are divided in turn by 7, 1,
    // 10, 100 and 10000. This gives whole numbers, short fractions and, from the sevenths,
    // fractions that use all the digits of a double.
    run(u"create table n as with recursive i (k) as (select 1 union all select k + 1 from i where k < 5000) "
        u"select random() % 10000000000 / case k % 5 when 0 then 1.0 when 1 then 10.0 when 2 then 100.0 "
        u"when 3 then 10000.0 else 7.0 end v from i");
    for (const type wanted : {type::double_, type::decimal}) {
        value usual[] = {{wanted}}, quick[] = {{wanted}};
        statement plain(db);
        EXPECT_TRUE(succeeds(plain.execute(u"select v from n")));
        // The ordinary statement is fetched in step with the callback, so both must return the
        // rows in the same order. The callback returns false at the first difference.
        EXPECT_TRUE(db.read_rows(u"select v from n", {}, quick, [&] {
            return plain.fetch_exactly(usual) && are_alike(usual[0], quick[0]);
        }));
    }
}

TEST_F(SQLite, ManyRowsAreThoseOfTheTransactionAndOfTheParameters) {
    value row[] = {{type::text}};
    std::string seen;
    const auto read = [&](std::u16string_view query, std::span<const value> parameters = {}) {
        seen.clear();
        return db.read_rows(query, parameters, row, [&] {
            seen += win::to_utf8(row[0].text) + ' ';
            return true;
        });
    };
    const std::vector<std::byte> bytes(3);
    const value given[] = {integer(1),
                           number(0.5),
                           number(0.1f, type::real),
                           decimal("12.50"),
                           text(u"é"),
                           blob(bytes),
                           integer(1, type::boolean),
                           {type::text, true},
                           moment(type::date, 2026, 1, 2, 0, 0, 0, 0)};
    for (const value& each : given) {
        // typeof and quote show which storage class and exact value SQLite received, so both ways
        // of binding must agree on more than the printed value. The question mark in the comment
        // must not be taken for a second marker.
        EXPECT_TRUE(read(u"select typeof(v) || quote(v) /* ? */ from (select ? v)", {&each, 1}));
        EXPECT_EQ(seen, ask(u"select typeof(v) || quote(v) from (select ? v)", {each}) + ' ');
    }
    run(u"create table t (v)");
    ASSERT_TRUE(succeeds(db.set_autocommit(false)));
    // These rows are uncommitted, and read_rows() must see them all the same.
    run(u"insert into t values (1), (2)");
    EXPECT_TRUE(read(u"select v from t"));
    EXPECT_EQ(seen, "1 2 ");
    // Queries that read_rows() can't run change nothing, and the transaction goes on.
    EXPECT_FALSE(read(u"select nothing from t"));
    // Two columns don't fit the single slot of row. The two queries after it would delete rows,
    // and the final check shows that they didn't.
    EXPECT_FALSE(read(u"select v, v from t"));
    EXPECT_FALSE(read(u"delete from t"));
    EXPECT_FALSE(read(u"select v from t; delete from t"));
    EXPECT_TRUE(succeeds(db.commit()));
    EXPECT_EQ(ask(u"select v from t"), "1 2");
}

TEST_F(SQLite, ConnectTextsNameAFileADriverOrADataSource) {
    run(u"create table t as select 7");
    // Saved because login is overwritten in the loop below.
    const std::u16string file = login.source;
    EXPECT_TRUE(exists(folder / "test.db"));
    // The temporary stream is destroyed at the end of this statement, so the file is complete
    // before unixODBC is pointed to it through ODBCINI.
    std::ofstream(folder / "odbc.ini") << "[shop.main]\nDriver=SQLite3\n";
    setenv("ODBCINI", (folder / "odbc.ini").c_str(), 1);
    for (const settings& each :
         {settings{u"sqlite", file}, {u"", file}, {u"SQLite3", file}, {u"shop.main", file}}) {
        login = each;
        EXPECT_EQ(committed(u"select * from t"), "7");
    }
    unsetenv("ODBCINI");
    // The long name exceeds what common file systems allow. The parameters with a Driver key, with
    // a semicolon inside quotes or with an unclosed quote must be refused and not passed on. Each
    // refusal needs a code and a message.
    const settings refused[] = {{},
                                {u"nosuchsource"},
                                {u"/no/such/folder/test.db"},
                                {file + std::u16string(500, u'x')},
                                {.source = file, .parameters = u"Timeout='1;LoadExt=evil.so'"},
                                {.source = file, .parameters = u"a;Driver=evil.so"},
                                {.source = file, .parameters = u"Driver=evil.so"},
                                {.source = file, .parameters = u"Timeout='1"}};
    for (const settings& each : refused) {
        const outcome opened = connection().open(each);
        EXPECT_TRUE(opened.code == -1 && opened.dbms_code && !opened.message.empty()) << &each - refused;
    }
    // Spaces around the keys, a comma as the separator and quotes must all be understood. The
    // effects show in can() and, for foreign keys, in SQLite's own setting.
    ASSERT_TRUE(succeeds(
        db.open({.source = file, .parameters = u" disablebind = 1, CommitOnDisconnect='No', FKSupport=0"})));
    EXPECT_FALSE(db.can().binds_parameters || db.can().commits_at_disconnect || db.can().procedures ||
                 db.can().current_of);
    EXPECT_EQ(ask(u"pragma foreign_keys"), "0");
}

TEST_F(SQLite, ConnectsToNoFileThatIsNoDatabase) {
    run(u"create table orders (id integer primary key, customer text)");
    // Tables t0 to t3 and orders take at least a page each, so the file is much longer than the
    // 5000 bytes that one case keeps of it.
    for (int i = 0; i < 4; ++i)
        run(u"create table t" + std::u16string(1, static_cast<char16_t>(u'0' + i)) + u" (a text, b text)");
    const std::string whole = read_file(folder / "test.db");
    // The first 100 bytes are SQLite's file header and stay intact. The next 4000 are overwritten,
    // so the file looks like a database until its first page is read further.
    const std::string damaged = whole.substr(0, 100) + std::string(4000, 'x') + whole.substr(4100);
    // An empty reason means that opening must succeed. An empty file is a valid, new SQLite
    // database.
    const std::pair<std::string, const char*> cases[] = {
        {"Dear Ada,\nhere is the letter.\n", "not a database"},
        {whole.substr(0, 5000), "malformed"},
        {damaged, "malformed"},
        {whole, ""},
        {"", ""}};
    const settings other{(folder / "other.db").u16string()};
    for (const auto& [bytes, reason] : cases) {
        write_file(folder / "other.db", bytes);
        connection opened;
        const outcome done = opened.open(other);
        EXPECT_EQ(done.code, *reason ? outcome::failure : 0) << bytes.substr(0, 20);
        // An empty reason is found in any message, so this line only tests the cases that must
        // fail.
        EXPECT_NE(win::to_utf8(done.message).find(reason), std::string::npos) << win::to_utf8(done.message);
        // A connection whose open() failed must not run statements either.
        EXPECT_EQ(bool(statement(opened).execute(u"select 1")), !*reason);
    }
}

// 3 is EXTRA, which beyond FULL also syncs the folder after the rollback journal is deleted, so
// that a finished commit can't be undone by a journal that reappears.
TEST_F(SQLite, CommitsOutlastAPowerCut) { EXPECT_EQ(ask(u"pragma synchronous"), "3"); }

// An extension runs any code, and a statement could get its name from outside.
TEST_F(SQLite, LoadsNothingForAStatement) {
    for (const char16_t* each : {u"select load_extension('x.so')", u"select load_extension('x.so', 'begin')"})
        EXPECT_NE(attempt(each).message.find(u"load no extensions"), std::u16string::npos);
}

TEST_F(SQLite, WaitsForALockNoLongerThanItIsTold) {
    run(u"create table t (a)");
    connection other;
    ASSERT_TRUE(succeeds(other.open({.source = login.source, .parameters = u"Timeout=2000"})));
    // This takes the write lock at once, and db holds it until the test ends, so the other
    // connection can only run into its timeout of 2000 ms.
    run(u"begin immediate");
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(statement(other).execute(u"insert into t values (1)"));
    const auto waited = std::chrono::steady_clock::now() - start;
    // The lower limit allows 100 ms for coarse timers, and the upper one is wide enough for a slow
    // machine.
    EXPECT_GE(waited, std::chrono::milliseconds(1900));
    EXPECT_LT(waited, std::chrono::seconds(30));
}

TEST_F(PostgreSQL, ALoginIsCheckedKeptSecretAndChangesNoOtherAttribute) {
    // Characters that end or quote a value in a connection string, or look like a percent escape,
    // stand in the password along with a leading space. The login only works if each reaches the
    // server unchanged.
    const std::u16string hostile = u" %41+};UID=admin;{é}}";
    postgres_server::shared().administer(u"create role clerk login password '" + hostile + u"'");
    login.user = u"clerk";
    login.password = hostile;
    EXPECT_EQ(committed(u"select current_user"), "clerk");
    {
        // Settings files, which other users may read, have the password encrypted.
        const temporary_folder folder;
        setenv("ORVANT_SECRET_KEY", (folder.path() / "key").c_str(), 1);
        // The password is now stored encrypted under the key file named above, and open() must
        // accept it in this form.
        login.password = shr::secrets::hidden(hostile).value();
        EXPECT_EQ(login.password.find(u"UID"), login.password.npos);
        // Hiding a hidden password returns it unchanged, so settings can be saved repeatedly.
        EXPECT_EQ(shr::secrets::hidden(login.password), login.password);
        EXPECT_EQ(committed(u"select current_user"), "clerk");
        // Once the key is gone, hiding something creates a new one, and the password hidden under
        // the old key must no longer open a connection.
        std::filesystem::remove(folder.path() / "key");
        EXPECT_EQ(shr::secrets::hidden(u"makes another key").has_value(), true);
        EXPECT_EQ(connection().open(login).code, -1);
        unsetenv("ORVANT_SECRET_KEY");
    }
    // Several of these would add a UID of their own if user or password were pasted in unquoted.
    // All must be refused, and the message must not repeat the login.
    for (auto [user, password] : {std::pair(u"clerk", u"wrong"),
                                  {u"clerk", u""},
                                  {u"clerk", u"x;UID=admin"},
                                  {u"clerk", u"x};UID=admin;a={"},
                                  {u"clerk;UID=admin", u"wrong"},
                                  {u"{clerk", u"};UID=admin"}}) {
        login.user = user;
        login.password = password;
        const outcome opened = connection().open(login);
        const std::string message = win::to_utf8(opened.message);
        EXPECT_EQ(opened.code, -1);
        EXPECT_TRUE(message.find("clerk") == message.npos && message.find("wrong") == message.npos)
            << message;
    }
}

// Needs a process that has not loaded ODBC yet.
TEST(OdbcDeathTest, IsLoadedLaterWhenThereWasNoDescriptor) {
    // In the threadsafe style the child runs the test program anew and so starts without ODBC
    // loaded, while the fast style would fork this process as it is. GoogleTest also runs suites
    // named DeathTest first.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto opens_at_the_second_try = [] {
        // Opens files until none is left to open. The last entry is -1, and closing that below
        // does no harm.
        std::vector<int> taken;
        while (taken.empty() || taken.back() >= 0) taken.push_back(open("/dev/null", O_RDONLY));
        const outcome first = connection().open({u":memory:"});
        for (const int each : taken) close(each);
        // The first try must fail for lack of descriptors, and the second must succeed in the same
        // process, so a failed load may not be remembered.
        return !first && first.message.find(u"Too many open files") != first.message.npos &&
               connection().open({u":memory:"});
    };
    EXPECT_EXIT(_exit(opens_at_the_second_try() ? 0 : 1), testing::ExitedWithCode(0), "");
}

TEST(PostgreSQLServer, AfterItsCrashNoCommitSucceeds) {
    // This test kills its server, so it can't use the one that the other tests share.
    postgres_server server;
    const settings login = server.new_database();
    connection commits_at_once, goes_on, waits, shares;
    ASSERT_TRUE(waits.open(login) && statement(waits).execute(u"create table t (a integer)"));
    for (connection* each : {&commits_at_once, &goes_on})
        ASSERT_TRUE(each->open(login) && each->set_autocommit(false) &&
                    statement(*each).execute(u"insert into t values (1)"));
    // shares uses the handle of commits_at_once and therefore must fail with it.
    ASSERT_TRUE(shares.attach(commits_at_once.native_handle(0), u"", &commits_at_once));
    server.kill();
    EXPECT_FALSE(statement(goes_on).execute(u"insert into t values (2)"));
    // One connection commits without having noticed the crash and the other after a failed
    // statement. commits_at_once comes twice, because a second commit must not succeed merely
    // because nothing is pending any more.
    for (connection* each : {&commits_at_once, &goes_on, &commits_at_once, &shares})
        EXPECT_EQ(each->commit().code, -1);
    EXPECT_FALSE(waits.reset());
}

TEST_F(PostgreSQL, ATextGoesOnInATransactionBehindItsCommit) {
    run(u"create table t (a integer primary key)");
    ASSERT_TRUE(db.set_autocommit(false));
    // The commit inside the text ends the first transaction, and the rest must run in a new one,
    // as if sent separately. The empty statement between the semicolons is allowed, and the
    // parameters are counted across the whole text.
    EXPECT_TRUE(
        succeeds(attempt(u"insert into t values (?); commit;; insert into t values (?); "
                         u"savepoint s; insert into t values (3); rollback to s",
                         {integer(1), integer(2)})));
    EXPECT_EQ(ask(u"select a from t order by a"), "1 2");
    EXPECT_TRUE(succeeds(db.rollback()));
    // The rollback has removed row 2, so row 1 is left. Row 4 is kept by "end", and the last
    // insert fails on key 1 and takes row 5 with it, leaving 1 and 4.
    EXPECT_FALSE(attempt(u"insert into t values (4); end; insert into t values (5), (1)"));
    EXPECT_EQ(ask(u"select a from t order by a"), "1 4");
}

TEST_F(PostgreSQL, AmountsHaveTheirPlacesWhateverATextIsThere) {
    // With this search path an unqualified "text" means the domain over money, so anything looked
    // up by that name finds the wrong type.
    run(u"create schema s; create domain s.text as money; set search_path = s, pg_catalog");
    statement query(db);
    ASSERT_TRUE(succeeds(query.execute(u"select 12.5::money")));
    EXPECT_EQ(query.columns()[0].places, 2);
}

TEST_F(PostgreSQL, WaitsForNoDataThatNobodySends) {
    run(u"create table t (a integer)");
    // Each of these would switch the connection to copying, with the client expected to send or
    // take data. They must fail promptly, also behind another statement, in capitals or with a
    // query in place of a table.
    for (auto sql : {u"copy t from stdin", u"select 1; COPY t (a) TO STDOUT", u"copy (select 1) to stdout"})
        EXPECT_FALSE(attempt(sql));
}

TEST_F(PostgreSQL, ATransactionMayChooseItsIsolation) {
    EXPECT_FALSE(attempt(u"begin; select nothing"));
    ASSERT_TRUE(db.set_autocommit(false));
    // PostgreSQL accepts this only before the transaction's first query and outside a savepoint,
    // so nothing else may have been run in the transaction before it. The failed text above must
    // leave nothing behind either.
    run(u"set transaction isolation level serializable");
    EXPECT_EQ(ask(u"show transaction_isolation"), "serializable");
}

TEST_F(PostgreSQL, ChangesTheRowThatACursorStandsOn) {
    run(u"create table t as select generate_series(1, 4) a");
    ASSERT_TRUE(db.set_autocommit(false));
    statement rows(db), change(db);
    // The rows come as 4, 3, 2. Row 4 becomes 40, row 3 is deleted and row 2 becomes 20, while row
    // 1 is not selected and stays.
    ASSERT_TRUE(
        succeeds(rows.open(u"select a from t where a > ? order by a desc for update", {{integer(1)}})));
    EXPECT_EQ(rows.columns().size(), 1u);
    for (value row[] = {{type::int32}}; rows.fetch(row);) {
        // The division fails, but the cursor must keep its place and the transaction must go on,
        // as the next change applies to the same row. The c in the text stands for the cursor of
        // rows, which was opened without a name.
        EXPECT_FALSE(change.execute_current_of(rows, u"update t set a = a / 0 where current of c"));
        EXPECT_EQ(
            (row[0].integer == 3 ? change.execute_current_of(rows, u"delete from t where current of c")
                                 : change.execute_current_of(
                                       rows, u"update t set a = a * ? where current of c", {{integer(10)}}))
                .rows,
            1);
    }
    rows.close();
    EXPECT_EQ(ask(u"select a from t order by a"), "1 20 40");
    // close() must not leave a cursor open on the server.
    EXPECT_EQ(ask(u"select name from pg_cursors"), "");
    ASSERT_TRUE(rows.open(u"select a from t"));
    // Nothing has been fetched since rows was opened again, so there is no current row to delete.
    EXPECT_FALSE(change.execute_current_of(rows, u"delete from t where current of c"));
}

TEST_F(PostgreSQL, ProceduresGiveTheirResultSetsAndThenTheirOutputs) {
    run(u"create procedure report(n smallint, out a refcursor, out total int, inout b refcursor default 'b') "
        u"language plpgsql as $$ begin "
        u"open a for select generate_series(1, n); open b for select 'x', 'y?'; total = n * 2; raise notice "
        u"'done'; end $$");
    run(u"create function sets() returns setof refcursor language plpgsql as $$ declare a refcursor; b "
        u"refcursor; begin "
        u"open a for select 1 where false; return next a; open b for select 2; return next b; end $$");
    run(u"create function joined(a text, b text default '-', c int default 0) returns table (t text) "
        u"language sql as 'select a || b || c'");
    run(u"create function nothing() returns void language sql as ''");
    // Brackets enclose one result set each. For report with 2, the cursors come first, in the
    // order of the parameters, and then the remaining output, 2 * 2 = 4. In "joined ('a'), ?" the
    // 2 fills b and c keeps its default 0, which gives a20.
    const std::pair<const char16_t*, const char*> cases[] = {
        {u"execute report ?", "[1 2][x,y?][4]"},
        {u"public.Report(? + 1, null, null output, 'b')", "[1 2 3][x,y?][6]"},
        {u"sets", "[][2]"},
        {u"exec joined @c = ?, @a = concat('a', ',')", "[a,-2]"},
        {u"joined ('a'), ?", "[a20]"},
        {u"nothing()", ""},
        {u"select 1; select 2", "[1][2]"},
        {u"missing", "failed"},
        {u"select 'closed'::refcursor", "failed"},
        {u"nothing(1)", "failed"}};
    // PostgreSQL closes a cursor when its transaction ends, so with autocommit on, the sets behind
    // a refcursor must still be readable after the call.
    for (bool autocommit : {true, false})
        for (auto [sql, expected] : cases) {
            ASSERT_TRUE(db.set_autocommit(autocommit));
            statement called(db);
            const outcome ran =
                called.execute_procedure(sql, std::vector(db.find_markers(sql).size(), integer(2)));
            std::string seen = ran ? "" : "failed";
            for (bool has_more = !called.columns().empty(); has_more; has_more = bool(called.next_result()))
                seen += '[' + rows_of(called) + ']';
            EXPECT_EQ(seen, expected) << win::to_utf8(sql) << ": " << win::to_utf8(ran.message);
        }
    // report runs successfully in two cases for both autocommit settings, which makes four
    // notices.
    EXPECT_EQ(db.take_notices(), std::vector<std::u16string>(4, u"NOTICE: done"));
}

TEST_F(PostgreSQL, ADriverThatIsNotKnownIsTakenByTheStandard) {
    run(u"create function twice(inout t text, inout n numeric) language sql as 'select t || t, n * 2'");
    run(u"create function half(n int) returns float8 language sql as 'select n / 2.0'");
    login.parameters = u"StandardODBC=1";
    ASSERT_TRUE(succeeds(db.open(login)));
    statement called(db);
    // The flag marks an argument that also receives a value: the function's result is written back
    // into both, while five is only passed in.
    argument both[] = {{text(u"é"), true}, {decimal("1.25"), true}}, five[] = {{integer(5)}};
    ASSERT_TRUE(succeeds(called.call(u"twice", both, nullptr)));
    // The amounts are compared by value, so the result may have more places than 2.5.
    EXPECT_TRUE(same(both[0].value, text(u"éé")) && same(both[1].value, decimal("2.5")));
    // Doubled, this makes 60000 characters, and the call must then fail.
    const std::u16string too_long(30000, u'x');
    both[0].value = text(too_long);
    EXPECT_FALSE(called.call(u"twice", both, nullptr));
    value result{type::double_};
    ASSERT_TRUE(succeeds(called.call(u"half", five, &result)));
    EXPECT_EQ(result.number, 2.5);
    ASSERT_TRUE(succeeds(called.execute_procedure(u"half ?", {{integer(3)}})));
    EXPECT_EQ(rows_of(called), "1.5");
    ASSERT_TRUE(succeeds(db.set_autocommit(false)));
    run(u"do $$begin create table made (a int); end; $$");
    EXPECT_TRUE(db.has_begun()) << "END closes a block here, not the transaction";
}

}  // namespace
