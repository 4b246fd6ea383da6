// Forms of programs, used by keys: what Enter, letters and Alt do when parts, sheets and windows come and go.
#include "gui/menuitems.h"
#include "gui/user.h"
#include "run.h"
#include "windows/shortcuts.h"

TEST(Forms, KeepTheirKeysWhenPartsComeAndGo) {
    tests::user user;
    user.then([&] {
        const HWND form = user.find(u"Steps"), log = GetDlgItem(form, 1004);
        std::size_t read = 0;
        const auto done = [&] {
            const std::u16string all = tests::text_of(log);
            return all.substr(std::min(std::exchange(read, all.size()), all.size()));
        };
        user.press("Enter");
        EXPECT_EQ(done(), u"step 1 ");
        user.press("Enter Escape");
        EXPECT_EQ(done(), u"step 2 step 3 ");
        user.click(u"Clear");
        EXPECT_EQ(done(), u"falsefalse truetrue truefalse ");
        user.press("Alt+T");
        EXPECT_EQ(done(), u"two ");
        user.press("F2 Shift+F2");
        EXPECT_EQ(done(), u"F2 Shift+F2 ");
        const HWND town = GetDlgItem(form, 1005);
        user.click(town);
        user.type(u"Yrk");
        user.press("Left Left F2");
        user.type(u"o");
        EXPECT_EQ(done(), u"F2 ") << "from the field of a drop-down list, too";
        EXPECT_EQ(tests::text_of(town), u"York");
        user.close(form);
        EXPECT_TRUE(IsWindow(form)) << "what it wanted to save is not saved";
        user.close(form);
        EXPECT_FALSE(IsWindow(form));
        if (IsWindow(form)) DestroyWindow(form);
    });
    EXPECT_EQ(tests::run("windows/wizard"), 0);
}

TEST(Forms, OpenInTheStateAndSizeThatTheScreenAllows) {
    const auto open = [](const char* with, const std::function<void(HWND)>& look) {
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Orders");
            look(window);
            user.close(window);
        });
        EXPECT_EQ(tests::run("windows/menus", {{"height = 1000", std::string("height = 1000, ") + with},
                                               {"width = 1900, ", ""}}),
                  0);
    };
    open("windowstate = windowmaximized", [](HWND window) { EXPECT_TRUE(IsZoomed(window)); });
    open("x = 900, width = 9000", [](HWND window) {
        RECT area{};
        GetWindowRect(window, &area);
        EXPECT_EQ(area.left, 0);
        EXPECT_EQ(area.right, GetSystemMetrics(SM_CXSCREEN));
    });
}

TEST(Forms, ScrollWhatTheScreenHasNoRoomFor) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Settings"), ok = user.find(u"OK"), bar = user.find(u"Ready");
        const auto top_of = [](HWND of) {
            RECT place{};
            GetWindowRect(of, &place);
            return place.top;
        };
        const auto shows = [&] { return top_of(ok) < top_of(bar); };
        const int lower_edge = top_of(bar);
        EXPECT_FALSE(shows());
        user.press("Tab");
        EXPECT_TRUE(shows()) << "keys lead there";
        EXPECT_EQ(top_of(bar), lower_edge);
        user.press("Tab");
        EXPECT_FALSE(shows());
        user.press("Enter");
        EXPECT_LT(top_of(user.find(u"Last")), lower_edge) << "it was hidden when the window opened";
        user.wheel({window, {200, 300}}, -50);
        EXPECT_TRUE(shows());
        if (const char* const folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/tall.png");
        user.click(ok);
        EXPECT_FALSE(IsWindow(window));
        if (IsWindow(window)) DestroyWindow(window);
    });
    EXPECT_EQ(tests::run("windows/tall"), 0);
}

TEST(Forms, BeginAtTheRightWhereTheyAreReadSo) {
    for (const double scale : {1.0, 1.5}) {
        tests::user user;
        gui::memory_screen::get()->set_scale(scale);
        user.then([&] {
            const HWND window = user.find(u"Read from the right");
            tests::expect_picture(user.picture(window), scale == 1 ? "fromright" : "fromright-fine");
            user.close(window);
        });
        EXPECT_EQ(tests::run("windows/fromright"), 0);
        gui::memory_screen::get()->set_scale(1);
    }
}

TEST(Forms, BeginOnTheScreenUnlessTheProgramPlacesThem) {
    tests::user user;
    user.then([&] {
        const int screen = GetSystemMetrics(SM_CXSCREEN);
        for (const auto& [title, sticks_out] :
             {std::pair(u"Placed", true), {u"Free", false}, {u"Tooled", false}}) {
            const HWND window = user.find(title);
            RECT place;
            GetWindowRect(window, &place);
            EXPECT_EQ(place.right > screen, sticks_out) << place.right;
            EXPECT_LE(place.bottom, GetSystemMetrics(SM_CYSCREEN));
            EXPECT_GE(std::min(place.left, place.top), 0);
            SendMessageW(window, WM_CLOSE, 0, 0);
        }
    });
    EXPECT_EQ(tests::run("windows/edges"), 0);
}

TEST(Forms, LoseControlsThatAreBeingMade) { EXPECT_EQ(tests::run("windows/unmade"), 6); }

