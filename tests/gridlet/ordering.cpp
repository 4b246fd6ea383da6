// Tests of sorting, filters, groups and search.
#include "gridlet/operations/object.h"
#include "host.h"
#include "shr/textview.h"

namespace {

using gridlet::buffer;
using gridlet::status;
using namespace tests;

constexpr std::u16string_view bills =
    u"string city\nlong id\ndecimal{2} amount\ncomputed share = amount / sum(amount, 1)\n"
    u"computed total = sum(amount, 1)\ngroup city\n";

const std::initializer_list<std::u16string_view> some = {u"Rom|1|3", u"Oslo|2|4",  u"Rom|3|1",
                                                         u"Ulm|4|",  u"Oslo|5|12", u"|6|2"};

TEST(GridletOrder, HasTheGroupsFirst) {
    const std::pair<std::u16string_view, std::string_view> cases[] = {
        {u"", "6 2 5 1 3 4"},
        {u"amount", "6 2 5 3 1 4"},
        {u"amount desc, id", "6 5 2 1 3 4"},
        {u"City desc, id DESC", "4 3 1 5 2 6"},
        {u"share", "6 2 5 3 1 4"},
        {u" - id asc ", "6 5 2 3 1 4"},
    };
    for (const auto& [order, expected] : cases) {
        sample orders(bills, some);
        ASSERT_TRUE(orders.calculator.set_sort(order)) << narrow(order);
        ASSERT_TRUE(orders.calculator.sort());
        EXPECT_EQ(orders.all(u"id"), expected) << narrow(order);
    }
    sample orders(bills, some);
    for (const std::u16string_view wrong : {u"nobody", u"id,", u"id desk", u"id +", u"id desc amount"})
        EXPECT_FALSE(orders.calculator.set_sort(wrong)) << narrow(wrong);
}

TEST(GridletGroups, AreSummedAndFollowChanges) {
    sample orders(bills, some);
    ASSERT_TRUE(orders.calculator.sort());
    EXPECT_EQ(orders.all(u"total"), "2.00 16.00 16.00 4.00 4.00 null");
    EXPECT_EQ(orders.all(u"share"), "1 0.25 0.75 0.75 0.25 null");
    const std::pair<std::int32_t, std::int32_t> changes[] = {{-5, 1}, {1, 1}, {2, 2}, {3, 4}, {5, 6}, {7, 0}};
    for (const auto& [from, expected] : changes)
        EXPECT_EQ(orders.calculator.find_group_change(from, 1), expected) << from;
    EXPECT_EQ(orders.calculator.find_group_change(1, 2), -1);
    ASSERT_TRUE(orders.rows.set(orders.rows.at(buffer::main, 1), 2, decimal("8")));
    orders.rows.erase(buffer::main, 4);
    EXPECT_EQ(orders.all(u"total"), "2.00 20.00 20.00 3.00 null");
    EXPECT_EQ(orders.all(u"total", buffer::deleted), "null");
}

TEST(GridletFilter, LeavesRowsOutAndBringsThemBack) {
    sample orders(bills, some);
    ASSERT_TRUE(orders.calculator.sort());
    const struct {
        std::u16string_view condition;
        std::string_view shown, left_out;
    } cases[] = {
        {u"amount > 2", "2 5 1", "6 3 4"},
        {u"amount > average(amount)", "5", "6 2 1 3 4"},  // the average of all rows, also filtered ones
        {u"city = 'Rom' or IsNull(city)", "6 1 3", "2 5 4"},
        {u" ", "6 2 5 1 3 4", ""},
    };
    for (const auto& each : cases) {
        ASSERT_TRUE(orders.calculator.set_filter(each.condition));
        ASSERT_TRUE(orders.calculator.filter());
        EXPECT_EQ(orders.all(u"id"), each.shown) << narrow(each.condition);
        EXPECT_EQ(orders.all(u"id", buffer::filtered), each.left_out) << narrow(each.condition);
    }
    for (const std::u16string_view wrong : {u"amount", u"amount >", u"sum(amount, 1) > 1"})
        EXPECT_FALSE(orders.calculator.set_filter(wrong)) << narrow(wrong);
}

TEST(GridletFilter, BringsRowsBackToTheirPlaces) {
    sample orders(u"long id", {u"3", u"1", u"2", u"6", u"5", u"4"});
    const auto keep = [&](std::u16string_view condition) {
        ASSERT_TRUE(orders.calculator.set_filter(condition));
        ASSERT_TRUE(orders.calculator.filter());
    };
    keep(u"id > 3");
    const auto added = orders.rows.insert(buffer::main, 1, status::new_);
    ASSERT_TRUE(orders.rows.fill(added, 0, number(9)));
    orders.rows.erase(buffer::main, 2);
    EXPECT_EQ(orders.all(u"id"), "6 9 4");
    keep(u"id < 3 or id = 9");
    EXPECT_EQ(orders.all(u"id"), "1 2 9");
    keep(u"");
    EXPECT_EQ(orders.all(u"id"), "3 1 2 6 9 4");
}

// The dictionary order treats both spellings as equal, but they make two groups.
TEST(GridletGroups, AreOfEqualTexts) {
    sample orders(u"string city\nlong id\ngroup city\n",
                  {u"Z\u00FCrich|1", u"Zu\u0308rich|2", u"Z\u00FCrich|3", u"Zu\u0308rich|4"});
    ASSERT_TRUE(orders.calculator.sort());
    EXPECT_EQ(orders.calculator.groups()->starts(1).size(), 2u);
}

TEST(GridletOrder, RetrievingLeadsToTheFirstRow) {
    tests::host session;
    const gridlet::number number = gridlet::make_gridlet(session);
    const auto it = gridlet::find_gridlet(number);
    std::u16string mistakes;
    ASSERT_TRUE(
        it->define(u"gridlet sort 'name' filter town = 'Rom'\nstring name\nstring town\n", mistakes, {}))
        << narrow(mistakes);
    constexpr std::u16string_view people =
        u"[[\"Zoe\",\"Rom\"],[\"Ada\",\"Oslo\"],[\"Bob\",\"Rom\"],[\"Eve\",\"Rom\"]]";
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(it->retrieve_json(people, mistakes), 3) << narrow(mistakes);
        EXPECT_EQ(it->current_row(), 1);
    }
    gridlet::end_gridlet(number);
}

