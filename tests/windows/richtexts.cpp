// Rich-text controls: with a library that writes down what it is asked, and as people and scripts use them.
#include "gui/user.h"
#include "run.h"

namespace {

void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/richtext-" + name + ".png");
}

}  // namespace

TEST(RichTexts, AskTheirLibrary) {
    tests::user user;
    script_program("windows/richtext").run();
}

TEST(RichTexts, AreWrittenByPeopleAndScripts) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Notes"), result = GetDlgItem(window, 1002);
        user.click(GetDlgItem(window, 1000));
        user.type(u"Hello ");
        user.press("Ctrl+B");
        user.type(u"Ada");
        show(user, "typed");
        user.press("Tab");
        EXPECT_EQ(tests::text_of(result), u"modified");
        user.click(u"Words");
        EXPECT_EQ(tests::text_of(result), u"Hello Ada|1|true");
        user.click(u"Fill");
        show(user, "filled");
        EXPECT_EQ(tests::text_of(result).substr(0, 14), u"Ada|who|{\\rtf1");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/notes"), 0);
}

TEST(RichTexts, StandInItemsOfGridlets) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Notes"), result = GetDlgItem(window, 1002);
        show(user, "items");
        user.click(GetDlgItem(window, 1001));
        user.press("Ctrl+Home F2 Ctrl+End");
        user.type(u" and ");
        user.press("F8");
        user.type(u"more");
        show(user, "item");
        user.press("Ctrl+Home Ctrl+End");
        EXPECT_EQ(tests::text_of(result), u"true 20 Tahoma true");
        user.click(u"Save");
        const std::u16string stored = tests::text_of(result);
        EXPECT_EQ(stored.substr(0, 21), u"plain and more|{\\rtf1");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/notes"), 0);
}
