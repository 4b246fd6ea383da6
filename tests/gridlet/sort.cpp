/*
 * Checks gridlet::sort, which reorders a list of row numbers by one or more column keys and leaves
 * the columns as they are. Two tests compare the result with orders written out by hand, for
 * single columns of each listed type and for two keys together. The last one compares it with
 * std::stable_sort on random columns. In all of them nulls come first when ascending and last when
 * descending, and rows with equal keys keep the order in which they came in.
 */
#include "gridlet/compute/sort.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

namespace {

using shr::db::type;

// Makes a column of the items, which are separated by blanks; "-" is null.
gridlet::column filled(type of, std::u16string_view items) {
    gridlet::column made({of});
    while (!items.empty()) {
        // The copy gives shr_dec_from_string a terminated string, which a view into items would
        // not. Without a further blank, find gives npos and the rest is taken.
        const std::u16string item(items.substr(0, items.find(u' ')));
        // The last item has no blank after it, so the cut is limited to what is left: for "7" that
        // is 1, not 2.
        items.remove_prefix(std::min(item.size() + 1, items.size()));
        const auto row = static_cast<std::uint32_t>(made.size());
        made.resize(row + 1);
        gridlet::value given{of == type::text ? type::text : type::decimal, item == u"-"};
        if (of == type::text) given.text = item;
        if (of != type::text && !given.is_null) {
            EXPECT_TRUE(shr_dec_from_string(&given.decimal, item.c_str()));
        }
        EXPECT_TRUE(made.set(row, given));
    }
    return made;
}

// The lists hold row numbers from 0. For the int32 items, up is null, the minimum, 0, 3, 3, the
// maximum, which are rows 2, 1, 5, 0, 4, 3. Down also has row 0 before row 4, because equal items
// are not reversed. A case with an empty list for down is only checked ascending.
TEST(GridletSort, OrdersEveryType) {
    const struct {
        type of;
        std::u16string_view items;
        std::vector<std::uint32_t> up, down;
    } cases[] = {
        {type::text, u"b - B a é e a f", {1, 3, 6, 0, 2, 5, 4, 7}, {}},
        {type::int32, u"3 -2147483648 - 2147483647 3 0", {2, 1, 5, 0, 4, 3}, {3, 0, 4, 5, 1, 2}},
        {type::uint32, u"4294967295 0 7", {1, 2, 0}, {0, 2, 1}},
        {type::int64, u"9223372036854775807 - -9223372036854775808", {1, 2, 0}, {0, 2, 1}},
        {type::double_, u"1.5 -2 0 -0.5 1e20", {1, 3, 2, 0, 4}, {4, 0, 2, 3, 1}},
        {type::decimal, u"1.5 1.50 -3 1.49 20", {2, 3, 0, 1, 4}, {4, 0, 1, 3, 2}},
        {type::decimal, u"1.5 123456789012345678901234 0.00000000000000000001 - 1.50", {3, 2, 0, 4, 1}, {}},
        {type::decimal, u"400000000000000000 0.000000000000001 1", {1, 2, 0}, {0, 2, 1}},
    };
    for (const auto& each : cases) {
        const gridlet::column column = filled(each.of, each.items);
        for (const bool descending : {false, true}) {
            std::vector<std::uint32_t> rows(column.size());
            std::iota(rows.begin(), rows.end(), 0u);
            const gridlet::sort_key key{&column, descending};
            gridlet::sort(rows, {&key, 1});
            const auto& expected = descending ? each.down : each.up;
            if (!expected.empty()) {
                EXPECT_EQ(rows, expected) << testing::PrintToString(each.items);
            }
        }
    }
}

TEST(GridletSort, TakesTheFirstColumnBeforeTheNext) {
    const gridlet::column city = filled(type::text, u"Rom Oslo Rom - Oslo Rom");
    const gridlet::column amount = filled(type::int32, u"1 2 3 4 5 -");
    std::vector<std::uint32_t> rows{5, 4, 3, 2, 1, 0};
    // Oslo has 5 in row 4 and 2 in row 1, so row 4 comes first as amounts descend. The null amount
    // in row 5 ends up last within Rom.
    const gridlet::sort_key keys[] = {{&city}, {&amount, true}};
    gridlet::sort(rows, keys);
    EXPECT_EQ(rows, (std::vector<std::uint32_t>{3, 4, 1, 2, 0, 5}));
}

TEST(GridletSort, DoesWhatComparingDoes) {
    std::mt19937_64 random(5);
    gridlet::column wide({type::int64}), real({type::double_}), small({type::int32});
    gridlet::column* const columns[] = {&small, &wide, &real};
    for (std::uint32_t row = 0; row < 3000; ++row) {
        for (gridlet::column* each : columns) each->resize(row + 1);
        gridlet::value given{type::int64, random() % 10 == 0};
        given.integer = static_cast<std::int64_t>(random() % 3   ? random()
                                                  : random() % 2 ? INT64_MIN
                                                                 : INT64_MAX);
        ASSERT_TRUE(wide.set(row, given));
        given.integer = static_cast<std::int64_t>(random() % 8);
        ASSERT_TRUE(small.set(row, given));
        given = {type::double_, random() % 10 == 0};
        given.number = std::ldexp(static_cast<double>(random() % 5) - 2, static_cast<int>(random() % 100));
        ASSERT_TRUE(real.set(row, given));
    }
    std::vector<std::uint32_t> rows(3000);
    std::iota(rows.begin(), rows.end(), 0u);
    // The rows are not reset between rounds, so each sort starts from the order of the last one,
    // and ties must keep it. Over six rounds each column is the first key twice.
    for (int round = 0; round < 6; ++round) {
        std::vector<gridlet::sort_key> keys;
        for (int i = 0; i < 3; ++i) keys.push_back({columns[(i + round) % 3], random() % 2 == 0});
        std::vector<std::uint32_t> expected = rows;
        std::ranges::stable_sort(expected, [&](std::uint32_t a, std::uint32_t b) {
            for (const auto& [by, is_descending] : keys) {
                // Equal items must be passed over here: when descending, the last line of the loop
                // would call each of them smaller than the other. The same holds for two nulls in
                // the line after this one when ascending.
                if (by->is_same(a, b)) continue;
                if (by->is_null(a) || by->is_null(b)) return by->is_null(a) != is_descending;
                const bool is_less = by == &real ? by->get(a).number < by->get(b).number
                                                 : by->get(a).integer < by->get(b).integer;
                return is_less != is_descending;
            }
            return false;
        });
        gridlet::sort(rows, keys);
        ASSERT_EQ(rows, expected) << round;
    }
}

}  // namespace
