// Trees in programs, changed by scripts and by the user.
#include "gui/user.h"
#include "run.h"

// The window's script tests all methods of trees, and writes what is wrong behind "Wrong:".
TEST(Trees, AreFilledAskedAndUsed) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Trees");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1001)), u"Wrong:");
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/trees.png");
        EXPECT_NE(GetFocus(), nullptr);
        user.press("Down");
        EXPECT_TRUE(user.sees(u"Chosen Elm"));
        user.type(u"y");
        EXPECT_TRUE(user.sees(u"Chosen Yew"));
        user.press("F2");
        user.type(u"bad");
        user.press("Enter F2");
        EXPECT_FALSE(user.sees(u"Named bad"));
        user.type(u"Ivy");
        user.press("Enter");
        EXPECT_TRUE(user.sees(u"Named Ivy"));
        user.press("Up Down");
        EXPECT_TRUE(user.sees(u"Chosen Ivy"));
        user.press("Delete Up Down");
        EXPECT_FALSE(user.sees(u"Chosen Ivy"));
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/trees"), 0);
}
