// Programs with windows, used as a person uses them.
#include "folders.h"
#include "gui/controls/button/button.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/user.h"
#include "run.h"

using tests::run;

TEST(Programs, LiveFromClicksAndEndWithTheirLastWindow) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"First window");
        const HWND button = user.find(u"Press me");
        EXPECT_EQ(GetFocus(), button);
        user.click(u"Press me");
        EXPECT_EQ(tests::text_of(button), u"Done 1");
        user.press("Space Tab");
        EXPECT_EQ(tests::text_of(button), u"Done 2");
        EXPECT_EQ(GetFocus(), user.find(u"Other"));
        user.click(u"Other");
        EXPECT_FALSE(IsWindowEnabled(button));
        user.press("Tab");
        EXPECT_EQ(GetFocus(), user.find(u"Other"));
        user.press("Escape");
        EXPECT_TRUE(IsWindowEnabled(button));
        user.close(window);
        EXPECT_TRUE(IsWindow(window)) << "its script has refused";
        EXPECT_TRUE(user.sees(u"Really?"));
        user.close(window);
        EXPECT_FALSE(IsWindow(window));
    });
    EXPECT_EQ(run("windows/first"), 7);
}

// The window's script tests all methods of lists, and writes what is wrong behind "Wrong:".
TEST(Programs, FillAndAskLists) {
    const temporary_folder folder;
    std::filesystem::create_directory(folder.path() / "work");
    for (const char* const each : {"note.txt", "note.doc"}) write_file(folder.path() / each, "");
    const auto before = std::filesystem::current_path();  // listing a folder changes it
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Methods");
        EXPECT_EQ(tests::text_of(user.find(u"Wrong:")), u"Wrong:");
        const HWND towns = user.find(u"Rome");
        SetFocus(towns);
        user.press("Up");
        EXPECT_TRUE(user.sees(u"Chosen Oslo"));
        user.press("Alt+Down");
        EXPECT_TRUE(SendMessageW(towns, CB_GETDROPPEDSTATE, 0, 0));
        user.press("Escape");
        user.close(window);
    });
    EXPECT_EQ(run("windows/lists", {{"@FOLDER@", folder.path().string()}}), 0);
    std::filesystem::current_path(before);
}

TEST(Programs, LoseTheirWindowsInAnyEvent) {
    tests::user user;
    int steps = 0;
    std::function<void()> use = [&] {
        if (!user.sees(u"Victim")) return;
        if (++steps < 200) user.then(use);
        const HWND window = user.find(u"Victim");
        const std::function<void()> tries[] = {
            [&] {
                user.point_at({window, {5, 5}});
            },
            [&] { user.click(u"First"); },
            [&] { user.press("A"); },
            [&] { user.press("Tab"); },
            [&] { user.press("Tab Tab"); },
            [&] { user.press("A Enter B Enter"); },
            [&] { user.press("Shift+Tab"); },
            [&] { user.close(window); },
        };
        for (const auto& each : tries)
            if (IsWindow(window)) each();
    };
    user.then(use);
    EXPECT_EQ(run("windows/fragile"), 3036);  // 30 of 36 windows have opened, all are gone
    MsgWaitForMultipleObjects(0, nullptr, false, 1, QS_ALLINPUT);  // runs the user's last step
}

TEST(Programs, OfTheExamplesShowTheirWindow) {
    tests::user user;
    user.then([&] {
        user.click(u"Green, 2 minutes");
        const HWND window = user.find(u"Green tea 2:00");
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/teatimer.png");
        user.close(window);
        EXPECT_EQ(tests::text_of(window), u"Stopped. Close again to leave");
        user.close(window);
    });
    EXPECT_EQ(run(source_folder("/examples/teatimer")), 0);
}

