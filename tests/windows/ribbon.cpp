// A ribbon bar that a script fills and people use.
#include "app/shortcuts.h"
#include "gui/user.h"
#include "run.h"

TEST(RibbonBars, AreFilledByScriptsAndTellThemWhatPeopleDo) {
    tests::user user;
    user.takes_first = app::take_shortcut;
    user.then([&] {
        const HWND window = user.find(u"Ribbon"), bar = GetDlgItem(window, 1000),
                   found = GetDlgItem(window, 1001);
        const auto save = [&](const char* name) {
            if (const char* folder = std::getenv("OV_SHOW"))
                user.save_picture(std::string(folder) + "/" + name + ".png", window);
        };
        save("ribbon-program");
        EXPECT_EQ(tests::text_of(found), u"Wrong:");
        user.press("Ctrl+S");
        EXPECT_EQ(tests::text_of(found), u"Save &Save");
        user.click({bar, draw::point{85, 15}});
        EXPECT_EQ(tests::text_of(found), u"Category 1 2");
        user.click({bar, draw::point{30, 15}});
        EXPECT_EQ(tests::text_of(found), u"Category 2 1");
        user.press("Ctrl+F1");
        EXPECT_EQ(tests::text_of(found), u"Collapsed 1");
        save("ribbon-minimised");
        user.press("Ctrl+F1");
        user.click({bar, draw::point{30, 60}});
        EXPECT_EQ(tests::text_of(found), u"New");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/ribbon"), 0);
}
