/*
 * Moves rows from one Gridlet to another as bytes and checks what arrives. write_state packs a
 * definition with all rows, and take_rows replaces the receiver's rows with them. write_changes
 * packs changes, and take_changes merges them into rows found by their keys. Taking gives 1 on
 * success and a negative number on refusal, after which the receiver must be as before. Most
 * comparisons go through shown_rows, which puts buffers, statuses, current and retrieved values
 * into one string.
 */
#include "gridlet/exchange/state.h"

#include <random>

#include "gridlet/rows/itemtext.h"
#include "host.h"
#include "shr/textview.h"

namespace {

using gridlet::buffer;
using gridlet::status;
using namespace tests;

constexpr std::u16string_view people =
    u"update people\nretrieve\nselect 1;\nend retrieve\nlong id key\nstring name\ndecimal amount\ndatetime "
    u"since\n"
    u"double weight\n";

// Describes rows with their items, statuses and retrieved values.
std::string shown_rows(const gridlet::rows& rows) {
    // Each row becomes one line: the numbers of its buffer and status, then for each column "|", a
    // "*" if the item is changed, the current value, "<" and the retrieved value. A difference in
    // any of these fails the comparison.
    std::string all;
    for (const buffer in : {buffer::main, buffer::filtered, buffer::deleted})
        for (std::size_t place = 0; place < rows.count(in); ++place) {
            const auto row = rows.at(in, place);
            all +=
                std::to_string(static_cast<int>(in)) + std::to_string(static_cast<int>(rows.status_of(row)));
            for (std::size_t i = 0; i < rows.columns().size(); ++i)
                all += (rows.status_of(row, i) == status::changed ? "|*" : "|") + shown(rows.get(row, i)) +
                       "<" + shown(rows.retrieved(row, i));
            all += "\n";
        }
    return all;
}

value random_item(std::mt19937& random, type of) {
    const std::u16string digits = shr::digits(static_cast<std::int64_t>(random() % 50));
    // Static, so that the text outlives the call in case the item refers to it. The next call
    // overwrites it, so an item has to be used before another one is made.
    static std::u16string kept;
    value item{of, random() % 5 == 0};
    if (item.is_null) return item;
    // Seconds run from 10 to 59, so they have two digits without padding.
    kept = of == type::datetime ? u"2026-01-02 03:04:" + shr::digits(10 + random() % 50)
                                : digits + (of == type::decimal ? u".50" : u"");
    EXPECT_TRUE(gridlet::read_item(kept, of, item));
    return item;
}

void change(std::mt19937& random, gridlet::rows& rows) {
    const auto in = static_cast<buffer>(random() % 3);
    const std::size_t count = rows.count(in), what = random() % 10;
    // An empty buffer always gets a row, since the other branches take random() % count and would
    // divide by zero.
    if (what < 3 || !count) {
        const auto row =
            rows.insert(in, random() % (count + 1), random() % 2 ? status::unchanged : status::new_);
        for (std::size_t i = 0; i < rows.columns().size(); ++i)
            ASSERT_TRUE(rows.fill(row, i, random_item(random, rows.columns()[i].type().type)));
        return;
    }
    const std::size_t place = random() % count, column = random() % rows.columns().size();
    const auto row = rows.at(in, place);
    if (what < 7) {
        ASSERT_TRUE(rows.set(row, column, random_item(random, rows.columns()[column].type().type)));
    } else if (what < 8) {
        rows.erase(in, place);
    } else if (what < 9) {
        rows.set_status(row, static_cast<status>(random() % 4));
    } else {
        ASSERT_TRUE(rows.set_status(row, column, random() % 2 ? status::changed : status::unchanged));
    }
}

// One receiver takes all 20 states, one per hundred changes, so rows left over from an earlier
// state, or the first row "gone", would show up as a difference.
TEST(GridletStates, CarryEverythingThatCanHappenToRows) {
    std::mt19937 random(3);
    sample sender(people), receiver(people, {u"7|gone"});
    for (int step = 1; step <= 2000; ++step) {
        change(random, sender.rows);
        if (step % 100) continue;
        const gridlet::bytes state = gridlet::write_state(sender.definition, {}, sender.rows);
        ASSERT_EQ(gridlet::take_rows(receiver.definition, receiver.rows, state), 1);
        ASSERT_EQ(shown_rows(receiver.rows), shown_rows(sender.rows));
    }
}

TEST(GridletStates, HoldNothingThatRunsOnADatabase) {
    sample sender(people, {u"1|Ada"});
    const gridlet::bytes state = gridlet::write_state(sender.definition, {}, sender.rows);
    const std::u16string definition = gridlet::state_reader(state).definition();
    EXPECT_EQ(definition.find(u"select"), definition.npos);
    EXPECT_EQ(definition.find(u"update"), definition.npos);
    EXPECT_NE(definition.find(u"decimal amount"), definition.npos);
}

// The receiver finds the sender's changed row by its retrieved key 1, not by the new id 9, so 3 1
// 2 4 becomes 3 9 2 4. Row 2 then goes to the deleted buffer, and the new row 5 is appended. The
// second new row, in which nothing was set, is not brought along.
TEST(GridletStates, BringChangesToRowsWithTheSameKeys) {
    const std::initializer_list<std::u16string_view> rows = {u"1|Ada|1", u"2|Bob|2", u"3|Eve|3"};
    sample sender(people, rows), receiver(people, {u"3|Eve|3", u"1|Ada|1", u"2|Bob|2", u"4|Kim|4"});
    ASSERT_TRUE(sender.rows.set(sender.rows.at(buffer::main, 0), 0, number(9)));
    ASSERT_TRUE(sender.rows.set(sender.rows.at(buffer::main, 0), 1, text(u"Ada B")));
    sender.rows.erase(buffer::main, 1);
    const auto added = sender.rows.insert(buffer::main, 0, status::new_);
    ASSERT_TRUE(sender.rows.set(added, 0, number(5)));
    sender.rows.insert(buffer::main, 0, status::new_);
    const gridlet::bytes changes = gridlet::write_changes(sender.definition, sender.rows);
    ASSERT_EQ(gridlet::take_changes(receiver.definition, receiver.rows, changes), 1);
    EXPECT_EQ(receiver.all(u"id"), "3 9 4 5");
    EXPECT_EQ(receiver.all(u"id", buffer::deleted), "2");
    EXPECT_EQ(shown(receiver.rows.retrieved(receiver.rows.at(buffer::main, 1), 0)), "1");
    const std::string before = shown_rows(receiver.rows);
    // Changes are not a whole state, so take_rows refuses them; a definition with other columns
    // refuses them as well.
    EXPECT_EQ(gridlet::take_rows(receiver.definition, receiver.rows, changes), -1);
    sample other(u"long id\nstring name");
    EXPECT_EQ(gridlet::take_changes(other.definition, other.rows, changes), -1);
    EXPECT_EQ(shown_rows(receiver.rows), before);
}

TEST(GridletStates, RefuseDamagedOnesWhole) {
    sample sender(
        people, {u"1|Ada|1.5|2026-01-02 03:04:05|0.5", u"2|Ada||", u"3|Bob|123456789012345678901234567890"});
    ASSERT_TRUE(sender.rows.set(sender.rows.at(buffer::main, 0), 1, text(u"Eve")));
    gridlet::graph sums;
    sums.categories = {u"Rom", u"Oslo"};
    sums.all = {{u"open", {1, 2}}, {u"paid", {3, 4}}};
    const gridlet::bytes state = gridlet::write_state(sender.definition, {}, sender.rows, {{u"sums", sums}});
    sample receiver(people, {u"7|kept"});
    const std::string before = shown_rows(receiver.rows);
    // Each shorter beginning of the state, down to no bytes at all, must be refused without
    // touching the kept row.
    for (std::size_t length = 0; length < state.size(); ++length)
        ASSERT_LT(gridlet::take_rows(receiver.definition, receiver.rows, std::span(state).first(length)), 0)
            << length;
    EXPECT_EQ(shown_rows(receiver.rows), before);
    std::mt19937 random(1);
    for (int round = 0; round < 20000; ++round) {
        // Three random bytes may leave a state that can still be read, so neither the result nor
        // the rows are compared; each call only has to return.
        gridlet::bytes damaged = state;
        for (int i = 0; i < 3; ++i) damaged[random() % damaged.size()] = std::byte(random());
        (void)gridlet::take_rows(receiver.definition, receiver.rows, damaged);
    }
}

// When the rows of a state don't fit, its definition must be dropped, too: otherwise its expressions would be
// trusted as the program's own.
TEST(GridletStates, LeaveNoDefinitionWhenTheirRowsHaveOtherColumns) {
    tests::host session;
    sample sender(people, {u"1|Ada"}), other(u"long id = 7");
    gridlet::external_functions* engine = gridlet_engine();
    const auto receiver = engine->find(engine->create(session));
    std::u16string mistakes;
    ASSERT_TRUE(receiver->define(u"string own", mistakes));
    // The state describes one column but carries rows of five. The receiver must still have its
    // own column afterwards, and a matching state must still be accepted.
    EXPECT_LT(receiver->set_state(true, gridlet::write_state(other.definition, {}, sender.rows)), 0);
    EXPECT_EQ(receiver->column_number(u"own"), 1);
    EXPECT_EQ(receiver->set_state(true, gridlet::write_state(sender.definition, {}, sender.rows)), 1);
    EXPECT_EQ(receiver->row_count(), 1);
    engine->session_ends(session);
}

}  // namespace