TEST(Programs, KeepAddresses) {
    const temporary_folder folder;
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    const auto add = [](tests::user& user, std::u16string_view name, std::u16string_view born) {
        user.press("Alt+E");
        user.type(name);
        user.press("Tab Tab");
        user.type(born);
        user.press("Enter");
    };
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Address book");
        add(user, u"Grace", u"1906-12-09");
        add(user, u"Ada", u"18151210");
        const HWND list = GetDlgItem(window, 1001);
        EXPECT_EQ(SendMessageW(list, LB_GETCOUNT, 0, 0), 2);
        SetFocus(list);
        user.press("Down");
        if (const char* shown = std::getenv("OV_SHOW"))
            user.save_picture(std::string(shown) + "/addresses.png");
        EXPECT_TRUE(user.sees(u"1906-12-09"));
        SetFocus(GetDlgItem(window, 1000));
        user.type(u"ad");
        EXPECT_EQ(SendMessageW(list, LB_GETCOUNT, 0, 0), 1);

        user.then([&] { user.click(u"OK"); });
        add(user, u"Nobody", u"");
        EXPECT_TRUE(user.sees(u"Nobody")) << "the database has refused it, which the user has been told";
        SetFocus(list);
        user.then([&] { user.click(u"Cancel"); });
        user.press("Down");
        EXPECT_TRUE(user.sees(u"Nobody"));
        EXPECT_EQ(SendMessageW(list, LB_GETCURSEL, 0, 0), -1) << "a new person is none of the list";
        user.then([&] { user.click(u"No"); });
        user.press("Down");
        EXPECT_TRUE(user.sees(u"1815-12-10"));
        user.close(window);
    });
    EXPECT_EQ(run(source_folder("/examples/addresses"),
                  {{"name varchar(80)", "name varchar(80) check (name <> 'Nobody')"}}),
              0);
    std::filesystem::current_path(before);
}

TEST(Programs, HaveFormsThatKeysAloneFillIn) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Order");
        EXPECT_EQ(GetFocus(), user.find(u"Small"));
        user.press("Down");
        EXPECT_EQ(GetFocus(), user.find(u"Large"));
        SetFocus(user.find(u"Small"));
        user.press("Tab");
        EXPECT_EQ(GetFocus(), user.find(u"Today")) << "a group is one stop, also from another of its buttons";
        user.press("Tab");
        EXPECT_EQ(GetFocus(), user.find(u"Gift"));
        EXPECT_EQ(SendMessageW(user.find(u"Today"), BM_GETCHECK, 0, 0), 0) << "Tab has only passed it";
        user.press("Space Alt+S Enter");
        EXPECT_FALSE(IsWindow(window)) << testing::PrintToString(tests::text_of(window));
        if (IsWindow(window)) DestroyWindow(window);
    });
    EXPECT_EQ(run("windows/choices"), 42);
}

// The window's script has tested all methods of edits, and writes what is wrong behind "Wrong:".
TEST(Programs, HaveEditsThatTellWhatIsTyped) {
    tests::user user;
    user.then([&] {
        const HWND name = GetFocus(), window = GetAncestor(name, GA_ROOT);
        EXPECT_EQ(tests::text_of(window), u"Wrong:");
        const auto seen = [&] {
            user.press("Alt+S");
            return tests::text_of(window);
        };
        EXPECT_EQ(seen(), u"left ");
        SetFocus(name);
        user.type(u"Al");
        EXPECT_EQ(seen(), u"change A change Al modified Al left ");
        user.press("Alt+N B Enter Enter");
        EXPECT_EQ(tests::text_of(window), u"") << "the second Enter has told what was seen since the first";
        user.press("Alt+C");
        user.type(u"ab1cd");
        EXPECT_EQ(tests::text_of(GetFocus()), u"AB1C");
        user.press("Alt+C X");
        EXPECT_EQ(tests::text_of(GetFocus()), u"X") << "in place of what was there";
        user.press("Tab X Backspace");
        EXPECT_EQ(tests::text_of(GetFocus()), u"Read only");

        const HWND notes = GetWindow(user.find(u"Notes"), GW_HWNDNEXT);
        user.press("Alt+O");
        EXPECT_EQ(GetFocus(), notes);
        user.press("A Ctrl+Tab B Tab");
        EXPECT_NE(GetFocus(), notes);
        EXPECT_EQ(tests::text_of(notes), u"a\tb");
        user.press("Alt+O Enter");
        EXPECT_EQ(tests::text_of(notes), u"a\tb") << "presses the button";
        EnableWindow(user.find(u"Save"), false);
        SetFocus(notes);
        user.press("Ctrl+End Enter C");
        EXPECT_EQ(tests::text_of(notes), u"a\tb\r\nc");
        EnableWindow(user.find(u"Save"), true);
        user.press("Ctrl+Enter D");
        EXPECT_EQ(tests::text_of(notes), u"a\tb\r\nc\r\nd") << "also beside a button that Enter presses";
        user.press("Enter");
        EXPECT_EQ(tests::text_of(window), u"notes a\tb\r\nc\r\nd ") << "before the button is pressed";

        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/edits.png");
        seen();
        SetFocus(user.find(u"Oslo"));
        user.type(u"A");
        user.close(window);
        EXPECT_EQ(tests::text_of(window), u"town A ") << "before it asks whether the window may close";
        user.press("Escape");
        EXPECT_FALSE(IsWindow(window));
        if (IsWindow(window)) DestroyWindow(window);
    });
    EXPECT_EQ(run("windows/edits"), 0);
}