TEST(GridletFind, SearchesBothWays) {
    sample orders(u"long id\n");
    for (int i = 1; i <= 5000; ++i) orders.add(shr::digits(i % 2500));
    const struct {
        std::u16string_view condition;
        std::int32_t first, last, found;
    } cases[] = {
        {u"id = 7", 1, 5000, 7},          {u"id = 7", 8, 5000, 2507}, {u"id = 7", 5000, 1, 2507},
        {u"id = 7", 2506, 1, 7},          {u"id = 7", 8, 100, 0},     {u"id = 7", -5, 99999, 7},
        {u"row() = 4999", 1, 5000, 4999}, {u"id", 1, 5000, -1},       {u"id = 0", 2500, 2500, 2500},
    };
    for (const auto& each : cases)
        EXPECT_EQ(orders.calculator.find(each.condition, each.first, each.last, buffer::main), each.found)
            << narrow(each.condition) << " " << each.first;
}

TEST(GridletFind, TakesTextsOfSeveralLines) {
    tests::host session;
    const gridlet::number number = gridlet::make_gridlet(session);
    const auto it = gridlet::find_gridlet(number);
    std::u16string mistakes;
    ASSERT_TRUE(it->define(u"string address\n", mistakes, {}));
    ASSERT_EQ(it->import_text(u"Leeds\n\"1 ~'High Street\r\nLeeds\"\n", 1, {}), 2);
    const std::u16string_view condition = u"address = '1 ~~~'High Street\r\nLeeds'";
    EXPECT_EQ(it->find(condition, 1, 2, {}), 2);
    EXPECT_EQ(it->set_filter(condition), 1);
    EXPECT_EQ(it->filter(), 1);
    EXPECT_EQ(it->row_count(), 1);
    gridlet::end_gridlet(number);
}

TEST(GridletCheck, SeesTheNewValue) {
    sample orders(u"long id check id > least\nlong least = 3 + 4", {u"5|4"});
    EXPECT_TRUE(orders.calculator.meets_check(0, 0, number(9)));
    EXPECT_FALSE(orders.calculator.meets_check(0, 0, number(4)));
    EXPECT_FALSE(orders.calculator.meets_check(0, 0, {type::int32, true}));
    EXPECT_TRUE(orders.calculator.meets_check(1, 0, number(9)));
    EXPECT_EQ(shown(orders.calculator.initial(1)), "7");
    // A new row has no items yet, so an initial value that needs them is null.
    sample people(u"string name\nboolean is_ada = name = 'Ada'", {});
    EXPECT_TRUE(people.calculator.initial(1).is_null);
}

}  // namespace

// The compiler reports these mistakes, but stored reports that have them must still open.
TEST(GridletDefinition, CompilesNothingThatWouldStayEmpty) {
    const std::pair<std::u16string_view, std::string_view> cases[] = {
        {u"long id format '#,##0 [open'",
         "1: format takes a mask for numbers, such as #,##0.00, not #,##0 [open"},
        {u"date day format '[WEEK]'",
         "1: format takes a mask for dates and times, such as dd.mm.yyyy, not [WEEK]"},
        {u"long id format '#,##0.00 \"EUR\"'\ndate day format 'dd.mm.yyyy'\ncomputed more = id + 1 format "
         u"'0.0'",
         ""},
        {u"string city\nstring state\nlong amount\ncrosstab city by state amount\n"
         u"summary\ncomputed total = sum(amount)\nend summary",
         "6: The summary of a crosstab takes expressions of city, not sum(amount)"},
        {u"string city\nstring state\nlong amount\ncrosstab city by state amount\n"
         u"summary\ncomputed towns = count(city)\ncomputed twice = towns * 2\nend summary",
         ""}};
    for (const auto& [text, wanted] : cases) {
        std::string told;
        for (const gridlet::mistake& each : gridlet_engine()->check(text))
            told += std::to_string(each.line) + ": " + narrow(each.text);
        EXPECT_EQ(told, wanted) << narrow(text);
    }
}
