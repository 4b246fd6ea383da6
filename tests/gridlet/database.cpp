#include "gridlet/database/access.h"

#include <signal.h>
#include <sys/wait.h>

#include <random>

#include "../postgres.h"
#include "gridlet/database/copier.h"
#include "gridlet/exchange/text.h"
#include "gridlet/rows/itemtext.h"
#include "host.h"
#include "shr/textview.h"

namespace {

using gridlet::buffer;
using gridlet::event;
using gridlet::status;
using namespace tests;

constexpr std::u16string_view orders =
    u"update orders\n"
    u"retrieve (string city, long ids[])\n"
    u"    select id, customer, city, ordered, amount, weight, paid, \"order\" from orders\n"
    u"    where city = :city or id in (:ids) order by id;\n"
    u"end retrieve\n"
    u"long id key generated\nstring customer\nstring city = 'Rom'\ndatetime ordered\n"
    u"decimal{2} amount\ndouble weight\nboolean paid\nstring place source 'order'\n";

// A Gridlet with its rows and its database access.
struct opened {
    explicit opened(shr::db::connection& over, std::u16string_view text = orders) : given(text) {
        access.use([&over] { return std::shared_ptr<shr::db::connection>(&over, [](auto*) {}); });
    }
    std::int32_t retrieve(std::u16string_view city = u"Rom", std::vector<int> ids = {}) {
        std::vector<gridlet::argument_values> arguments(2);
        arguments[0].items = {text(city)};
        arguments[1].is_array = true;
        for (const int each : ids) arguments[1].items.push_back(number(each));
        return access.retrieve(given.definition, given.rows, arguments);
    }
    std::int32_t update(bool resets = true) {
        return access.update(given.definition, given.rows, documents, resets);
    }
    void set(std::size_t place, std::size_t column, const value& item) {
        EXPECT_TRUE(given.rows.set(given.rows.at(buffer::main, place), column, item));
    }
    std::string row(std::size_t place) {
        std::string all;
        for (std::size_t i = 0; i < given.rows.columns().size(); ++i)
            all += (i ? "|" : "") +
                   narrow(gridlet::text_of(given.rows.get(given.rows.at(buffer::main, place), i)));
        return all;
    }

