/*
 * Checks the way from a text of declarations to numbered classes: reading lines, inserting groups,
 * giving out field numbers and slots, and comparing the slots with a stored list. Each step works
 * on the same declarations and adds its mistakes to their list with file and line. Tests of the
 * reader stop after the groups, while the others go on to number_classes, and check_slots needs
 * the result of that.
 */
#include <gtest/gtest.h>

#include "../../runtime/classes/slots.h"

namespace {

using namespace classes;

// Groups are inserted after reading, so what a test sees has the members of a group in place of
// its use line. Some tests pass a temporary text, so the declarations must not point into it once
// this returns.
declarations read_text(std::string_view text) {
    declarations all;
    read(all, "some.txt", text);
    insert_groups(all);
    return all;
}

TEST(ClassReader, TakesEveryKindOfLine) {
    declarations all = read_text(
        "# Controls\n"
        "group common\n"
        "  function show fnShow() int\n"
        "\n"
        "class button 16520 < control auto -- a note, with = and (\n"
        "  field 3 title string = \"a # b -- c\"\n"
        "  field tabs int[]\n"
        "  attribute lines string[] get=Lines_Get count=Lines_Count\n"
        "  event clicked ovm_bnclicked @21\n"
        "  event open(string command) void @22\n"
        "  event drop Button_Drop(ref any data) void\n"
        "  use common\n"
        "  function find -(ref string|blob[] text, [readonly long start, long], [string...]) long[]\n"
        "  reserved 2\n"
        "enum colour 16600\n"
        "  item -1 none!\n"
        "  item 7 red\n"
        "token 5 ovm_bnclicked(boolean down)\n"
        "token 6 -");
    ASSERT_EQ(all.mistakes, std::vector<std::string>{"some.txt:16: '!' is too much"});
    ASSERT_EQ(all.classes.size(), 1u);
    const class_declaration& button = all.classes[0];
    EXPECT_EQ(button.name + u"<" + button.ancestor, u"button<control");
    EXPECT_EQ(button.id, 16520);
    EXPECT_TRUE(button.is_autoinstantiated);
    // There are nine lines below the class. The use line gives one member, the function show of
    // the group, at index 6, and the reserved line counts as a member too.
    ASSERT_EQ(button.members.size(), 9u);

    const auto& title = std::get<field>(button.members[0].fact);
    EXPECT_EQ(title.number, 3);
    // Within quotes, '#' and "--" belong to the text and do not start a comment.
    EXPECT_EQ(title.initial, u"a # b -- c");
    EXPECT_TRUE(std::get<field>(button.members[1].fact).type.is_array);
    EXPECT_EQ(std::get<attribute>(button.members[2].fact).count, "Lines_Count");
    const auto& clicked = std::get<event>(button.members[3].fact);
    EXPECT_EQ(clicked.token, u"ovm_bnclicked");
    EXPECT_EQ(clicked.slot, 21);
    // This event names a system event and no arguments of its own, so it has no shape, unlike open
    // on the next line.
    EXPECT_FALSE(clicked.shape);
    EXPECT_EQ(std::get<event>(button.members[4].fact).shape->arguments.size(), 1u);
    EXPECT_EQ(std::get<event>(button.members[5].fact).exported, "Button_Drop");
    EXPECT_EQ(std::get<function>(button.members[6].fact).exported, "fnShow");

    const auto& find = std::get<function>(button.members[7].fact);
    EXPECT_EQ(find.exported, "");
    EXPECT_TRUE(find.shape.result.is_array);
    std::string shape;
    // Each argument gives its mode and its number of types, with a bar in front if a call may end
    // before it. So "12" is the ref argument with two types, "|31" the readonly start, "01" the
    // plain long and "|21" the list of any length. The second long has no bar, as it shares its
    // brackets with start.
    for (const argument& each : find.shape.arguments)
        shape += (each.call_may_end_before ? "|" : "") + std::to_string(each.mode) +
                 std::to_string(each.types.size());
    EXPECT_EQ(shape, "12|3101|21");
    std::string counts;
    // A call may have 4, 3 or 1 arguments, but not 2, because start and the long behind it come
    // together. The two types of text double each of these, the longest first.
    for (const signature& each : variants(find.shape)) counts += std::to_string(each.arguments.size());
    EXPECT_EQ(counts, "443311");

    ASSERT_EQ(all.enumerations.size(), 1u);
    // The item with the mistake is left out, and only red remains.
    EXPECT_EQ(all.enumerations[0].items.size(), 1u);
    ASSERT_EQ(all.events.size(), 2u);
    EXPECT_EQ(all.events[0].arguments[0].name, u"down");
}

TEST(ClassReader, ReportsEveryMistakeWithItsLine) {
    struct {
        const char* text;
        const char* mistake;
    } const cases[] = {
        {"clas x", "1: 'clas' is unknown here"},
        {"  field a int", "1: 'field' is unknown here"},
        {"class x\n item 1 a", "2: 'item' is unknown here"},
        {"class x\n field a", "2: type expected"},
        {"class x\n field 70000 a int", "2: 'int' is too much"},
        {"class x\n field a string = \"open", "2: '\"' expected"},
        {"class x\n function f -(int a", "2: ')' expected"},
        {"class x\n function f -([int a], int b) int",
         "2: what follows an optional argument is optional too"},
        {"class x\n function f -(ref any...) int", "2: a list of any length is passed by value"},
        {"class x\n attribute a int set=b", "2: get= is missing"},
        {"class x\n use nothing", "2: there is no such group"},
        {"class 1 2 3\n field a int", "1: '3' is too much"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(read_text(each.text).mistakes, std::vector{"some.txt:" + std::string(each.mistake)})
            << each.text;
}

TEST(ClassNumbers, GoOnBehindTheAncestor) {
    declarations all = read_text(
        "class button 16402 < control\n"  // declared before its ancestor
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
    // This mistake does not stop the numbering: create gets slot 11 in spite of the @0, and the
    // slots behind it follow from there.
    ASSERT_EQ(all.mistakes, std::vector<std::string>{"some.txt:10: the slot would be 11"});
    ASSERT_EQ(numbered.size(), 2u);
    // The descendant comes second here although the text has it first, since its numbers depend on
    // those of its ancestor.
    const numbered_class& button = *numbered[1];
    // Number 3 is given explicitly for visible, and the numbers skipped before it count as well: 0
    // to 3 are inherited and text is 4.
    EXPECT_EQ(button.field_count, 5);
    std::string slots;
    for (const prototype& each : button.prototypes)
        slots += std::string(each.name.begin(), each.name.end()) + std::to_string(*each.slot) + " ";
    // The functions `find` take string and long, long and long, string, and long. The last one is inherited.
    EXPECT_EQ(slots, "clicked14 find16 find17 find18 find15 ");
}

// A new function may only take a reserved slot, or be the last of a class without descendants.
TEST(ClassNumbers, KeepTheSlotsOfCompiledPrograms) {
    // The pieces are joined in different orders. The one with g has no class line, so g belongs to
    // whichever class stands before it.
    const std::string one = "class a 16400\n function f -(int x) int\n", reserved = " reserved 1\n",
                      more = " function g -(int x) int\n",
                      descendant = "class b 16401 < a\n function h -() int\n";
    declarations compiled = read_text(one + reserved + descendant);
    const std::string stored = slot_list(number_classes(compiled));
    // The list has a line for each class with its first own slot and its names, where '-' is a
    // reserved slot. Class b starts with 2 because f and the reserved slot come before it.
    EXPECT_EQ(stored, "a 0 f -\nb 2 h\n");
    const struct {
        std::string text, mistake;
    } cases[] = {
        {one + reserved + descendant + more, ""},
        {one + more + descendant, ""},
        {"class a 16400\n" + more + " function f -(int x) int\n" + descendant,
         "some.txt:2: in compiled programs slot 0 is that of f"},
        {one + reserved + more + descendant, "some.txt:5: in compiled programs slot 2 is that of h"},
        {one + descendant, "some.txt:1: in compiled programs slot 1 is that of -"},
    };
    for (const auto& each : cases) {
        declarations all = read_text(each.text);
        // Numbering has to come first, as the check compares the slots it has given with the
        // stored ones.
        check_slots(all, number_classes(all), stored);
        const std::string told = all.mistakes.empty() ? "" : all.mistakes[0];
        // Only the first mistake counts, up to ": what". Without that text the whole message is
        // compared, since substr then takes everything.
        EXPECT_EQ(told.substr(0, told.find(": what")), each.mistake) << each.text;
    }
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
        declarations all = read_text(each.text);
        number_classes(all);
        EXPECT_EQ(all.mistakes, std::vector{"some.txt:" + std::string(each.mistake)}) << each.text;
    }
}

}  // namespace
