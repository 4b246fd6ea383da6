// What scripts share with the desktop: files and colours that are picked, the clipboard, the pointer.
#include "gui/clipboard.h"
#include "gui/user.h"
#include "run.h"

namespace {

int pointer_over(HWND window) {
    for (const auto& each : gui::memory_screen::get()->windows())
        if (each.window == window) return each.pointer;
    return -1;
}

}  // namespace

TEST(Desktop, PicksFilesAndSharesTexts) {
    const temporary_folder folder;
    write_file(folder.path() / "one.txt", "1");
    write_file(folder.path() / "two.txt", "2");
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Desktop");
        user.then([&] {
            user.type(u"letter");
            user.press("Enter");
        });
        user.then([&] { user.press("Down Shift+Down Enter"); });
        user.then([&] { user.press("Down Enter"); });
        user.then([&] { user.press("Escape"); });
        user.then([&] { user.press("Enter"); });
        user.click(u"Pick");
        EXPECT_EQ(tests::text_of(window), u"Desktop");

        gui::put_text_on_clipboard(u"before");
        user.then([&] { user.press("Alt+C Right Left Enter"); });
        user.click(u"Share");
        EXPECT_EQ(tests::text_of(window), u"Desktop");
        EXPECT_EQ(pointer_over(window), IDC_CROSS);
        EXPECT_TRUE(user.sees(u"Press here"));
        user.point_at(window);
        EXPECT_EQ(pointer_over(window), IDC_ARROW);
        EXPECT_TRUE(user.sees(u"Press here"));
        user.press("Shift");
        EXPECT_FALSE(user.sees(u"Press here"));
        user.press("F1");
        EXPECT_TRUE(user.sees(u"Key help"));
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/desktop"), 0);
    std::filesystem::current_path(before);
}

// Another program has started this one, and wants its first window to be maximised.
TEST(Desktop, TellsProgramsHowToShowTheirFirstWindow) {
    setenv("OV_SHOW_COMMAND", "3", 1);
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Desktop");
        EXPECT_TRUE(IsZoomed(window));
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/desktop"), 0);
    unsetenv("OV_SHOW_COMMAND");
}
