// User objects and tabs in programs.
#include "gui/user.h"
#include "run.h"

// The window's script opens and closes user objects, and writes what is wrong behind "Wrong:".
TEST(UserObjects, StandAnywhereAndGoAgain) {
    // The steps are stored first and run while tests::run has the program open; closing the window
    // as the last step lets it return.
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Areas");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1001)), u"Wrong:");
        // With OV_SHOW set to a folder, a picture of the screen is left there to look at. It has
        // no part in the outcome.
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/areas.png");
        user.press("Tab");
        EXPECT_EQ(GetFocus(), user.find(u"Inner"));
        user.press("Space Tab Tab Tab");
        EXPECT_TRUE(user.sees(u"Pressed"));
        EXPECT_EQ(GetFocus(), user.find(u"Inner")) << "that of the second one";
        user.click(u"Alone");
        EXPECT_FALSE(user.sees(u"Alone")) << "it has closed itself";
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/areas"), 0);
}

TEST(Tabs, HoldPages) {
    tests::user user;
    const auto save = [&](const char* name) {
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/" + name + ".png");
    };
    user.then([&] {
        const HWND window = user.find(u"Pages");
        save("pages");
        const HWND book = GetDlgItem(window, 1000);
        EXPECT_EQ(GetFocus(), book);
        user.click(u"Check");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1002)), u"Wrong:");
        save("pages2");
        EXPECT_TRUE(user.sees(u"OK"));
        // The arrow keys turn pages only while the tab itself has the focus, so it gets the focus
        // back after the click on the button. Right then leaves the page with "OK", Ctrl+Tab from
        // the field "Ada" returns to it, and the last Right, pressed with the focus on "OK", must
        // change nothing.
        SetFocus(book);
        user.press("Right");
        EXPECT_FALSE(user.sees(u"OK"));
        user.press("Tab");
        EXPECT_EQ(GetFocus(), user.find(u"Ada"));
        user.press("Ctrl+Tab");
        EXPECT_EQ(GetFocus(), user.find(u"OK"));
        user.press("Right");
        EXPECT_TRUE(user.sees(u"OK")) << "a key in the page is none for the tab";
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/pages"), 0);
}

TEST(Tabs, LeaveCtrlTabToATextOfSeveralLines) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Cards");
        user.click({window, {80, 12}});  // the title of the other page
        // The texts are children of the page and not of the window, so their numbers are looked up
        // in the button's parent.
        const HWND button = user.find(u"Other"), page = GetParent(button);
        for (const int id : {1001, 1002}) {
            const HWND text = GetDlgItem(page, id);
            SetFocus(text);
            user.type(u"one");
            // Here the key must write a tab character. "two" behind it in the same text shows that
            // the focus has stayed, too.
            user.press("Ctrl+Tab");
            user.type(u"two");
            EXPECT_EQ(tests::text_of(text), u"one\ttwo");
        }
        // The counterpart: from a button on the same page, Ctrl+Tab does turn the page.
        SetFocus(button);
        user.press("Ctrl+Tab");
        EXPECT_FALSE(user.sees(u"Other"));
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/cards"), 0);
}

// Each event of a tab or a tree destroys the window, the control or the page.
TEST(Tabs, AndTreesGoInTheMiddleOfTheirEvents) {
    tests::user user;
    int steps = 0;
    bool has_ended = false;
    std::function<void()> use = [&] {
        // The limit ends the chain of steps if the program never does.
        if (has_ended || ++steps > 1000) return;
        // Queues the next step before anything else, because the step may return early below while
        // no victim is open, and the one that comes next must still be tried.
        user.then(use);
        if (!user.sees(u"Victim")) return;
        const HWND window = user.find(u"Victim");
        const std::function<void()> tries[] = {
            [&] {
                if (user.sees(u"OK")) user.click(u"OK");
            },
            [&] {
                user.click({window, draw::point{60, 10}});
            },  // an item of the tree
            [&] { user.press("Down Right Left F2 A Enter"); },
            [&] {
                user.click({window, draw::point{220, 10}});
            },  // the title of the second page
            [&] { user.press("Left Right"); },
            [&] { user.click(u"Work"); },
            [&] { user.close(window); },
        };
        // Any of these acts may destroy the window, and the rest then have nothing to act on. The
        // next step looks for a new victim.
        for (const auto& each : tries)
            if (IsWindow(window)) each();
    };
    user.then(use);
    EXPECT_EQ(tests::run("windows/breaking"), 66 * 100 + 66);
    // Each step queues another, so one may still wait when the program has ended. It refers to
    // `steps`, `use` and this flag, which live only in this function, so it has to run before the
    // return. The flag makes it stop without queueing one more.
    has_ended = true;
    MsgWaitForMultipleObjects(0, nullptr, false, 1, QS_ALLINPUT);  // runs the user's last step
}