TEST(Forms, GetTheFocusBackWhereItWas) {
    for (const char* const kind : {"windowmdi", "windowdocking"}) {
        SCOPED_TRACE(kind);
        tests::user user;
        user.takes_first = app::take_shortcut;
        user.then([&] {
            const HWND frame = user.find(u"Desk");
            const auto focused = [] { return tests::text_of(GetFocus()); };
            user.type(u"a");
            EXPECT_EQ(focused(), u"a");
            const HWND first = GetFocus();
            user.then([&] { user.press("Enter"); });
            user.press("Ctrl+B");
            user.press("Ctrl+N");
            user.type(u"b");
            const HWND second = GetFocus();
            EXPECT_NE(first, second);
            user.then([&] { user.press("Enter"); });
            user.press("Ctrl+Q");
            user.type(u"c");
            EXPECT_EQ(tests::text_of(second), u"bc");
            user.press("Ctrl+F");
            user.type(u"d");
            EXPECT_EQ(tests::text_of(first), u"ad");
            if (kind == std::string_view("windowdocking")) {
                user.drag({GetDlgItem(frame, 2000), {80, 10}}, draw::point{900, 600});
                EXPECT_NE(GetActiveWindow(), frame) << "the second sheet floats";
                user.type(u"f");
                user.then([&] { user.press("Enter"); });
                user.press("Ctrl+Q");
                user.type(u"g");
                EXPECT_EQ(tests::text_of(second), u"bcfg");
                user.click(first);
                user.type(u"h");
                EXPECT_EQ(tests::text_of(first), u"adh");
            }
            user.then([&] { user.click(u"More"); });
            user.press("Ctrl+Q");
            user.type(u"i");
            EXPECT_EQ(focused(), u"i") << "in the sheet that the button has opened";
            user.press("Ctrl+W");
            user.type(u"e");
            EXPECT_EQ(focused(), u"e") << "in the other window";
            EXPECT_EQ(tests::text_of(GetActiveWindow()), u"Elsewhere");
            DestroyWindow(GetActiveWindow());
            DestroyWindow(frame);
        });
        EXPECT_EQ(tests::run("windows/desks", {{"windowmdi", kind}}), 0);
    }
}

TEST(Forms, BeginInATextThatIsWrittenAnew) {
    constexpr const char* scripts[] = {"name.SetFocus()\n    name.text = \"12,50\"", "price.SetFocus()",
                                       "pages.first.old.SetFocus()", "pages.second.new.SetFocus()",
                                       "price.SelectText(1, 5)\n    price.SetFocus()"};
    for (const char* const window : {"form", "desk"})
        for (const char* const script : scripts) {
            SCOPED_TRACE(std::string(window) + ": " + script);
            tests::user user;
            user.then([&] {
                const HWND opened = GetActiveWindow();
                user.type(u"9,99");
                EXPECT_EQ(tests::text_of(GetFocus()), u"9,99");
                user.close(opened);
            });
            EXPECT_EQ(tests::run("windows/prices", {{"form it", window + std::string(" it")},
                                                    {"price.text = \"12,50\"",
                                                     "price.text = \"12,50\"\n    " + std::string(script)}}),
                      0);
        }
}

TEST(Forms, DoWhatPeopleAreUsedTo) {
    tests::user user;
    user.then([&] {
        const HWND form = user.find(u"Habits");
        std::size_t read = 6;
        const auto done = [&] {
            const std::u16string all = tests::text_of(form);
            return all.substr(std::min(std::exchange(read, all.size()), all.size()));
        };
        // A letter that two buttons share gives them the focus in turn, and presses none.
        for (const char16_t* const button : {u"Save", u"Send", u"Save"}) {
            user.press("Alt+S");
            EXPECT_EQ(GetFocus(), user.find(button));
        }
        EXPECT_EQ(done(), u"");
        user.then([&] {
            const HWND menu = tests::open_menus().at(0);
            EXPECT_EQ(gui::ask_window(menu, 2).role, gui::accessible_role::separator);
            user.press("Escape");
        });
        user.press("Alt+O");

        // The window's `keydown` gets the keys that a Gridlet takes, but not those that its script keeps.
        const HWND rows = GetDlgItem(form, 1000);
        user.click({rows, {150, 32}});
        user.press("Escape Down F2 Escape F4 Delete");
        EXPECT_EQ(done(), u" down F2 delete");
        // The Gridlet keeps Tab for itself, and F6 leads out of it.
        user.press("Tab Shift+Tab F6 Tab");
        EXPECT_EQ(done(), u" F6");
        user.drag({rows, {150, 32}}, {rows, {130, 33}});
        EXPECT_EQ(done().substr(0, 6), u" drawn");

        // Dragging the edge of a heading is no click on the heading.
        user.drag({rows, {99, 8}}, {rows, {139, 8}});
        EXPECT_EQ(done().find(u"heading"), std::u16string::npos);
        user.click({rows, {60, 8}});
        EXPECT_EQ(done(), u" heading");

        // A refused text is dropped when the window closes. The rows stay if another script keeps it open.
        user.click(u"Stays");
        user.click({rows, {190, 32}});
        user.press("Ctrl+A Delete");
        user.close(form);
        EXPECT_TRUE(IsWindow(form));
        user.click(u"Stays");
        user.close(form);
        EXPECT_FALSE(IsWindow(form));
        if (IsWindow(form)) DestroyWindow(form);
    });
    EXPECT_EQ(tests::run("windows/habits"), 0);
}
