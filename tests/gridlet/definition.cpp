#include "gridlet/definition/definition.h"

#include <gtest/gtest.h>

namespace {

constexpr std::u16string_view orders =
    uR"(// The orders of one city.
gridlet sort "amount desc" filter state <> 'x' paper "A4" landscape background 15790320
update sales."Orders"

retrieve (string city, date since, long ids[])
    select id, customer, ordered, amount, state from orders -- end retrieve
    where city = :city and note <> 'it''s; "' and id in (:ids);
END  Retrieve // of all

long id key generated
string{40} customer     required label "Who~tbuys ~"it~""
date ordered = Today()
decimal{2} amount       format "#,##0.00" check amount >= 0 and amount < (1000 +
    1) tell "An amount can't be negative."
string{1} state = "o"   values "o" = "open", 'p' = "paid", -1 = "late" edit list
real a, b2
computed share = amount / sum(amount, 1) format "0.0%" width 70
group city2
computed city2 = customer
string post width 9 check post

header 40
    text title "Paid orders"   x 10 y -8 size 14 bold
end header
header City2 24 background 255
    city2                      x 10 bold no
    line above                 width 90
end header
detail
    customer x 1

    computed subtotal = sum(amount, 1) y 4
end detail
)";

std::string narrow(std::u16string_view text) { return {text.begin(), text.end()}; }

std::string told(const quillon::report& mistakes) {
    std::string all;
    for (const auto& each : mistakes.all())
        all += std::to_string(each.line) + ": " + narrow(each.text) + "\n";
    return all;
}

gridlet::definition read_whole(std::u16string_view text) {
    quillon::report mistakes;
    gridlet::definition made = gridlet::read(text, mistakes);
    EXPECT_EQ(told(mistakes), "") << narrow(text);
    return made;
}

std::string described(const gridlet::definition& given, std::u16string_view what) {
    auto found = gridlet::describe(given, what);
    return found ? narrow(*found) : "(none)";
}

TEST(GridletDefinition, IsReadAndDescribed) {
    const gridlet::definition made = read_whole(orders);
    const std::pair<std::u16string_view, std::string_view> cases[] = {
        {u"gridlet table", "sales.\"Orders\""},
        {u"gridlet select",
         "select id, customer, ordered, amount, state from orders -- end retrieve\n"
         "    where city = :city and note <> 'it''s; \"' and id in (:ids)"},
        {u"gridlet filter", "state <> 'x'"},
        {u"gridlet style", "grid"},
        {u"gridlet background", "15790320"},
        {u"CUSTOMER Type", "string{40}"},
        {u" customer  label ", "Who\tbuys \"it\""},
        {u"customer required", "yes"},
        {u"customer band", "detail"},
        {u"amount check", "amount >= 0 and amount < (1000 +\n    1)"},
        {u"amount visible", "yes"},
        {u"amount bold", "no"},
        {u"state values", "\"o\" = \"open\", 'p' = \"paid\", -1 = \"late\""},
        {u"b2 type", "real"},
        {u"post check", "post"},
        {u"city2 band", "header City2"},
        {u"city2", "computed city2 = customer x 10 bold no"},
        {u"title", "text title \"Paid orders\" x 10 y -8 size 14 bold"},
        {u"subtotal value", "sum(amount, 1)"},
        {u"amount file", "(none)"},
        {u"nobody", "(none)"},
        {u"", "(none)"},
    };
    for (const auto& [what, expected] : cases) EXPECT_EQ(described(made, what), expected) << narrow(what);
    ASSERT_EQ(made.arguments.size(), 3u);
    EXPECT_TRUE(made.arguments[2].is_array);
}

TEST(GridletDefinition, IsWrittenAsItReads) {
    const gridlet::definition made = read_whole(orders);
    const std::u16string text = gridlet::write(made);
    const gridlet::definition again = read_whole(text);
    EXPECT_EQ(narrow(gridlet::write(again)), narrow(text));
    ASSERT_EQ(again.elements.size(), made.elements.size());
    for (const gridlet::element& each : made.elements)
        EXPECT_EQ(described(again, each.name), described(made, each.name));
    EXPECT_EQ(described(again, u"gridlet select"), described(made, u"gridlet select"));
    EXPECT_EQ(again.bands[1].background, u"255");
}

