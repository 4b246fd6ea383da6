#include "../otherlocale.h"
#include "host.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace {

using gridlet::buffer;
using namespace tests;

constexpr std::u16string_view columns =
    u"string city\nlong pieces\ndecimal{2} amount\ndouble weight\ndate since\nboolean paid\nulong big\n";

std::string computed(std::u16string_view expression) {
    sample orders(
        std::u16string(columns) + u"computed it = " + std::u16string(expression) + u"\n",
        {u"Rom|2|1.50|0.5|2026-01-31|1|4294967295", u"Oslo|||||0|", u"rom|-7|12.25|4|2025-12-31||1"});
    return orders.all(u"it");
}

TEST(GridletExpressions, ComputeAsTheLanguageDoes) {
    const std::pair<std::u16string_view, std::string_view> cases[] = {
        {u"pieces * 2 + 1", "5 null -13"},
        {u"pieces / 4", "0.5 null -1.75"},
        {u"sum(pieces * -1000000000)", "5000000000 5000000000 5000000000"},  // exceeds 32 bits
        {u"(big - 1) * 3000000000", "null null 0"},
        {u"-(-9223372036854775807 - row())", "null null null"},
        {u"big + 1", "4294967296 null 2"},
        {u"amount * pieces", "3.00 null -85.75"},
        {u"amount / 4", "0.375 null 3.0625"},
        {u"amount / (pieces + 7)", "0.166666666666666666666666666666667 null null"},
        {u"weight / 0", "null null null"},
        {u"weight * amount", "0.75 null 49"},
        {u"-pieces ^ 2", "-4 null -49"},
        {u"-amount - 1", "-2.50 null -13.25"},
        {u"1 + 2 * 3", "7 7 7"},
        {u"Int(big + 0.5)", "4294967295 null 1"},
        {u"Int(-amount)", "-2 null -13"},
        {u"Ceiling(amount) + Abs(pieces)", "4 null 20"},
        {u"Mod(amount, 0.05)", "0.00 null 0.00"},
        {u"Mod(9007199254740993, pieces + 2)", "1 null 3"},
        {u"Mod(pieces, 0)", "null null null"},
        {u"Max(pieces, amount)", "2 null 12.25"},
        {u"Min(-1, big)", "-1 null -1"},
        {u"city + '-' + \"x\"", "Rom-x Oslo-x rom-x"},
        {u"city = 'Rom'", "1 0 0"},
        {u"'p' < city", "1 0 1"},
        {u"city >= 'rom'", "1 0 1"},
        {u"amount >= 1.5", "1 null 1"},
        {u"amount > pieces", "0 null 1"},
        {u"5 > pieces", "1 null 1"},
        {u"weight <> 0.5", "0 null 1"},
        {u"since", "126 0 31 0 0 0 0  null 125 11 31 0 0 0 0 "},
        {u"since < Date('2026-01-01')", "0 null 1"},
        {u"paid", "1 0 null"},
        {u"not paid", "0 1 null"},
        {u"paid and pieces > 0", "1 null null"},
        {u"paid or pieces < 0", "1 0 1"},
        {u"paid = (pieces = 2)", "1 null null"},
        {u"pieces + null", "null null null"},
        {u"row() * 10", "10 20 30"},
        {u"sum(amount)", "13.75 13.75 13.75"},
        {u"amount / sum(amount) > 0.5", "0 null 1"},
        {u"average(pieces)", "-2.5 -2.5 -2.5"},
        {u"lowest(city) + highest(city)", "OsloRom OsloRom OsloRom"},
        {u"highest(since) = since", "1 null 0"},
        {u"count(pieces) + count(city)", "5 5 5"},
        {u"sum(pieces) + sum(weight)", "-0.5 -0.5 -0.5"},
    };
    for (const auto& [expression, expected] : cases)
        EXPECT_EQ(computed(expression), expected) << narrow(expression);
}

// A called function would read 3 May where the day comes first.
TEST(GridletExpressions, KnowLiteralDatesWithoutAFunction) {
    sample fields(u"computed it = Date('3/5/2026')\ncomputed none = Date('31/3/2026')\nlong id\n", {u"1"});
    EXPECT_EQ(fields.all(u"it") + fields.all(u"none"), "126 2 5 0 0 0 0 0 0 1 0 0 0 0 ");
    EXPECT_EQ(fields.host.calls, 0);
}

