/*
 * Tests stored grid data at three levels: a column that converts and holds values, an ordered list
 * of numbers, and whole rows spread over three buffers with statuses and ids. Values are compared
 * as printed text. The list and the rows get thousands of pseudo-random edits, each repeated on a
 * plain std::vector model, and the two sides are then compared. Both sides need the same edits in
 * the same order, because the model predicts ids by counting. The closing tests cover a change
 * made during an update and the ids of records that are retrieved again.
 */
#include "gridlet/rows/rows.h"

#include <cmath>
#include <map>
#include <random>
#include <set>

#include "values.h"

namespace {

using gridlet::buffer;
using gridlet::status;
using gridlet::type;
using namespace tests;

// Whole-number columns take a number only if nothing is lost: -7.0 becomes -7, while -7.9, 0.5 and
// NaN are refused, not rounded. The double 9223372036854775808.0 is one above INT64_MAX. INT64_MAX
// itself rounds up to it as a double, so a plain "not greater" check in double would let it in.
TEST(GridletColumn, KeepsWhatFitsAndRefusesTheRest) {
    // The fraction of a second comes first here but is printed last. Months count from 0, so 11
    // can go with day 31.
    const shr_datetime all{999999, 8099, 11, 31, 23, 59, 59}, first{0, -1899, 0, 1};
    const struct {
        type column;
        value given;
        std::string expected;  // empty: refused
    } cases[] = {
        {type::int32, number(INT32_MIN), "-2147483648"},
        {type::int32, number(INT32_MAX + 1LL), ""},
        {type::int32, decimal("-7.0"), "-7"},
        {type::int32, decimal("-7.9"), ""},
        {type::int64, real(0.5), ""},
        {type::int32, real(std::nan("")), ""},
        {type::int32, text(u"7"), ""},
        {type::uint32, number(UINT32_MAX), "4294967295"},
        {type::uint32, number(-1), ""},
        {type::boolean, number(1), "1"},
        {type::boolean, number(2), ""},
        {type::int64, number(INT64_MIN), "-9223372036854775808"},
        {type::int64, decimal("9223372036854775808"), ""},
        {type::int64, real(9223372036854775808.0), ""},
        {type::real, real(0.5), "0.5"},
        {type::real, real(1e300), ""},
        {type::double_, decimal("12.5"), "12.5"},
        {type::decimal, decimal("12.50"), "12.50"},
        {type::decimal, decimal("-576460752303423487"), "-576460752303423487"},
        {type::decimal, decimal("-576460752303423488.1"), "-576460752303423488.1"},
        {type::decimal, decimal("0.000000000000000000000000000000001"),
         "0.000000000000000000000000000000001"},
        {type::decimal, real(0.1), "0.1"},
        {type::decimal, real(INFINITY), ""},
        {type::date, moment(type::date, all), "8099 11 31 0 0 0 0 "},
        {type::date, moment(type::date, first), "-1899 0 1 0 0 0 0 "},
        {type::time, moment(type::time, all), "0 0 0 23 59 59 999999 "},
        {type::datetime, moment(type::datetime, all), "8099 11 31 23 59 59 999999 "},
        {type::datetime, moment(type::date, all), "8099 11 31 0 0 0 0 "},
        {type::date, moment(type::time, all), ""},
        {type::text, text(u""), ""},
    };
    for (const auto& each : cases) {
        gridlet::column column({each.column});
        // Row 1 takes the value. Row 0 must stay null until the copy, which shows that set touches
        // no other row.
        column.resize(2);
        // An empty text is a valid value, so for text columns an empty expectation means "accepted
        // and empty". A refused text therefore can't be written as a case in this table.
        const bool is_refused = each.expected.empty() && each.column != type::text;
        EXPECT_EQ(column.set(1, each.given), !is_refused) << shown(each.given);
        EXPECT_EQ(shown(column.get(1)), is_refused ? "null" : each.expected);
        EXPECT_TRUE(column.is_null(0));
        // For refused cases this copies a null, so both kinds of content go through copy.
        column.copy(1, 0);
        EXPECT_EQ(shown(column.get(0)), shown(column.get(1)));
    }
}

// The 31-digit value arrives after the short one. What the column already holds must survive that:
// the sign and the trailing zero of -0.10, and the null in the row between.
TEST(GridletColumn, WidensItsDecimals) {
    gridlet::column column({type::decimal});
    column.resize(3);
    ASSERT_TRUE(column.set(0, decimal("-0.10")));
    ASSERT_TRUE(column.set(2, decimal("123456789012345678901234567890.1")));
    EXPECT_EQ(shown(column.get(0)), "-0.10");
    EXPECT_TRUE(column.is_null(1));
    EXPECT_EQ(shown(column.get(2)), "123456789012345678901234567890.1");
}

TEST(GridletColumn, DropsUnusedTexts) {
    const gridlet::column_type types[] = {{type::text}};
    gridlet::rows rows(types);
    // The calls below use 0 to 9 as row numbers directly, so they rely on the first ten inserts
    // handing out exactly these.
    for (std::size_t i = 0; i < 10; ++i) rows.insert(buffer::main, i, status::unchanged);
    for (int i = 0; i < 20000; ++i) {
        const std::string digits = std::to_string(i);
        ASSERT_TRUE(rows.set(static_cast<std::uint32_t>(i % 10), 0,
                             text(std::u16string(digits.begin(), digits.end()))));
        // Copies a text from row to row: the given text belongs to the column itself.
        ASSERT_TRUE(rows.set(static_cast<std::uint32_t>((i + 1) % 10), 0,
                             rows.get(static_cast<std::uint32_t>(i % 10), 0)));
    }
    // 20000 different texts went in, but ten rows can use ten at most. The limit leaves room for
    // some unused texts to wait before they are dropped.
    EXPECT_LT(rows.columns()[0].texts().count(), 2100u);
    // The last turn, 19999, writes row 9 and copies to row 0. Row 8 keeps its own text from turn
    // 19998, whose copy in row 9 has been overwritten.
    EXPECT_EQ(shown(rows.get(9, 0)), "19999");
    EXPECT_EQ(shown(rows.get(8, 0)), "19998");
}

// A simple model of a row, for comparison.
struct plain_row {
    std::uint32_t id;
    gridlet::status status;
    // Both hold printed values. For a new row "before" may be out of date, as in a copied row;
    // compare then expects "null" instead, and set_status refreshes it when the row stops being
    // new.
    std::array<std::string, 2> now{"null", "null"}, before{"null", "null"};
    std::array<bool, 2> marked{};