TEST(GridletDefinition, TellsTheFirstMistakeOfEachLine) {
    const std::pair<std::u16string_view, std::string_view> cases[] = {
        {u"number x\nstring{0} y\nlong ok\nlong OK",
         "1: No line of a Gridlet's definition begins with number\n"
         "2: The type takes another number, not 0\n"
         "4: OK is declared already\n"},
        {u"long id width wide colour 3\ndecimal{99} d",
         "1: width takes a whole number, not wide\n"
         "2: The type takes another number, not 99\n"},
        {u"long id edit lists",
         "1: edit takes one of: field mask list check radio date rich ink, not lists\n"},
        {u"gridlet paper 'a4'\ngridlet paper 'A2' landscape",
         "2: paper takes one of: A4 A3 A5 B5 Letter Legal Tabloid, not 'A2'\n"},
        {u"long id\nsummary\ngraph a type 16\ngraph b type 17\nid border 4\nend summary",
         "4: type takes a number from 1 to 16, not 17\n5: border takes a number from 0 to 3, not 4\n"},
        {u"long id file 'x'", "1: id has no property file\n"},
        {u"blob paper key\nblob other = 1\nretrieve (blob x)",
         "1: paper has no property key\n2: other has no property =\n3: There is no type blob\n"},
        {u"long id width 99999999999", "1: width takes a whole number, not 99999999999\n"},
        {u"long id check id >\nlong id",
         "1: An expression was expected, not the end of the line; in parentheses it goes on in the next one\n"
         "2: id is declared already\n"},
        {u"retrieve\nselect 1", "1: \"retrieve\" in line 1 has no \"end retrieve\"\n"},
        {u"long id\ndetail\nid x 1\nid y 1\nother\n",
         "2: \"detail\" in line 2 has no \"end detail\"\n"
         "4: id stands in a band already; a computed field can show "
         "it again\n"
         "5: other is no column, and nothing else that this Gridlet "
         "has\n"},
        {u"group x\nheader y 1\nend header",
         "1: x is no column, and nothing else that this Gridlet has\n"
         "2: y is no group\n"},
        {u"long id\ngroup id\nsummary id 20\nend summary", "3: summary takes a whole number, not id\n"},
        {u"long Text", "1: Text is a word of the language and can't be a name\n"},
        {u"long definition", "1: definition is a word of the language and can't be a name\n"},
    };
    for (const auto& [text, expected] : cases) {
        quillon::report mistakes;
        (void)gridlet::read(text, mistakes);
        std::vector<quillon::reported> all = mistakes.all();
        std::ranges::stable_sort(all, {}, &quillon::reported::line);
        std::string lines;
        for (const auto& each : all) lines += std::to_string(each.line) + ": " + narrow(each.text) + "\n";
        EXPECT_EQ(lines, expected) << narrow(text);
    }
}

TEST(GridletDefinition, ChangesWholeOrNotAtAll) {
    gridlet::definition made = read_whole(orders);
    EXPECT_EQ(narrow(gridlet::modify(made,
                                     u"amount format '0.0' width 90 bold\ntitle band 'detail'\n"
                                     u"gridlet landscape no\nshare value amount * 0.19")),
              "");
    EXPECT_EQ(described(made, u"amount format"), "0.0");
    EXPECT_EQ(described(made, u"title band"), "detail");
    EXPECT_EQ(described(made, u"gridlet landscape"), "no");
    EXPECT_EQ(made.bands[0].shown.size(), 0u);
    const std::u16string before = gridlet::write(made);
    for (const std::u16string_view wrong :
         {u"amount width 1 select 'x'", u"amount width 1\nnobody width 1", u"update orders",
          u"amount band 'x'", u"gridlet table 'x'", u"amount check amount > 0) or (1 = 1"}) {
        EXPECT_NE(gridlet::modify(made, wrong), u"") << narrow(wrong);
        EXPECT_EQ(gridlet::write(made), before);
    }
}

}  // namespace
