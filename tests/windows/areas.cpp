// User objects and tabs in programs.
#include "gui/user.h"
#include "run.h"

// The script of the window opens and closes them and compares what it finds with what should be.
TEST(UserObjects, StandAnywhereAndGoAgain) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Areas");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1001)), u"Wrong:");
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/areas.png");
        user.press("Tab");
        EXPECT_EQ(GetFocus(), user.find(u"Inner"));
        user.press("Space Tab Tab Tab");
        EXPECT_TRUE(user.sees(u"Pressed"));
        EXPECT_EQ(GetFocus(), user.find(u"Inner")) << "that of the second one";
        user.press("Enter");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1001)), u"Entered");
        user.click(u"Alone");
        EXPECT_FALSE(user.sees(u"Alone")) << "it has closed itself";
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/areas"), 0);
}
