#include "../../runtime/classes/reader.h"

#include <gtest/gtest.h>

namespace {

using namespace classes;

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
    ASSERT_EQ(button.members.size(), 9u);

    const auto& title = std::get<field>(button.members[0].fact);
    EXPECT_EQ(title.number, 3);
    EXPECT_EQ(title.initial, u"a # b -- c");
    EXPECT_TRUE(std::get<field>(button.members[1].fact).type.is_array);
    EXPECT_EQ(std::get<attribute>(button.members[2].fact).count, "Lines_Count");
    const auto& clicked = std::get<event>(button.members[3].fact);
    EXPECT_EQ(clicked.token, u"ovm_bnclicked");
    EXPECT_EQ(clicked.slot, 21);
    EXPECT_FALSE(clicked.shape);
    EXPECT_EQ(std::get<event>(button.members[4].fact).shape->arguments.size(), 1u);
    EXPECT_EQ(std::get<event>(button.members[5].fact).exported, "Button_Drop");
    EXPECT_EQ(std::get<function>(button.members[6].fact).exported, "fnShow");

    const auto& find = std::get<function>(button.members[7].fact);
    EXPECT_EQ(find.exported, "");
    EXPECT_TRUE(find.shape.result.is_array);
    std::string shape;
    for (const argument& each : find.shape.arguments)
        shape += (each.call_may_end_before ? "|" : "") + std::to_string(each.mode) +
                 std::to_string(each.types.size());
    EXPECT_EQ(shape, "12|3101|21");
    std::string counts;
    for (const signature& each : variants(find.shape)) counts += std::to_string(each.arguments.size());
    EXPECT_EQ(counts, "443311");

    ASSERT_EQ(all.enumerations.size(), 1u);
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

}  // namespace