    // Depends on the order of the enum: new_ and new_changed must come after the other statuses.
    bool is_new() const { return status >= status::new_; }
    void take_as_retrieved() {
        before = now;
        marked = {};
    }
};

class plain_rows {
  public:
    // Indexed by the numeric value of gridlet::buffer. Index 2 is the one that receives erased
    // rows.
    std::vector<plain_row> buffers[3];

    // The row is copied first because erasing destroys it. It goes to the end of buffer 2, unless
    // it is new or was erased from that very buffer; then it is gone for good.
    void erase(int in, std::size_t place) {
        plain_row gone = buffers[in][place];
        buffers[in].erase(buffers[in].begin() + static_cast<std::ptrdiff_t>(place));
        if (in != 2 && !gone.is_new()) buffers[2].push_back(gone);
    }
    static void set(plain_row& row, std::size_t column, const std::string& text) {
        row.now[column] = text;
        mark(row, column);
    }
    // Marks the column even if its value stays the same. The two conditions can't both apply,
    // since the first one leaves the status at changed, which is not new_.
    static void mark(plain_row& row, std::size_t column) {
        row.marked[column] = true;
        if (row.status == status::unchanged) row.status = status::changed;
        if (row.status == status::new_) row.status = status::new_changed;
    }
    // The order matters: is_new must see the old status, and the marks must be set after
    // take_as_retrieved has cleared them. A row with now "7" and before "3" that is set to
    // unchanged gets before "7". An existing row set to changed keeps its "before", while a new
    // row, having none, takes its present values.
    static void set_status(plain_row& row, gridlet::status wanted) {
        if (wanted != status::changed || row.is_new()) row.take_as_retrieved();
        if (wanted == status::changed || wanted == status::new_changed) row.marked = {true, true};
        row.status = wanted;
    }
};

// A failed ASSERT leaves only this function, so the caller has to check HasFatalFailure itself.
void compare(const gridlet::rows& rows, const plain_rows& plain) {
    for (int in = 0; in < 3; ++in) {
        const auto where = static_cast<buffer>(in);
        ASSERT_EQ(rows.count(where), plain.buffers[in].size());
        for (std::size_t place = 0; place < rows.count(where); ++place) {
            const plain_row& expected = plain.buffers[in][place];
            const auto row = rows.at(where, place);
            ASSERT_EQ(rows.id_of(row), expected.id);
            ASSERT_EQ(rows.find(expected.id), row);
            ASSERT_EQ(rows.status_of(row), expected.status);
            for (std::size_t i = 0; i < 2; ++i) {
                ASSERT_EQ(shown(rows.get(row, i)), expected.now[i]);
                ASSERT_EQ(shown(rows.retrieved(row, i)), expected.is_new() ? "null" : expected.before[i]);
                ASSERT_EQ(rows.status_of(row, i), expected.marked[i] ? status::changed : status::unchanged);
            }
        }
    }
}

TEST(GridletOrder, DoesWhatAListDoes) {
    std::mt19937 random(1);
    gridlet::order order;
    std::vector<std::uint32_t> list;
    // The remainder is used instead of a standard distribution, whose results differ between
    // libraries. With the fixed seed, a failure comes back at the same turn.
    const auto any = [&](std::size_t below) { return random() % below; };
    for (std::uint32_t turn = 0; turn < 20000; ++turn) {
        // Mostly at one of the ends, where the gap must not move.
        const std::size_t places[] = {0, list.size(), any(list.size() + 1)};
        const std::size_t place = places[any(3)];
        // The size limit switches between 60 and 260 every 1000 turns. When it drops back to 60,
        // only removals happen until the list is short again, so long runs of growing and
        // shrinking are both covered.
        if (any(8) && list.size() < 60 + turn / 1000 % 2 * 200) {
            order.insert(place, turn);
            list.insert(list.begin() + static_cast<std::ptrdiff_t>(place), turn);
        } else {
            const std::size_t count = std::min(list.size(), 1 + any(4));
            // Moves the start back so that the range fits: with 10 entries, place 10 and count 3,
            // it starts at 7. The count is 0 only for an empty list.
            const std::size_t first = std::min(place, list.size() - count);
            if (!count) continue;
            order.remove(first, count);
            const auto begin = list.begin() + static_cast<std::ptrdiff_t>(first);
            list.erase(begin, begin + static_cast<std::ptrdiff_t>(count));
        }
        ASSERT_EQ(order.size(), list.size());
        // Random strides of 1 to 9 sample the list; full comparisons follow on about one turn in
        // ten.
        for (std::size_t i = 0; i < list.size(); i += 1 + any(9)) ASSERT_EQ(order[i], list[i]);
        if (any(10)) continue;
        ASSERT_TRUE(std::ranges::equal(order.copy(), list));
        if (any(3)) continue;
        ASSERT_TRUE(std::ranges::equal(order.all(), list));
    }
}

TEST(GridletRows, DoWhatPlainRecordsDo) {
    std::mt19937 random(7);
    auto below = [&](std::size_t limit) { return random() % limit; };
    const gridlet::column_type types[] = {{type::text}, {type::int32}};
    gridlet::rows rows(types);
    plain_rows plain;
    // Ids start at 1 and grow by one with each insert or copy. Moving or erasing a row leaves its
    // id alone.
    std::uint32_t last_id = 0;
    for (int step = 0; step < 20000; ++step) {
        const int in = static_cast<int>(below(3)), to = static_cast<int>(below(3));
        auto& list = plain.buffers[in];
        auto& other = plain.buffers[to];
        const auto from_buffer = static_cast<buffer>(in), to_buffer = static_cast<buffer>(to);
        const std::size_t before = below(other.size() + 1), what = below(20), column = below(2);
        // An empty source buffer also leads here, as the other actions need a row and below(0)
        // would divide by zero.
        if (what < 4 || list.empty()) {
            const auto as = static_cast<status>(below(2) * 2);
            rows.insert(to_buffer, before, as);
            other.insert(other.begin() + static_cast<std::ptrdiff_t>(before), {++last_id, as});
            continue;
        }
        const std::size_t place = below(list.size());
        const auto row = rows.at(from_buffer, place);
        const std::string digits = std::to_string(below(50));
        if (what < 7) {
            rows.erase(from_buffer, place);
            plain.erase(in, place);
        } else if (what < 9) {
            const std::size_t count = 1 + below(list.size() - place);
            rows.move(from_buffer, place, count, to_buffer, before);
            const auto first = list.begin() + static_cast<std::ptrdiff_t>(place);
            // Copied out before erasing, because both buffers may be the same vector.
            const std::vector<plain_row> moved(first, first + static_cast<std::ptrdiff_t>(count));
            list.erase(first, first + static_cast<std::ptrdiff_t>(count));
            // The target place is counted before the rows are taken out, so rows removed in front
            // of it are subtracted. Moving 3 rows from place 2 to before 6 inserts at 3. A target
            // inside the range, such as 4, gives 4 - 2 = 2, and nothing moves.
            const std::size_t gone = in == to && before > place ? std::min(count, before - place) : 0;
            other.insert(other.begin() + static_cast<std::ptrdiff_t>(before - gone), moved.begin(),
                         moved.end());
        } else if (what < 14) {
            const std::u16string wide(digits.begin(), digits.end());
            ASSERT_TRUE(rows.set(row, column, column ? number(std::stoi(digits)) : text(wide)));
            plain.set(list[place], column, digits);
        } else if (what < 16) {
            const auto wanted = static_cast<status>(below(4));
            rows.set_status(row, wanted);
            plain.set_status(list[place], wanted);
        } else if (what < 17) {
            ASSERT_TRUE(rows.set_status(row, column, status::changed));
            plain.mark(list[place], column);
        } else if (what < 18) {
            ASSERT_TRUE(rows.set_status(row, column, status::unchanged));
            // The present value becomes the retrieved one for this column alone. The row keeps its
            // status even if no column is marked any more.
            list[place].marked[column] = false;
            list[place].before[column] = list[place].now[column];
        } else if (what < 19) {
            ASSERT_TRUE(rows.copy(rows, row, to_buffer, before, std::array<std::size_t, 2>{0, 1}));
            plain_row copied = list[place];
            copied.id = ++last_id;
            copied.status = status::new_changed;
            copied.marked = {true, true};
            other.insert(other.begin() + static_cast<std::ptrdiff_t>(before), copied);
        } else if (below(20) == 0) {
            // Empties buffer 2 and makes the other rows unchanged, including new_changed ones;
            // only rows that are still new_ stay as they are.
            rows.reset_update();
            plain.buffers[2].clear();
            for (auto& each : plain.buffers)
                for (plain_row& kept : each)
                    if (kept.status != status::new_) plain.set_status(kept, status::unchanged);
        }
        // The fault may lie in an earlier step than the one reported. Steps that insert a row skip
        // this check through their continue.
        if (step % 50 == 0) {
            compare(rows, plain);
            if (HasFatalFailure()) FAIL() << "after step " << step;
        }
    }
}

// The user restores a value after an update has written the changed one. The table has the changed one, so
// the row is still changed.
TEST(GridletRows, StayChangedWhenWhatWasWrittenIsTakenBack) {
    const gridlet::column_type types[] = {{type::int32}};
    gridlet::rows rows(types);
    const auto row = rows.insert(buffer::main, 0, status::unchanged);
    ASSERT_TRUE(rows.set(row, 0, number(50)));
    rows.begin_update();
    rows.pass(row);
    rows.keep_update(nullptr, false);
    ASSERT_TRUE(rows.set(row, 0, {type::int32, true}));
    rows.take_back_change(row, 0);
    // The row was passed with 50, so 50 is now its retrieved value. Because the value was set
    // again after that, the reset must not turn the row into unchanged.
    rows.reset_update();
    EXPECT_EQ(rows.status_of(row), status::changed);
    EXPECT_EQ(shown(rows.retrieved(row, 0)), "50");
}

// Rows are recognised by their keys, whatever their order is, and however many are new or missing.
TEST(GridletRows, KeepTheIdsOfRecordsThatComeAgain) {
    constexpr std::string_view before = "abcdef";
    for (const std::string_view now : {"abcdef", "bcdef", "abcde", "abef", "xyabcdef", "abcxydef", "abxdefy",
                                       "fedcba", "cdefab", "fxa", "", "xyz"}) {
        const gridlet::column_type letter{type::int32};
        gridlet::rows rows({&letter, 1});
        const auto fill = [&](std::string_view keys) {
            for (const char key : keys) {
                const auto added = rows.insert(buffer::main, rows.count(buffer::main), status::unchanged);
                ASSERT_TRUE(rows.fill(added, 0, number(key)));
            }
        };
        fill(before);
        std::map<char, std::uint32_t> ids;
        for (std::size_t i = 0; i < before.size(); ++i) ids[before[i]] = rows.id_of(rows.at(buffer::main, i));
        {
            // The main buffer is filled afresh while this object lives, so place i belongs to
            // now[i] afterwards. The keys must be filled in before keep compares them, and the
            // block ends the replacement before ids are read.
            gridlet::rows::replacement replaced(rows);
            fill(now);
            replaced.keep(std::array<std::size_t, 1>{0});
        }
        std::set<std::uint32_t> all;
        for (std::size_t i = 0; i < now.size(); ++i) {
            const std::uint32_t id = rows.id_of(rows.at(buffer::main, i));
            EXPECT_TRUE(all.insert(id).second) << now;
            // The first six records have ids 1 to 6, so a key not seen before must get 7 or more.
            // An id of 3 would be compared with 7 and fail, while 9 is compared with itself.
            EXPECT_EQ(id, ids.contains(now[i]) ? ids[now[i]] : std::max(id, 7U)) << now << " " << i;
        }
    }
}

}  // namespace
