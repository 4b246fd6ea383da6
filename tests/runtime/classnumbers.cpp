/*
 * Checks how classes read from a text get their field numbers and function slots. The text is
 * read, groups are inserted, and number_classes then returns the numbered classes and adds what it
 * objects to to the mistakes of the same declarations.
 */
#include <gtest/gtest.h>

#include "../../runtime/classes/numbers.h"

namespace {

using namespace classes;

declarations read_text(std::string_view text) {
    declarations all;
    read(all, "some.txt", text);
    insert_groups(all);
    return all;
}

TEST(ClassNumbers, GoOnBehindTheAncestor) {
    declarations all = read_text(
        "class button 16402 < control\n"  // before its ancestor
        "  field text string\n"
        "  event clicked() void\n"
        "  function find -(string|long what, [long start]) int\n"
        "class control 16401\n"
        "  field 0 handle ulong\n"
        "  field 3 visible boolean\n"
        "  attribute lines string[] get=Get low=Low count=Count item=Item\n"
        "  attribute tabs long[] get=Tabs set=SetTabs low=Low count=TabCount item=Tab\n"
        "  event create() void @0\n"
        "  reserved 2\n"
        "  event clicked() void\n"
        "  function find -(long where) int\n");
    auto numbered = number_classes(all);
    // The two attributes take slots 0 to 10, so create cannot have 0. It is reported and still
    // takes 11, so that the numbers behind it stay right: 12 and 13 are reserved, clicked gets 14
    // and find 15.
    ASSERT_EQ(all.mistakes, std::vector<std::string>{"some.txt:10: the slot would be 11"});
    ASSERT_EQ(numbered.size(), 2u);
    // Ancestors come first in the result, whatever their order in the text.
    const numbered_class& button = *numbered[1];
    // The inherited fields end with number 3, so text gets 4 and the count is 5, gaps included.
    EXPECT_EQ(button.field_count, 5);
    std::string slots;
    for (const prototype& each : button.prototypes)
        slots += std::string(each.name.begin(), each.name.end()) + std::to_string(*each.slot) + " ";
    // With a text and a start, a number and a start, a text, and a number.
    EXPECT_EQ(slots, "clicked14 find16 find17 find18 find15 ");
}

TEST(ClassNumbers, ReportEveryMistakeWithItsLine) {
    struct {
        const char* text;
        const char* mistake;
    } const cases[] = {
        {"class a 16400\nclass b 16400", "2: another type has this id"},
        {"class a 16400\nenum a 16401", "1: another type has this name"},
        {"class a", "1: an id from 16384 to 32767 expected"},
        {"enum a 16400\n item 0 x\nenum b 16401\n item 1 x", "3: another item is called x"},
        {"class a 16400 < b", "1: there is no such ancestor"},
        {"class a 16400 < a", "1: the class descends from itself"},
        {"class a 16400\n field 0 x int\n field 0 y int", "3: the field would have number 1"},
        {"class a 16400\n field x int\nclass b 16401 < a\n field x int",
         "4: the class has this field already"},
        {"class a 16400\n event e ovm_e", "2: there is no such system event"},
        {"class a 16400\n event e() void\n event f() void @2", "3: the slot would be 1"},
        {"class a 16400\n function f -(int a) int\n function f -(int b) long",
         "3: the class has the same function already"},
    };
    for (const auto& each : cases) {
        // The whole list is compared, so a mistake must not cause further ones.
        declarations all = read_text(each.text);
        number_classes(all);
        EXPECT_EQ(all.mistakes, std::vector{"some.txt:" + std::string(each.mistake)}) << each.text;
    }
}

}  // namespace
