// The editor for notes of the examples: ribbon bar, rich text, status bar and theme in one window.
#include "gui/theme/theme.h"
#include "gui/user.h"
#include "run.h"
#include "windows/shortcuts.h"

// Works the notes example as a person would, through keys and clicks, with small changes made to
// its source for the run. The steps go to user.then() before run() starts the program, and act on
// its open window. The answer "Yes" is queued just before close(), since the question comes up
// while the window closes.
TEST(Notes, AreWrittenInTheDarkToo) {
    tests::user user;
    user.takes_first = app::take_shortcut;
    user.then([&] {
        const HWND window = user.find(u"Notes"), ribbon = GetDlgItem(window, 1000);
        const auto save = [&](const char* name) {
            // Pictures are saved only if OV_SHOW names a folder; the checks do not depend on them.
            if (const char* folder = std::getenv("OV_SHOW"))
                user.save_picture(std::string(folder) + "/" + name + ".png", window);
        };
        EXPECT_EQ(GetFocus(), GetDlgItem(window, 1001));
        user.type(u"Buy ");
        user.click({ribbon, draw::point{190, 50}});
        user.type(u"ink");
        save("notes");
        user.click({ribbon, draw::point{85, 15}});
        user.click({ribbon, draw::point{30, 45}});
        // The theme may arrive after the click returns, so this waits until the background is no
        // longer the built-in one.
        user.wait_for([&] { return gui::look_of(window).background != gui::theme::built_in_colours().face; });
        save("notes-dark");
        const auto top_of_note = [&] {
            RECT area{};
            GetWindowRect(GetDlgItem(window, 1001), &area);
            return area.top;
        };
        const int top = top_of_note();
        user.press("Ctrl+F1");
        save("notes-minimised");
        EXPECT_LT(top_of_note(), top - 60) << "follows the ribbon";
        user.press("Ctrl+F1");
        EXPECT_EQ(top_of_note(), top);
        user.click({ribbon, draw::point{30, 45}});
        user.wait_for([&] { return gui::look_of(window).background == gui::theme::built_in_colours().face; });
        user.then([&] { user.click(u"Yes"); });
        user.close(window);
    });
    EXPECT_EQ(
        tests::run(source_folder("/examples/notes"), {{"\"dark\"", "\"" + test_data("/themes/dark") + "\""}}),
        0);
}

// The added button is the default one, which Enter presses. Ctrl+Enter must still reach the text
// and begin a second page.
TEST(Notes, BeginAPageAlsoBesideAButtonThatEnterPresses) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Notes");
        user.press("A Ctrl+Enter B");
        SetFocus(user.find(u"Done"));
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1002)), u"Pages: 2");
        user.then([&] { user.click(u"Yes"); });
        user.close(window);
    });
    EXPECT_EQ(
        tests::run(source_folder("/examples/notes"),
                   {{"type bar from statusbar within editor\nend type",
                     "type bar from statusbar within editor\nend type\n\ntype ok from commandbutton within "
                     "editor\n    y = 2000, text = \"Done\", default = true\nend type"}}),
        0);
}