TEST(GridletExpressions, TellMistakesInTheirLines) {
    const std::pair<std::u16string_view, std::string_view> cases[] = {
        {u"city * 2", "* is not possible between string and long"},
        {u"city + 2", "Only texts are joined; String(...) makes one of long"},
        {u"nobody + 1", "nobody is no column, and nothing else that this Gridlet has"},
        {u"city = null", "Nothing equals null; IsNull tells whether a value is"},
        {u"not city", "\"not\" is not possible with string"},
        {u"it + 1", "it is computed from itself"},
        {u"other", "other is computed from itself"},
        {u"sum(amount, 1)", "sum takes the level of a group: 1 for the first one that is declared"},
        {u"sum(city)", "sum is not possible between string and string"},
        {u"run('x')", "There is no function run"},
        {u"this.x", "Here an expression has columns, computed fields, constants and functions alone"},
        {u"post beep(1)", "Here an expression has columns, computed fields, constants and functions alone"},
    };
    for (const auto& [expression, expected] : cases) {
        quillon::report mistakes;
        tests::host host;
        const gridlet::definition made =
            gridlet::read(std::u16string(columns) + u"computed it = " + std::u16string(expression) +
                              u"\ncomputed other = it",
                          mistakes);
        gridlet::check_expressions(made, &host, mistakes);
        ASSERT_FALSE(mistakes.is_empty()) << narrow(expression);
        EXPECT_EQ(narrow(mistakes.all()[0].text), expected);
        EXPECT_EQ(mistakes.all()[0].line, 8u) << narrow(expression);
    }
}

// Each field names the one before twice.
TEST(GridletExpressions, ComputeNestedFieldsOnce) {
    std::u16string text = u"long a0\n";
    for (int i = 1; i < 60; ++i) {
        const std::u16string before = u"a" + shr::digits(i - 1);
        text += u"computed a" + shr::digits(i) + u" = " + before + u" + " + before + u" - 1\n";
    }
    sample fields(text, {u"1", u"2"});
    EXPECT_EQ(fields.all(u"a30"), "1 1073741825");
    EXPECT_EQ(fields.all(u"a59"), "1 576460752303423489");
}

TEST(GridletExpressions, CallFunctionsForEachRowButThoseOfConstantsOnce) {
    sample fields(u"string name\ncomputed large = Upper(name) + upper('x')\ncomputed missing = IsNull(name)",
                  {u"Ada", u"", u"Grace"});
    EXPECT_EQ(fields.all(u"large"), "ADAX X GRACEX");
    EXPECT_EQ(fields.all(u"missing"), "0 1 0");
    fields.host.calls = 0;
    EXPECT_EQ(fields.calculator.find(u"upper(name) = upper('grace')", 1, 3, buffer::main), 3);
    EXPECT_EQ(fields.host.calls, 4);
}

// A function of the application may change the items that are being computed.
TEST(GridletExpressions, StandScriptsThatChangeItems) {
    sample fields(u"string name");
    for (int i = 0; i < 5000; ++i) fields.add(shr::digits(i) + u" is long enough to be kept for itself");
    int called = 0;
    fields.host.add(u"own", 1, type::text, false, [&](std::span<const value> given, value& result) {
        for (int i = 0; i < 20; ++i)
            EXPECT_TRUE(fields.rows.set(static_cast<std::uint32_t>((called * 20 + i) % 5000), 0,
                                        text(u"new " + shr::digits(called * 20 + i))));
        result = given[0];
        return ++called < 4000;
    });
    EXPECT_EQ(fields.calculator.find(u"own(name) = 'x'", 1, 3000, buffer::main), 0);
    ASSERT_TRUE(fields.calculator.set_filter(u"own(name) <> 'x'"));
    EXPECT_FALSE(fields.calculator.filter());
    EXPECT_EQ(fields.rows.count(buffer::main), 5000u);
    EXPECT_EQ(called, 4000);
}

// A script may have written the date in the user's notation, with String(due, "[shortdate]").
TEST(GridletExpressions, TakeNoDateThatPeopleKnowAsAnotherOne) {
    if (!other_locale()) return start_again_with_made("en_GB");
    tests::host host;
    const auto it = gridlet_engine()->find(gridlet_engine()->create(host));
    std::u16string mistakes;
    ASSERT_TRUE(it->define(u"date due = Date('3/5/2026')", mistakes)) << "definitions begin with the month";
    it->insert_row(0);
    EXPECT_EQ(win::to_utf8(it->export_json({})), R"([{"due":"2026-03-05"}])");
    for (const char16_t* const date : {u"05/03/2026", u"25/12/2026", u"5-3-2026"}) {
        const std::u16string condition = u"due = Date('" + std::u16string(date) + u"')";
        EXPECT_EQ(it->set_filter(condition), -1);
        EXPECT_EQ(narrow(it->get_message_text()),
                  narrow(date) + " may be several days: a condition takes yyyy-mm-dd");
        EXPECT_EQ(it->find(condition, 1, 1, {}), -1);
    }
    for (const char16_t* const date : {u"2026-03-05", u"5.3.2026", u"5 Mar 2026"})
        EXPECT_EQ(it->find(u"due = Date('" + std::u16string(date) + u"')", 1, 1, {}), 1);
    gridlet_engine()->session_ends(host);
}

}  // namespace
