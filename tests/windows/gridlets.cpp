// Gridlets in windows: by keyboard, by pointer, and with scripts that take them away.
#include "folders.h"
#include "gui/user.h"
#include "run.h"

namespace {

void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/gridlet-" + name + ".png");
}

}  // namespace

TEST(Gridlets, AreEditedByKeyAndPointer) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Orders");
        user.wait();
        show(user, "first");
        user.press("Tab");
        user.type(u"Eve");
        show(user, "typed");
        user.press("Enter");
        show(user, "entered");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/ledger"), 0);
}

TEST(Gridlets, LoseTheirRowsAndWindowsInAnyEvent) {
    tests::user user;
    int steps = 0;
    std::function<void()> use = [&] {
        if (!user.sees(u"Victim")) return;
        if (++steps < 300) user.then(use);
        const HWND window = user.find(u"Victim");
        const std::function<void()> tries[] = {
            [&] { user.press("Right Down"); },
            [&] { user.type(u"x"); },
            [&] { user.press("Tab Enter"); },
            [&] { user.click({window, {100, 60}}); },
            [&] { user.double_click({window, {60, 80}}); },
            [&] { user.type(u"x"); },
            [&] { user.press("Up Escape Left"); },
            [&] { user.click({window, {480, 60}}); },  // opens a list
            [&] { user.press("Down Enter"); },
            [&] { user.press("Ctrl+End"); },
            [&] { user.press("End Tab Tab"); },
            [&] { user.resize(window, {500, 200}); },
            [&] { user.click(u"Other"); },
            [&] { user.close(window); },
        };
        for (const auto& each : tries)
            if (IsWindow(window)) each();
    };
    user.then(use);
    EXPECT_EQ(tests::run("windows/fadinggridlet"), 126126);
    MsgWaitForMultipleObjects(0, nullptr, false, 1, QS_ALLINPUT);  // the last step finds nothing to do
}
