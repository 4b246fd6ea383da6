// A ribbon bar that a script fills and people use.
#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/user.h"
#include "run.h"
#include "windows/shortcuts.h"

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
        // A check box calls its event with two numbers, for which this one isn't declared.
        const HWND page = GetWindow(bar, GW_CHILD);
        testing::internal::CaptureStderr();
        for (int part = 1; part <= gui::ask_window(page).parts; ++part)
            if (gui::ask_window(page, part).name == u"Sent")
                for (int times = 0; times < 2; ++times)
                    SendMessageW(page, BM_CLICK, static_cast<WPARAM>(part), 0);
        EXPECT_EQ(
            testing::internal::GetCapturedStderr(),
            "An item of the ribbon bar bar calls its event ue_new, which it doesn't have with 2 arguments "
            "of the type long\n");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/ribbon"), 0);
}

TEST(RibbonBars, TakeWhatIsTypedBeforeAnythingActs) {
    tests::user user;
    user.takes_first = app::take_shortcut;
    user.then([&] {
        const HWND window = user.find(u"Towns"), page = GetWindow(GetDlgItem(window, 1000), GW_CHILD),
                   field = GetWindow(page, GW_CHILD);
        auto told = [told = GetDlgItem(window, 1002), seen = std::size_t{0}]() mutable {
            const std::u16string all = tests::text_of(told);
            return all.substr(std::exchange(seen, all.size()));
        };
        SetFocus(field);
        user.press("Ctrl+A");
        user.type(u"Pa");
        user.press("Ctrl+S");
        EXPECT_EQ(told(), u"town=Pa save:Pa ");
        user.type(u"r");
        user.press("Ctrl+M Ctrl+M");
        EXPECT_EQ(told(), u"town=Par menu:Par menu:Par ");
        user.type(u"i");
        user.press("F5");
        EXPECT_EQ(told(), u"town=Pari F5:Pari ");
        user.type(u"s");
        user.close(window);
        EXPECT_EQ(told(), u"town=Paris closing:Paris ");

        // An open list keeps the row that is marked when a script adds another.
        user.press("F4 Down Down");
        SetWindowTextW(GetDlgItem(window, 1001), u"Ulm");
        user.press("Enter");
        EXPECT_EQ(told(), u"chosen2=Rome town=Rome ");

        // A click on a button ends the typing, though no control outside of the bar can have the focus.
        EnableWindow(GetDlgItem(window, 1001), false);
        user.click(field);
        user.press("Ctrl+A");
        user.type(u"Ulm");
        const draw::rectangle save = gui::ask_window(page, 1).place;
        user.click(draw::point{(save.left + save.right) / 2, (save.top + save.bottom) / 2});
        EXPECT_EQ(told(), u"town=Ulm save:Ulm ");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/towns"), 0);
}