    sample given;
    std::function<std::int32_t(event, std::span<const value>)> on_event;
    std::vector<event> heard;
    gridlet::opened_documents documents;
    gridlet::database_access access{
        [this](event happened, std::initializer_list<value> arguments) {
            if (happened != event::retrieverow) heard.push_back(happened);
            return on_event ? on_event(happened, {arguments.begin(), arguments.size()}) : 0;
        },
        [this](event) { return bool(on_event); }};
};

class GridletDatabase : public testing::TestWithParam<bool> {
  protected:
    void SetUp() override {
        std::filesystem::create_directories(folder);
        login = GetParam() ? postgres_server::shared().new_database()
                           : shr::db::settings{(folder / "test.db").u16string()};
        for (shr::db::connection* each : {&db, &other}) ASSERT_TRUE(each->open(login));
        run(GetParam()
                ? u"create table orders (id serial primary key, customer text, city text, ordered timestamp, "
                  u"amount numeric(10,2), weight double precision, paid boolean, \"order\" text)"
                : u"create table orders (id integer primary key, customer text, city text, ordered "
                  u"timestamp, "
                  u"amount numeric(10,2), weight double, paid boolean, \"order\" text)");
        run(u"insert into orders (customer, city, ordered, amount, weight, paid, \"order\") values "
            u"('Ada', 'Rom', '2026-01-31 10:11:00', 12.50, 0.1, '1', 'a'), "
            u"('Bob', 'Rom', null, 3, 1.5, '0', null), ('Eve', 'Oslo', null, null, null, null, 'c')");
    }
    ~GridletDatabase() override { std::filesystem::remove_all(folder); }
    void run(std::u16string_view sql) {
        const auto done = shr::db::statement(other).execute(sql);
        EXPECT_TRUE(bool(done)) << win::to_utf8(done.message);
    }
    std::string ask(std::u16string_view sql) {
        shr::db::statement query(other);
        std::string all;
        if (const auto done = query.execute(sql); !done) return win::to_utf8(done.message);
        std::vector<value> row(query.columns().size());
        while (query.fetch(row)) {
            for (const value& each : row) all += (each.is_null ? "null" : win::to_utf8(each.text)) + ",";
            all.back() = ' ';
        }
        return all;
    }

    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("gridlets " + std::to_string(getpid()));
    shr::db::settings login;
    shr::db::connection db, other;
};
INSTANTIATE_TEST_SUITE_P(Both, GridletDatabase, testing::Bool(),
                         [](auto& it) { return it.param ? "PostgreSQL" : "SQLite"; });

TEST_P(GridletDatabase, RetrievesWithArguments) {
    opened it(db);
    EXPECT_EQ(it.retrieve(), 2) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(it.row(0), "1|Ada|Rom|2026-01-31 10:11:00|12.50|0.1|1|a");
    EXPECT_EQ(it.row(1), "2|Bob|Rom||3.00|1.5|0|");
    EXPECT_EQ(it.retrieve(u"nowhere", {1, 3}), 2);
    EXPECT_EQ(it.row(1), "3|Eve|Oslo|||||c");
    EXPECT_EQ(it.retrieve(u"' or 1 = 1 --"), 0);
    it.heard.clear();
    it.on_event = [](event happened, std::span<const value> given) {
        return happened == event::retrieverow && given[0].integer == 1 ? 1 : 0;
    };
    EXPECT_EQ(it.retrieve(), 1);
    EXPECT_EQ(it.heard, (std::vector{event::retrievestart, event::sql}));
    it.given.definition.select = u"select 1";
    EXPECT_EQ(it.retrieve(), -1);
    EXPECT_EQ(it.heard.back(), event::dberror);
}

TEST_P(GridletDatabase, WritesChangesAndTakesTheNewKeys) {
    for (const bool autocommit : {true, false}) {
        ASSERT_TRUE(db.set_autocommit(autocommit));
        opened it(db);
        ASSERT_EQ(it.retrieve(u"Rom", {3}), 3);
        it.set(0, 4, decimal("99.999"));
        it.set(0, 3, {type::datetime, true});
        it.given.rows.erase(buffer::main, 1);
        const auto added = it.given.rows.insert(buffer::main, 0, status::new_);
        ASSERT_TRUE(it.given.rows.set(added, 1, text(u"O'Hara \"?\" é")));
        it.given.rows.insert(buffer::main, 0, status::new_);  // without values, so it isn't written
        ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
        EXPECT_EQ(it.heard.back(), event::updateend);
        EXPECT_EQ(shown(it.given.rows.get(added, 0)), autocommit ? "4" : "5");
        EXPECT_EQ(it.given.rows.count(buffer::deleted), 0u);
        EXPECT_EQ(it.given.rows.status_of(added), status::unchanged);
        if (!autocommit) {
            EXPECT_EQ(ask(u"select count(*) from orders"), "3 ");
            ASSERT_TRUE(db.commit());
        }
        EXPECT_EQ(ask(u"select id, customer from orders order by id"),
                  autocommit ? win::to_utf8(u"1,Ada 3,Eve 4,O'Hara \"?\" é ")
                             : win::to_utf8(u"1,Ada 4,O'Hara \"?\" é 5,O'Hara \"?\" é "));
        EXPECT_EQ(ask(u"select ordered, cast(amount as int) from orders where id = 1"), "null,100 ");
        if (autocommit) run(u"update orders set city = 'Rom' where id = 4");
        run(u"update orders set ordered = '2026-01-31 10:11:00' where id = 1");
    }
}

TEST_P(GridletDatabase, WritesTheKeysThatItIsGivenAndTakesTheOthers) {
    ASSERT_TRUE(db.set_autocommit(false));
    opened it(db);
    std::u16string mistake;
    ASSERT_EQ(gridlet::read_text(it.given.definition, it.given.rows, u"id,customer\n12,Kim\n,Lee\n7,Max\n",
                                 gridlet::comma_separated, {}, mistake),
              3);
    ASSERT_EQ(it.update(false), 1) << win::to_utf8(it.access.error_message());
    const std::string key = shown(it.given.rows.get(1, 0));
    ASSERT_TRUE(db.rollback());
    run(u"insert into orders (id, customer) values (" + wide(key) + u", 'Pia')");
    // Pia's row has the key that Lee's lost row had, so Lee's row gets a new one.
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    ASSERT_TRUE(db.commit());
    EXPECT_EQ(ask(u"select id from orders where customer in ('Kim', 'Max') order by id"), "7 12 ");
    EXPECT_EQ(ask(u"select id from orders where customer = 'Lee'"), shown(it.given.rows.get(1, 0)) + " ");
    it.given.rows.insert(buffer::main, 0, status::new_changed);
    it.given.rows.move(buffer::main, 0, 1, buffer::deleted, 0);
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
}

TEST_P(GridletDatabase, TakesKeysOfEveryType) {
    run(GetParam()
            ? u"create table notes (id uuid default gen_random_uuid() primary key, body text)"
            : u"create table notes (id text default (lower(hex(randomblob(16)))) primary key, body text)");
    run(GetParam() ? u"create table marks (id int generated always as identity primary key, body text)"
                   : u"create table marks (id integer primary key, body text)");
    std::u16string mistake;
    for (const std::u16string_view table : {u"notes", u"marks"})
        for (const bool is_told : {true, false}) {
            std::u16string made = gridlet::definition_from_select(
                db, u"select id, body from " + std::u16string(table), u"", mistake);
            const std::size_t place = made.find(u" generated");
            ASSERT_NE(place, made.npos) << narrow(made);
            if (!is_told) made.erase(place, 10);
            opened it(db, made);
            const auto row = it.given.rows.insert(buffer::main, 0, status::new_);
            for (const char16_t* body : {u"one", u"two"}) {
                ASSERT_TRUE(it.given.rows.set(row, 1, text(body)));
                EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
            }
            EXPECT_FALSE(it.given.rows.get(row, 0).is_null);
        }
    opened given(db, u"update marks\nlong id key generated\nstring body\n");
    ASSERT_TRUE(given.given.rows.set(given.given.rows.insert(buffer::main, 0, status::new_), 0, number(77)));
    EXPECT_EQ(given.update(), 1) << win::to_utf8(given.access.error_message());
    EXPECT_EQ(ask(u"select id from marks where id > 70"), "77 ");
}

TEST_P(GridletDatabase, KnowsWhatTheDatabaseHasPutIntoNewRows) {
    run(u"create table bills (id int primary key, state text default 'open', note text)");
    opened it(db, u"update bills\nlong id key\nstring state\nstring note\n");
    it.given.rows.insert(buffer::main, 0, status::new_);
    it.set(0, 0, number(5));
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(it.row(0), "5|open|");
    it.set(0, 1, text(u"paid"));
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
}

TEST_P(GridletDatabase, InsertsBesideJoinedColumnsThatDoNotSaySo) {
    opened it(db, u"update orders\nlong id key generated\nstring customer\nstring country\n");
    it.given.rows.insert(buffer::main, 0, status::new_);
    it.set(0, 1, text(u"Kim"));
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(it.row(0), "4|Kim|");
}

TEST_P(GridletDatabase, CutsNoAmounts) {
    opened it(db,
              u"retrieve\nselect id, amount from orders where id < 3 order by id desc\nend retrieve\n"
              u"long id\nlong amount\n");
    EXPECT_EQ(it.retrieve(), -1);
    EXPECT_EQ(it.given.rows.count(buffer::main), 0u);
    EXPECT_EQ(win::to_utf8(it.access.error_message()), std::string("Row 2: The value ") +
                                                           (GetParam() ? "12.50" : "12.5") +
                                                           " of column amount does not fit its variable");
}

// A failed retrieval leaves the old rows: after a wrong statement, wrong columns, or a wrong value in the
// second row.
TEST_P(GridletDatabase, KeepsRowsWhenOthersCannotBeHad) {
    opened it(db, u"update orders\nlong id key\nlong amount\n");
    it.given.definition.select = u"select id, 5 from orders order by id";
    ASSERT_EQ(it.retrieve(), 3);
    it.set(0, 1, number(7));
    const std::uint32_t id = it.given.rows.id_of(it.given.rows.at(buffer::main, 0));
    for (const char16_t* select : {u"select id, amount from nowhere", u"select id from orders",
                                   u"select id, amount from orders where id < 3 order by id desc"})
        for (const int start : {0, 2}) {  // 2: new rows are appended
            it.on_event = [&](event happened, auto) { return happened == event::retrievestart ? start : 0; };
            it.given.definition.select = select;
            EXPECT_EQ(it.retrieve(), -1);
            EXPECT_EQ(it.given.rows.count(buffer::main), 3u);
            EXPECT_EQ(it.row(0), "1|7");
        }
    EXPECT_EQ(it.given.rows.find(id), it.given.rows.at(buffer::main, 0));
    EXPECT_EQ(shown(it.given.rows.retrieved(it.given.rows.at(buffer::main, 0), 1)), "5");
}

TEST_P(GridletDatabase, LeavesTheDatabaseToOthersWhenItIsRefused) {
    ASSERT_TRUE(db.set_autocommit(false));
    opened it(db);
    ASSERT_EQ(it.retrieve(), 2);
    ASSERT_TRUE(db.commit());  // a select begins a transaction on PostgreSQL
    run(u"update orders set customer = 'Zoe' where id = 2");
    it.set(0, 1, text(u"Kim"));
    it.set(1, 1, text(u"Lee"));
    EXPECT_EQ(it.update(), -1);
    EXPECT_FALSE(db.has_begun());
    run(u"update orders set customer = 'Max' where id = 1");
}

// Triggers and types of columns change what was written.
TEST_P(GridletDatabase, KnowsWhatTheDatabaseHasMadeOfRows) {
    if (GetParam()) {
        run(u"create table prices (id int primary key, price numeric(12,2), changes int default 0)");
        run(u"create function count_change() returns trigger language plpgsql as "
            u"'begin new.changes = old.changes + 1; return new; end'");
        run(u"create trigger counts before update on prices for each row execute function count_change()");
    } else {
        run(u"create table prices (id int primary key, price numeric(12,2), changes int default 0) without "
            u"rowid");
        run(u"create trigger counts after update of price on prices begin update prices set changes = "
            u"old.changes + 1, price = round(new.price, 2) where id = new.id; end");
    }
    opened it(db, u"update prices\nlong id key\ndecimal price\nlong changes\n");
    it.given.rows.insert(buffer::main, 0, status::new_);
    it.set(0, 0, number(1));
    for (const bool resets : {true, false}) {
        it.set(0, 1, decimal("1.8981"));
        ASSERT_EQ(it.update(resets), 1) << win::to_utf8(it.access.error_message());
    }
    EXPECT_EQ(it.row(0), GetParam() ? "1|1.90|1" : "1|1.9|1");
    it.given.rows.reset_update();
    it.set(0, 0, number(2));
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    it.given.rows.erase(buffer::main, 0);
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(ask(u"select count(*) from prices"), "0 ");
}

// Compares new rows after an update with the table, for all types of items and columns.
TEST_P(GridletDatabase, HoldsNewRowsAsTheTableDoes) {
    if (GetParam()) GTEST_SKIP() << "its columns take nothing else";
    constexpr std::u16string_view kinds[] = {u"string",     u"long",   u"longlong", u"decimal",
                                             u"decimal{2}", u"double", u"real",     u"boolean",
                                             u"date",       u"time",   u"datetime"},
                                  declared[] = {u"integer", u"varchar(3)", u"numeric(12,2)", u"double",
                                                u"blob",    u"",           u"charint"},
                                  given[] = {u"",
                                             u"5",
                                             u"1.50",
                                             u"007",
                                             u"-0.30000000000000004",
                                             u"1e300",
                                             u"9007199254740993",
                                             u"123456789012345678.25",
                                             u"\u00E9\U0001F600",
                                             u"\xD83D half",
                                             u"2026-01-31",
                                             u"10:11:12.5",
                                             u"2026-01-31 10:11"};
    std::u16string columns =
                       u"(id integer primary key, word text not null on conflict replace default 'none'",
                   definition = u"long id key\nstring word\n";
    for (std::size_t kind = 0; kind < std::size(kinds); ++kind)
        for (std::size_t i = 0; i < std::size(declared); ++i) {
            const std::u16string name = u"c" + shr::digits(kind) + u"_" + shr::digits(i);
            columns += u", " + name + u' ' + std::u16string(declared[i]);
            definition += std::u16string(kinds[kind]) + u' ' + name + u'\n';
        }
    const struct {
        std::u16string_view trigger, other_column;
    } cases[] = {
        {u"", u""},
        {u"", u"string again source 'c0_1'\n"},
        {u"create trigger makes after insert on made begin "
         u"update made set c0_1 = new.id + 7 where id = new.id; end",
         u""},
        {u"create temp trigger makes after insert on made begin update made set c0_1 = 'mine'; end", u""}};
    for (const auto& [trigger, other_column] : cases) {
        run(u"drop table if exists made");
        run(u"create table made " + columns + u")");
        ASSERT_TRUE(trigger.empty() || shr::db::statement(db).execute(trigger));
        opened it(db, u"update made\n" + definition + std::u16string(other_column));
        gridlet::rows& rows = it.given.rows;
        for (const std::u16string_view given_text : given)
            for (std::size_t i = 1; i < rows.columns().size(); ++i) {
                value item;
                if (!gridlet::read_item(given_text, rows.columns()[i].type().type, item)) continue;
                const auto row = rows.insert(buffer::main, rows.count(buffer::main), status::new_);
                ASSERT_TRUE(rows.set(row, 1, i % 2 ? text(u"word") : value{type::text, true}));
                (void)rows.set(row, i, item);
            }
        const auto twice = rows.insert(buffer::main, rows.count(buffer::main), status::new_);
        (void)rows.set(twice, 3, text(u"one"));
        (void)rows.set(twice, rows.columns().size() - 1, text(u"two"));  // the table has one column for both
        ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
        const auto items_of = [&rows](std::size_t place) {
            std::u16string all;
            for (std::size_t i = 0; i < rows.columns().size(); ++i)
                if (const value item = rows.get(rows.at(buffer::main, place), i); !item.is_null)
                    all += u' ' + gridlet::comparable_text(item);
            return all;
        };
        for (std::size_t i = 0; i < rows.count(buffer::main); ++i) {
            const std::u16string held = items_of(i);
            const gridlet::row_place place{static_cast<std::int32_t>(i + 1), buffer::main};
            ASSERT_EQ(it.access.reselect(it.given.definition, rows, place), 1);
            EXPECT_EQ(held, items_of(i)) << narrow(other_column) << narrow(trigger);
        }
    }
}

TEST_P(GridletDatabase, WritesLaterWhatAScriptSetsInTheRowThatIsBeingWritten) {
    opened it(db);
    for (std::size_t i = 0; i < 3; ++i) {
        it.given.rows.insert(buffer::main, i, status::new_);
        for (std::size_t column = 0; column < it.given.rows.columns().size(); ++column)
            it.set(i, column, {it.given.rows.columns()[column].type().type, true});
        it.set(i, 0, number(static_cast<std::int64_t>(i) + 10));
        it.set(i, 1, text(u"Kim"));
    }
    it.on_event = [&](event happened, std::span<const value> given) {
        if (happened == event::sql) it.set(static_cast<std::size_t>(given[4].integer) - 1, 1, text(u"Lee"));
        return 0;
    };
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(ask(u"select customer from orders where id >= 10"), "Kim Kim Kim ");
    it.on_event = nullptr;
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(ask(u"select customer from orders where id >= 10"), "Lee Lee Lee ");
}

// The table ignores a new row whose key another row has.
TEST_P(GridletDatabase, TellsOfNewRowsThatAreIgnoredInAConflict) {
    if (GetParam()) GTEST_SKIP() << "its tables refuse such rows";
    run(u"create table codes (code text primary key on conflict ignore, name text)");
    opened it(db, u"update codes\nstring code key\nstring name\n");
    constexpr std::u16string_view given[][2] = {
        {u"a", u"one"}, {u"b", u"two"}, {u"a", u"three"}, {u"c", u"four"}};
    for (std::size_t i = 0; i < std::size(given); ++i) {
        it.given.rows.insert(buffer::main, i, status::new_);
        for (const std::size_t column : {0, 1}) it.set(i, column, text(given[i][column]));
    }
    EXPECT_EQ(it.update(), -1);
    EXPECT_EQ(it.access.update_status().row, 3);
    EXPECT_EQ(it.row(2), "a|three");
    EXPECT_EQ(ask(u"select count(*) from codes"), "0 ");
    it.set(2, 0, text(u"d"));
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(it.row(2), "d|three");
}

TEST_P(GridletDatabase, TakesNothingOfOtherRowsWithoutAKey) {
    run(GetParam() ? u"create table log (what text)"
                   : u"create table log (what text primary key) without rowid");
    run(u"insert into log values ('first')");
    opened it(db, u"update log\nstring what\n");
    it.given.rows.insert(buffer::main, 0, status::new_);
    it.set(0, 0, text(u"second"));
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(it.row(0), "second");
}

TEST_P(GridletDatabase, WritesColumnsThatCannotBeCompared) {
    run(u"create table notes (id int primary key, body json, rate real)");
    run(u"insert into notes values (1, '{\"a\": 1}', 1.1)");
    opened it(db,
              u"update notes\nretrieve\nselect id, body, rate from notes\nend retrieve\nlong id key\n"
              u"string body\nreal rate\n");
    ASSERT_EQ(it.retrieve(), 1);
    it.set(0, 1, text(u"[2]"));
    it.set(0, 2, decimal("2.2"));
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(ask(u"select body from notes"), "[2] ");
    it.given.rows.erase(buffer::main, 0);
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
}

TEST_P(GridletDatabase, OverwritesNothingUnseen) {
    opened it(db);
    const struct {
        std::u16string_view others;  // what another user runs meanwhile
        std::size_t column;          // the column to change; none: the row is deleted
        std::string_view message;    // the error message; empty: it succeeds
    } cases[] = {
        {u"update orders set customer = 'Zoe' where id = 1", 4, ""},
        {u"update orders set amount = 1.25 where id = 1", 4,
         "Somebody else has changed the row with Id 1: Amount is 1.25 now"},
        {u"update orders set customer = null where id = 1", 9,
         "Somebody else has changed the row with Id 1: Customer is null now"},
        {u"delete from orders where id = 1", 4, "Somebody else has deleted the row with Id 1"},
        {u"delete from orders where id = 2", 9, ""},
    };
    for (const auto& each : cases) {
        ASSERT_GE(it.retrieve(), 1);
        run(each.others);
        if (each.column < 8)
            it.set(0, each.column, number(77));
        else
            it.given.rows.erase(buffer::main, 0);
        const std::size_t deleted = it.given.rows.count(buffer::deleted);
        EXPECT_EQ(it.update(), each.message.empty() ? 1 : -1);
        EXPECT_EQ(win::to_utf8(it.access.error_message()), each.message);
        if (each.message.empty()) continue;
        EXPECT_EQ(it.access.error_code(), -3);
        EXPECT_EQ(it.access.update_status().row, 1);
        EXPECT_EQ(it.given.rows.count(buffer::deleted), deleted);
    }
}

// SQLite stores values as they were written, but its driver returns them in another form.
TEST_P(GridletDatabase, MeetsRowsWhoseValuesAreWrittenOtherwise) {
    run(u"update orders set ordered = '2026-01-31 10:11', weight = 1.0 / 3, amount = '12.5' where id = 1");
    opened it(db);
    ASSERT_EQ(it.retrieve(), 2);
    it.set(0, 3, {type::datetime, true});
    it.set(0, 5, real(2));
    it.set(0, 4, decimal("1"));
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(ask(u"select ordered from orders where id = 1"), "null ");
}

// A column may keep less than the table: fewer places, a date without a time, a text without padding.
TEST_P(GridletDatabase, ChangesRowsOfWhichItsColumnsKeepLess) {
    const struct {
        std::u16string_view held, declared, stored;
        std::u16string_view unseen = {};  // another user's value, which the column would show in the same way
    } both[] = {{u"decimal{2}", u"numeric(12,4)", u"21.4095", u"21.4102"},
                {u"decimal{0}", u"numeric(12,4)", u"21.4095", u"21.4102"},
                {u"decimal{2}", u"double precision", u"0.12345678901234", u"0.1234"},
                {u"decimal", u"numeric(38,20)", u"123456789012345678.12345678901234567891"},
                {u"real", u"double precision", u"0.12345678901234"},
                {u"double", u"numeric(38,20)", u"0.12345678901234567891"},
                {u"date", u"timestamp", u"'2026-01-31 10:11:12.5'"},
                {u"time", u"timestamp", u"'2026-01-31 10:11:12.5'"},
                {u"datetime", u"timestamp", u"'2026-01-31 10:11:12.123456'"},
                {u"time", u"time", u"'10:11:12.123456'"},
                {u"string", u"char(9)", u"'ab'"},
                {u"string", u"varchar(9)", u"'ab  '"},
                {u"boolean", u"boolean", u"'1'"}},
      postgresql[] = {{u"datetime", u"timestamptz", u"'2026-01-31 10:11:12.5+03'"},
                      {u"decimal{0}", u"money", u"'21.41'", u"'21.42'"},
                      {u"string", u"interval", u"'1 day 2 hours'"}},
      sqlite[] = {{u"decimal{2}", u"numeric(10,2)", u"21 * 1.0195", u"21.4102"},
                  {u"boolean", u"integer", u"5"},
                  {u"long", u"text", u"'007'"},
                  {u"datetime", u"timestamp", u"'2026-01-31 10:11:12.123456789'"},
                  {u"date", u"date", u"'2026-01-31 00:00:00'"},
                  {u"string", u"text", u"cast(x'61620063' as text)"}};
    const auto check = [this](const auto& each) {
        SCOPED_TRACE(narrow(std::u16string(each.held) + u" of " + std::u16string(each.declared)));
        const std::u16string stored(each.stored);
        run(u"drop table if exists kept");
        run(u"create table kept (id integer primary key, item " + std::u16string(each.declared) +
            u", name text)");
        run(u"insert into kept values (1, " + stored + u", 'a'), (2, " + stored + u", 'b'), (3, " + stored +
            u", 'c'), (4, " + stored + u", 'd')");
        opened it(db,
                  u"update kept\nretrieve\nselect id, item, name from kept order by id;\nend retrieve\n"
                  u"long id key\n" +
                      std::u16string(each.held) + u" item\nstring name\n");
        ASSERT_EQ(it.retrieve(), 4) << win::to_utf8(it.access.error_message());
        const value nothing{it.given.rows.columns()[1].type().type, true};
        it.set(0, 1, nothing);
        it.set(2, 2, text(u"other"));
        it.given.rows.erase(buffer::main, 1);
        EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
        it.set(1, 1, nothing);  // the row that was just written
        EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
        EXPECT_EQ(ask(u"select id, name from kept where item is null order by id"), "1,a 3,other ");
        if (each.unseen.empty()) return;
        run(u"update kept set item = " + std::u16string(each.unseen) + u" where id = 4");
        it.set(2, 1, nothing);
        EXPECT_EQ(it.update(), -1);
        EXPECT_EQ(it.access.error_code(), -3);
        EXPECT_EQ(it.access.reselect(it.given.definition, it.given.rows, {3, buffer::main}), 1);
        it.set(2, 1, nothing);
        EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    };
    std::ranges::for_each(both, check);
    if (GetParam())
        std::ranges::for_each(postgresql, check);
    else
        std::ranges::for_each(sqlite, check);
}

TEST_P(GridletDatabase, TellsNoSuccessOfRowsThatTheDatabaseLeavesOut) {
    run(GetParam() ? u"create table kept (id serial primary key, name text)"
                   : u"create table kept (id integer primary key, name text)");
    run(u"insert into kept values (11, 'a'), (12, 'b')");
    if (GetParam())
        run(u"create function leave_out() returns trigger language plpgsql as 'begin return null; end'");
    const struct {
        std::u16string_view statement;
        std::string_view message;
    } cases[] = {{u"insert", "The database has left the new row out"},
                 {u"update", "The database has left the row as it was"},
                 {u"delete", "The database has left the row as it was"}};
    for (const bool has_key : {true, false})
        for (const auto& [statement, message] : cases) {
            SCOPED_TRACE(narrow(std::u16string(statement)));
            run(u"create trigger leaves before " + std::u16string(statement) + u" on kept " +
                (GetParam() ? u"for each row execute function leave_out()"
                            : u"begin select raise(ignore); end"));
            opened it(db,
                      u"update kept\nretrieve\nselect id, name from kept order by id;\nend retrieve\n"
                      u"long id key generated\nstring name\n");
            ASSERT_EQ(it.retrieve(), 2);
            gridlet::rows& rows = it.given.rows;
            if (statement == u"delete")
                rows.erase(buffer::main, 0);
            else if (statement == u"insert")
                rows.insert(buffer::main, 0, status::new_);
            if (statement == u"insert" && has_key) it.set(0, 0, number(7));
            if (statement != u"delete") it.set(0, 1, text(u"new"));
            EXPECT_EQ(it.update(), -1);
            EXPECT_EQ(win::to_utf8(it.access.error_message()), message);
            EXPECT_NE(rows.count(buffer::deleted) + (statement != u"delete"), 0u);  // the change is kept
            run(GetParam() ? u"drop trigger leaves on kept" : u"drop trigger leaves");
            EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
            run(u"delete from kept");
            run(u"insert into kept values (11, 'a'), (12, 'b')");
        }
}

// When triggers and rules write rows into another table, the row count of a statement doesn't tell whether
// they were written.
TEST_P(GridletDatabase, BelievesDatabasesThatWriteRowsElsewhere) {
    run(u"create table kept (id integer primary key, name text)");
    run(u"create view shown as select id, name from kept");
    if (GetParam()) {
        run(u"create function put_elsewhere() returns trigger language plpgsql as "
            u"'begin insert into kept values (new.id, new.name); return null; end'");
        run(u"create trigger puts instead of insert on shown for each row execute function put_elsewhere()");
        run(u"create table whole (id integer, name text)");
        run(u"create table part () inherits (whole)");
        run(u"create function put_into_part() returns trigger language plpgsql as "
            u"'begin insert into part values (new.id, new.name); return null; end'");
        run(u"create trigger puts before insert on whole for each row execute function put_into_part()");
        run(u"create table ruled (id integer, name text)");
        run(u"create rule puts as on insert to ruled do instead insert into part values (new.id, new.name)");
    } else {
        run(u"create trigger puts instead of insert on shown begin "
            u"insert into kept values (new.id, new.name); end");
    }
    for (const std::u16string_view table : {u"shown", u"whole", u"ruled"}) {
        if (!GetParam() && table != u"shown") continue;
        opened it(db, u"update " + std::u16string(table) + u"\nlong id key\nstring name\n");
        it.given.rows.insert(buffer::main, 0, status::new_);
        it.set(0, 0, number(5));
        it.set(0, 1, text(u"five"));
        EXPECT_EQ(it.update(), 1) << narrow(table) << win::to_utf8(it.access.error_message());
        EXPECT_EQ(it.access.error_message(), u"");
    }
}

TEST_P(GridletDatabase, ChangesAndDeletesRowsOfViewsThatTriggersWrite) {
    run(u"create table kept (id integer primary key, name text)");
    run(u"insert into kept values (1, 'one'), (2, 'two'), (3, 'three')");
    run(u"create view shown as select id, name from kept");
    const std::u16string change = u"update kept set id = new.id, name = trim(new.name) where id = old.id",
                         erase = u"delete from kept where id = old.id",
                         add = u"insert into kept select max(id) + 1, new.name from kept";
    if (GetParam()) {
        run(u"create function change() returns trigger language plpgsql as 'begin " + change +
            u"; return new; end'");
        run(u"create function erase() returns trigger language plpgsql as 'begin " + erase +
            u"; return old; end'");
        run(u"create function add() returns trigger language plpgsql as 'begin " + add +
            u"; return new; end'");
        run(u"create trigger changes instead of update on shown for each row execute function change()");
        run(u"create trigger erases instead of delete on shown for each row execute function erase()");
        run(u"create trigger adds instead of insert on shown for each row execute function add()");
    } else {
        run(u"create trigger changes instead of update on shown begin " + change + u"; end");
        run(u"create trigger erases instead of delete on shown begin " + erase + u"; end");
        run(u"create trigger adds instead of insert on shown begin " + add + u"; end");
    }
    opened it(db,
              u"update shown\nretrieve\nselect id, name from shown order by id\nend retrieve\n"
              u"long id key\nstring name\n");
    ASSERT_EQ(it.retrieve(), 3);
    it.set(0, 1, text(u" typed"));
    it.set(1, 0, number(5));
    it.given.rows.erase(buffer::main, 2);
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(ask(u"select id, name from kept order by id"), "1,typed 5,two ");
    // Nobody tells the key that the trigger gives a new row.
    it.given.rows.insert(buffer::main, 0, status::new_);
    it.set(0, 1, text(u"new"));
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    it.given.rows.erase(buffer::main, 0);
    EXPECT_EQ(it.update(), -1);
    EXPECT_EQ(win::to_utf8(it.access.error_message()),
              "The key of the row is not known before the row is retrieved again");
    ASSERT_EQ(it.retrieve(), 3);
    it.given.rows.erase(buffer::main, 2);
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(ask(u"select id, name from kept order by id"), "1,typed 5,two ");
    it.set(0, 1, text(u"again"));
    run(u"update kept set name = 'theirs' where id = 1");
    EXPECT_EQ(it.update(), -1);
    EXPECT_EQ(win::to_utf8(it.access.error_message()),
              "Somebody else has changed the row with Id 1: Name is theirs now");
}

TEST_P(GridletDatabase, WritesAllOrNothingOfAnUpdateAlone) {
    ASSERT_TRUE(db.set_autocommit(false));
    ASSERT_TRUE(shr::db::statement(db).execute(u"update orders set city = 'Bern' where id = 3"));
    opened it(db);
    ASSERT_EQ(it.retrieve(), 2);
    it.set(0, 1, text(u"changed"));
    const auto added = it.given.rows.insert(buffer::main, 2, status::new_);
    ASSERT_TRUE(it.given.rows.set(added, 1, text(u"new")));
    it.on_event = [](event happened, std::span<const value> given) {
        return happened == event::sql && given[1].integer == 1 ? 1 : 0;  // stops inserts
    };
    EXPECT_EQ(it.update(), -1);
    EXPECT_EQ(it.given.rows.status_of(added), status::new_changed);
    ASSERT_TRUE(db.commit());
    EXPECT_EQ(ask(u"select customer, city from orders order by id"), "Ada,Rom Bob,Rom Eve,Bern ");
    it.on_event = nullptr;
    EXPECT_EQ(it.update(false), 1);
    EXPECT_EQ(it.given.rows.status_of(added), status::new_changed);
    ASSERT_TRUE(db.commit());
    EXPECT_EQ(ask(u"select count(*) from orders"), "4 ");
}

// A refused row undoes its whole update and nothing else, a script's statement that fails in between only
// itself. For that PostgreSQL needs one savepoint, not one for each row: rows behind the same savepoint have
// the same xmin.
TEST_P(GridletDatabase, WritesManyNewRowsBehindOneSavepoint) {
    ASSERT_TRUE(db.set_autocommit(false));
    ASSERT_TRUE(shr::db::statement(db).execute(u"update orders set city = 'Bern' where id = 3"));
    opened it(db);
    const auto add = [&](std::initializer_list<int> ids) {
        for (const int id : ids) {
            const std::size_t count = it.given.rows.count(buffer::main);
            const auto added = it.given.rows.insert(buffer::main, count, status::new_);
            ASSERT_TRUE(it.given.rows.set(added, 0, number(id)));
        }
    };
    int failed = 0;
    it.on_event = [&](event happened, std::span<const value>) {
        failed += happened == event::sql && !shr::db::statement(db).execute(u"select nothing");
        return 0;
    };
    add({10, 11, 12, 3});
    EXPECT_EQ(it.update(), -1) << "there is a row 3";
    it.set(3, 0, number(13));
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(failed, 8);
    it.on_event = nullptr;
    add({20, 21, 22, 3});
    EXPECT_EQ(it.update(), -1);
    it.set(7, 0, number(23));
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    ASSERT_TRUE(db.commit());
    EXPECT_EQ(ask(u"select id, city from orders where id > 2 order by id"),
              "3,Bern 10,null 11,null 12,null 13,null 20,null 21,null 22,null 23,null ");
    if (GetParam()) {
        EXPECT_EQ(ask(u"select count(distinct xmin::text) from orders where id >= 20"), "1 ");
    }
}

// A failed update is rolled back before `dberror` runs. When a script ends the transaction during an update,
// the update is rolled back first.
TEST_P(GridletDatabase, LeavesNothingOfAnUpdateThatIsBrokenOff) {
    for (const bool autocommit : {true, false})
        for (const bool commits : {true, false}) {
            ASSERT_TRUE(db.set_autocommit(autocommit));
            opened it(db);
            ASSERT_EQ(it.retrieve(), 2);
            for (const std::size_t row : {0, 1}) it.set(row, 1, text(u"changed"));
            int statements = 0;
            it.on_event = [&](event happened, std::span<const value>) {
                if (happened == event::sql && ++statements == 2)
                    (void)(commits ? db.commit() : db.rollback());
                return 0;
            };
            EXPECT_EQ(it.update(), -1);
            EXPECT_EQ(statements, 2);
            EXPECT_EQ(win::to_utf8(it.access.error_message()),
                      "A script has ended the transaction while the rows were written");
            EXPECT_TRUE(db.commit());
            EXPECT_EQ(ask(u"select customer from orders order by id"), "Ada Bob Eve ");

            it.set(1, 0, number(3));  // a key that exists already
            it.on_event = [&](event happened, std::span<const value>) {
                if (happened == event::dberror) {
                    EXPECT_TRUE(shr::db::statement(db).execute(u"insert into orders (city) values ('log')"));
                }
                return 0;
            };
            EXPECT_EQ(it.update(), -1);
            EXPECT_EQ(db.has_autocommit(), autocommit);
            EXPECT_TRUE(db.commit());
            EXPECT_EQ(ask(u"select customer from orders where city <> 'log' order by id"), "Ada Bob Eve ");
            EXPECT_EQ(ask(u"select count(*) from orders where city = 'log'"), "1 ");
            run(u"delete from orders where city = 'log'");
        }
}

// A trigger changes the key that was typed.
TEST_P(GridletDatabase, FindsRowsByTheKeysThatTheTableHas) {
    run(u"create table codes (code varchar(9) primary key, name text)");
    if (GetParam()) {
        run(u"create function upper_code() returns trigger language plpgsql as "
            u"'begin new.code := upper(new.code); return new; end'");
        run(u"create trigger codes_upper before update on codes for each row execute function upper_code()");
    } else {
        run(u"create trigger codes_upper after update of code on codes begin "
            u"update codes set code = upper(new.code) where rowid = new.rowid; end");
    }
    run(u"insert into codes values ('A', 'first'), ('C', 'second')");
    opened it(db,
              u"update codes\nretrieve\nselect code, name from codes order by code;\nend retrieve\n"
              u"string code key\nstring name\n");
    ASSERT_EQ(it.access.retrieve(it.given.definition, it.given.rows, {}), 2);
    it.set(0, 0, text(u"b"));
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(it.row(0), "B|first");
    it.set(0, 1, text(u"third"));
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(ask(u"select code, name from codes order by code"), "B,third C,second ");
}

TEST_P(GridletDatabase, InsertsByTheRulesOfAView) {
    if (!GetParam()) GTEST_SKIP() << "only PostgreSQL has them";
    run(u"create view names as select id, customer from orders");
    run(u"create rule names_insert as on insert to names do instead "
        u"insert into orders (id, customer) values (new.id, upper(new.customer))");
    opened it(db,
              u"update names\nretrieve\nselect id, customer from names order by id;\nend retrieve\n"
              u"long id key\nstring customer\n");
    for (const int id : {11, 12}) {
        const auto added = it.given.rows.insert(buffer::main, 0, status::new_);
        ASSERT_TRUE(it.given.rows.set(added, 0, number(id)) && it.given.rows.set(added, 1, text(u"zoe")));
    }
    EXPECT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(it.row(0), "12|ZOE");
}

// Kills a program before a statement of an update, or after the commit: the table must have none or all of
// the changes.
TEST_P(GridletDatabase, LeavesAllOrNothingWhenItIsKilled) {
    constexpr int rows = 40, never = 0;
    for (int i = 0; i < rows; ++i) run(u"insert into orders (city, amount) values ('Kyiv', 1)");
    for (const int statement : {1, 2, rows, never}) {
        const pid_t program = fork();
        if (!program) {
            shr::db::connection own;
            if (!own.open(login) || !own.set_autocommit(true)) _exit(1);
            opened it(own);
            if (it.retrieve(u"Kyiv") != rows) _exit(2);
            for (std::size_t i = 0; i < rows; ++i) it.set(i, 4, decimal("2"));
            int told = 0;
            it.on_event = [&](event happened, auto) {
                if (happened == event::updateend || (happened == event::sql && ++told == statement))
                    raise(SIGKILL);
                return 0;
            };
            _exit(it.update());
        }
        int ended = 0;
        ASSERT_EQ(waitpid(program, &ended, 0), program);
        EXPECT_TRUE(WIFSIGNALED(ended)) << WEXITSTATUS(ended);
        EXPECT_EQ(ask(u"select count(*) from orders where amount = 2"), statement == never ? "40 " : "0 ")
            << statement;
    }
}

TEST_P(GridletDatabase, KeepsTwoProgramsApart) {
    std::mt19937 random(11);
    shr::db::connection second;
    ASSERT_TRUE(second.open(login));
    opened programs[] = {opened(db), opened(second)};
    for (opened& each : programs) ASSERT_EQ(each.retrieve(u"Rom", {3}), 3);
    int written = 0, refused = 0;
    for (int step = 0; step < 100; ++step) {
        opened& it = programs[random() % 2];
        const std::size_t place = random() % 3;
        const auto row = it.given.rows.at(buffer::main, place);
        for (const std::size_t column : {1, 4})
            if (random() % 2)
                it.set(place, column, column == 1 ? text(shr::digits(random() % 5)) : number(random() % 5));
        bool has_seen = true;
        for (const std::size_t column : {1, 4}) {
            const value seen = it.given.rows.retrieved(row, column);
            shr::db::statement query(other);
            ASSERT_TRUE(query.execute(column == 1 ? u"select customer from orders order by id"
                                                  : u"select amount from orders order by id"));
            value now[] = {{seen.type}};
            for (std::size_t i = 0; i <= place; ++i) ASSERT_TRUE(query.fetch(now));
            if (it.given.rows.status_of(row, column) == status::changed)
                has_seen &= gridlet::is_equal(seen, now[0]);
        }
        ASSERT_EQ(it.update(), has_seen ? 1 : -1) << step;
        ++(has_seen ? written : refused);
        if (!has_seen) {
            ASSERT_EQ(it.retrieve(u"Rom", {3}), 3);
        }
    }
    EXPECT_GT(written, 15);
    EXPECT_GT(refused, 5);
}

// When a script fails during a retrieval, the Gridlet must have either all old rows with their changes, or
// the new ones.
TEST_P(GridletDatabase, KeepsItsRowsWhenAScriptFails) {
    opened it(db);
    ASSERT_EQ(it.retrieve(), 2);
    it.set(0, 1, text(u"changed"));
    it.on_event = [&](event happened, std::span<const value> given) {
        if (happened == event::retrieverow && given[0].integer == 1) it.access.give_up();
        return 0;
    };
    EXPECT_EQ(it.retrieve(), -1);
    EXPECT_EQ(it.given.rows.count(buffer::main), 2u);
    EXPECT_EQ(it.row(0).substr(0, 9), "1|changed");
}

// A script may end the connection in every event.
TEST_P(GridletDatabase, StandsScriptsThatDisconnect) {
    for (const event when :
         {event::retrievestart, event::sql, event::retrieverow, event::updatestart, event::dberror})
        for (const bool autocommit : {true, false}) {
            auto own = std::make_unique<shr::db::connection>();
            ASSERT_TRUE(own->open(login) && own->set_autocommit(autocommit));
            opened it(*own);
            bool is_armed = when == event::retrievestart || when == event::retrieverow;
            it.on_event = [&](event happened, std::span<const value>) {
                if (!is_armed || happened != when) return 0;
                it.access.connection_ends(*own);
                own.reset();
                return 0;
            };
            EXPECT_EQ(it.retrieve() < 0, is_armed) << "a part of the rows is no result";
            if (is_armed) continue;
            is_armed = true;
            it.set(0, 0, number(2));  // a key that exists already
            EXPECT_LT(it.update(), 0);
        }
    EXPECT_EQ(ask(u"select id from orders order by id"), "1 2 3 ");
}

TEST_P(GridletDatabase, CopiesNothingWhereTheTableIsMissing) {
    sample given(
        u"update nowhere\nretrieve\nselect id, city from orders\nend retrieve\nlong id\nstring city\n");
    sample refused(gridlet::copier::definition_of_refused(given.definition));
    const gridlet::copier::listener tell = [](const auto&) { return true; };
    gridlet::copy_mistake mistake;
    const auto copy = [&] {
        return gridlet::copier(given.definition, other, refused.rows, tell).copy(db, {}, mistake);
    };
    EXPECT_EQ(copy(), -1);
    EXPECT_NE(mistake.text.find(u"nowhere"), mistake.text.npos) << win::to_utf8(mistake.text);
    EXPECT_TRUE(mistake.is_of_target);
    given.definition.table = u"orders";
    EXPECT_EQ(copy(), 1) << win::to_utf8(mistake.text);
    EXPECT_EQ(refused.rows.count(buffer::main), 3u);  // the table has their keys
}

// Values of these types are sent as texts, but an empty text must become null.
TEST_P(GridletDatabase, EmptiesColumnsOfEachType) {
    if (!GetParam()) GTEST_SKIP() << "only PostgreSQL has them";
    run(u"create type mood as enum ('fine', 'bad')");
    run(u"create domain home as inet");
    run(u"create table \"All\" (id int primary key, \"Ref\" uuid, body json, more jsonb, place home, state "
        u"mood, "
        u"tags text[], lasts interval, name text not null, code varchar(5) not null, mark xml)");
    run(u"insert into \"All\" values (1, gen_random_uuid(), '{}', '[]', '10.0.0.1', 'fine', '{a}', '1 day', "
        u"'a', "
        u"'b', '<c/>')");
    std::u16string mistake;
    opened it(db, gridlet::definition_from_select(db, u"select * from \"All\"", u"", mistake));
    ASSERT_EQ(it.access.retrieve(it.given.definition, it.given.rows, {}), 1)
        << win::to_utf8(it.access.error_message()) << win::to_utf8(mistake);
    it.given.rows.insert(buffer::main, 1, status::new_);
    it.set(1, 0, number(2));
    for (const std::size_t row : {0u, 1u})
        for (std::size_t column = 1; column < it.given.rows.columns().size(); ++column)
            it.set(row, column, text(u""));
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(ask(u"select * from \"All\" order by id"),
              "1,null,null,null,null,null,null,null,,, "
              "2,null,null,null,null,null,null,null,,, ");
    EXPECT_TRUE(it.given.rows.get(it.given.rows.at(buffer::main, 0), 1).is_null);
}

TEST_P(GridletDatabase, KnowsDecimalsOfAnyPlaces) {
    if (!GetParam()) GTEST_SKIP() << "only PostgreSQL has them";
    run(u"create table amounts (id int primary key, hundreds numeric(5,-2), tiny numeric(60,40), usual "
        u"numeric(9,3))");
    run(u"insert into amounts values (1, 12345, 0.5, 0.5)");
    std::u16string mistake;
    opened it(db, gridlet::definition_from_select(db, u"select * from amounts", u"", mistake));
    ASSERT_EQ(it.access.retrieve(it.given.definition, it.given.rows, {}), 1)
        << win::to_utf8(it.access.error_message()) << win::to_utf8(mistake);
    EXPECT_EQ(it.row(0), "1|12300|0.5" + std::string(32, '0') + "|0.500");
}

// The server sends money in its country's notation.
TEST_P(GridletDatabase, KnowsAmountsOfMoney) {
    if (!GetParam()) GTEST_SKIP() << "only PostgreSQL has them";
    run(u"create table prices (id int primary key, price money)");
    run(u"insert into prices values (1, 1234567.5), (2, -0.05), (3, null)");
    std::u16string mistake;
    const std::u16string made =
        gridlet::definition_from_select(db, u"select id, price from prices order by id", u"", mistake);
    EXPECT_NE(made.find(u"decimal{2} price"), made.npos) << narrow(made) << narrow(mistake);
    opened it(db, made);
    ASSERT_EQ(it.access.retrieve(it.given.definition, it.given.rows, {}), 3)
        << win::to_utf8(it.access.error_message());
    EXPECT_EQ(it.row(0) + " " + it.row(1) + " " + it.row(2), "1|1234567.50 2|-0.05 3|");
    it.set(0, 1, decimal("7.25"));
    ASSERT_EQ(it.update(), 1) << win::to_utf8(it.access.error_message());
    EXPECT_EQ(ask(u"select price::numeric from prices where id = 1"), "7.25 ");
}

TEST_P(GridletDatabase, MakesDefinitionsOfSelects) {
    std::u16string mistake;
    const std::u16string made = gridlet::definition_from_select(
        db, u"select id, customer as \"full name\", \"order\", amount from orders;\n", u"style form",
        mistake);
    EXPECT_EQ(mistake, u"");
    EXPECT_EQ(narrow(made),
              "gridlet style form\nupdate orders\nretrieve\n    select id, customer as \"full name\", "
              "\"order\", amount "
              "from orders;\nend retrieve\n\nlong id key generated\nstring full_name source \"customer\"\n"
              "string order\n" +
                  std::string(GetParam() ? "decimal{2} amount\n" : "decimal amount\n"));
    const std::u16string sums = gridlet::definition_from_select(
        db,
        u"select city, sum(amount) as total, count(*) as orders, city || count(*) from orders group by city",
        u"", mistake);
    for (const std::u16string_view line : {u"\ndecimal total", u"\nlonglong orders", u"\nstring city"})
        EXPECT_NE(sums.find(line), sums.npos) << narrow(sums);
    // A computed column can't be written, nor read back after an update.
    const std::u16string computed = gridlet::definition_from_select(
        db, u"select o.id as number, amount * 2 as twice from orders o", u"", mistake);
    EXPECT_NE(computed.find(u"\nlong number source \"id\" key generated\ndecimal twice source \"\"\n"),
              computed.npos)
        << narrow(computed);
    run(u"create table words (word text)");
    EXPECT_NE(
        gridlet::definition_from_select(db, u"select * from words", u"", mistake).find(u"\nstring word"),
        std::u16string::npos);
    EXPECT_EQ(gridlet::definition_from_select(db, u"select nobody from orders", u"", mistake), u"");
    EXPECT_NE(mistake, u"");
    EXPECT_EQ(gridlet::definition_from_select(db, u"select id from orders", u"style round", mistake), u"");
    EXPECT_NE(mistake, u"");
}

}  // namespace
