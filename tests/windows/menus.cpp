// Menus of programs, used as a person uses them.
#include "windows/shortcuts.h"

#include <malloc.h>

#include "gui/controls/button/button.h"
#include "gui/menu.h"
#include "gui/menuitems.h"
#include "gui/user.h"
#include "run.h"

namespace {

// The window of windows/menus, which writes down in its title what its menu does.
class orders : public testing::Test {
  protected:
    orders() {
        user.takes_first = [](const MSG& message) { return app::take_shortcut(message); };
    }
    void use(const std::function<void()>& steps) {
        user.then([&] {
            window = user.find(u"Orders");
            steps();
            if (IsWindow(window)) DestroyWindow(window);
        });
        EXPECT_EQ(tests::run("windows/menus"), 0);
    }
    // Returns what the menu has done since the last call.
    std::u16string done() {
        const std::u16string all = tests::text_of(window);
        return all.substr(std::min(std::exchange(read_, all.size()), all.size()));
    }
    void choose(std::u16string_view name) { user.click(tests::middle_of(tests::open_item(name).place)); }
    void show(const char* name) {
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/" + name + ".png");
    }

    tests::user user;
    HWND window = nullptr;

  private:
    std::size_t read_ = 0;
};

TEST_F(orders, AllWaysLeadToTheScriptOfAnItem) {
    use([&] {
        done();
        user.press("Alt+F");
        EXPECT_EQ(done(), u" file on save");
        show("menu");
        user.press("F1");
        EXPECT_EQ(done(), u" help");
        choose(u"Save");
        EXPECT_EQ(done(), u" save");
        user.press("Alt+F S");
        EXPECT_EQ(done(), u" file on save save");
        user.press("Ctrl+S");
        EXPECT_EQ(done(), u" file save");
        user.press("Ctrl+Q");
        EXPECT_FALSE(IsWindow(window)) << "the shortcut of a hidden item";
    });
}

TEST_F(orders, AScriptOpensAMenuAndGoesOnAfterTheChoice) {
    use([&] {
        done();
        user.then([&] { choose(u"Copy"); });
        user.click(u"Target");
        EXPECT_EQ(done(), u" copy result 1");
        user.then([&] {
            POINT pointer{};
            RECT menu{};
            GetCursorPos(&pointer);
            GetWindowRect(tests::open_menus().front(), &menu);
            EXPECT_NEAR(menu.left, pointer.x, 1);
            EXPECT_NEAR(menu.top, pointer.y, 1);
            user.press("Escape");
        });
        user.click(u"Target");
        EXPECT_EQ(done(), u" result 1");
    });
}

TEST_F(orders, ShowsWhatScriptsAssign) {
    use([&] {
        done();
        user.click(u"Changes");
        EXPECT_EQ(done(), u"");
        user.press("Alt+E");
        EXPECT_TRUE(tests::open_item(u"Copy all").checked);
        EXPECT_FALSE(tests::open_item(u"Paste").enabled);
        show("changed");
        user.press("Escape Escape");
        const auto file = gui::menu_bar_of(window)->items().front().below;
        EXPECT_TRUE(file->items().back().usual) << "the first default item is hidden";
    });
}

// The user works with a menu and its toolbar, while scripts destroy them: the scripts of the items, and that
// of the button "Now", which is pressed between any two steps.
TEST_F(orders, ScriptsTakeAwayWhatTheMenuIsDoing) {
    const script_program program("windows/brittle");
    ASSERT_TRUE(program);
    int left = 0;  // steps until the button is pressed; below 0: never
    HWND button = nullptr;
    const auto then = [&](const std::function<void()>& step) {
        if (left-- == 0 && IsWindow(button)) SendMessageW(button, BM_CLICK, 0, 0);
        if (IsWindow(window)) step();
    };
    // Presses the keys in a menu that the click opens, and for which the window waits.
    const auto open = [&](const std::function<void()>& click, const char* keys) {
        bool has_opened = false;
        user.then([&] {
            has_opened = true;
            then([&] { user.press(keys); });
        });
        click();
        if (!has_opened) MsgWaitForMultipleObjects(0, nullptr, false, 1, QS_ALLINPUT);
    };
    const draw::point drops{20, 14}, arrow{40, 14}, cuts{57, 14}, grip{5, 13}, middle{200, 130};
    const std::function<void()> uses[]{
        [&] { user.press("Ctrl+S"); },
        [&] {
            user.press("Alt+F");
            then([&] { user.press("S"); });
        },
        [&] {
            user.press("Alt+E Down");
            then([&] { user.press("Enter"); });
        },
        [&] {
            user.point_at({window, cuts});
            then([&] { user.hold({window, cuts}); });
            then([&] { user.let_go(); });
        },
        [&] {
            user.click({window, drops});
        },
        [&] {
            open([&] { user.click({window, arrow}); }, "Down Enter");
        },
        [&] {
            open([&] { user.right_click({window, grip}); }, "Up Enter");
        },
        [&] {
            user.hold({window, grip});
            then([&] { user.point_at({window, middle}); });
            then([&] { user.let_go(); });
        },
    };
#ifdef __SANITIZE_ADDRESS__
    constexpr int share = 5;  // the sanitizer is slow: runs each fifth case, and so some of each kind
#else
    constexpr int share = 1;
#endif
    int ended = 0, number = 0;
    const auto run = [&](const std::string& task, const std::function<void()>& use, int steps) {
        if (number++ % share) return;
        user.then([&] {
            left = steps;
            window = user.find(u"Victim");
            button = user.find(u"Now");
            use();
            user.let_go();
            ended += !IsWindow(window);
            if (IsWindow(window)) user.press("Escape Escape");
            if (IsWindow(window)) DestroyWindow(window);
        });
        const char* const arguments[] = {task.c_str()};
        FN_RunProgram(program.library().c_str(), 1, arguments);
        EXPECT_TRUE(tests::open_menus().empty());
    };
    for (const std::string what :
         {"window", "program", "menu", "name", "items", "item", "button", "toolbars"})
        for (const auto& use : uses) {
            SCOPED_TRACE(what + " " + std::to_string(&use - uses));
            for (const char* when : {"opening/", "pointing/", "choosing/", "moving/"})
                run(when + what, use, -1);
            for (const int steps : {0, 1}) run("now/" + what, use, steps);
        }
    EXPECT_GT(ended, 30 / share) << "windows by scripts";
}

// The program opens a thousand sheets, each with a menu of 61 items and a toolbar.
TEST_F(orders, ChoicesReachTheirItemAfterAnyNumberOfSheets) {
    user.then([&] {
        window = user.find(u"250");
        const auto memory = [] { return mallinfo2().uordblks; };
        user.press("Ctrl+M");
        const std::size_t before = memory();
        user.press("Ctrl+M Ctrl+M");
        EXPECT_EQ(tests::text_of(window), u"1000");
        EXPECT_LT(memory(), before + 100'000);
        const HWND sheet = user.find(u"Listed");
        user.press("Alt+N Down Down");
        choose(u"Item 3");
        EXPECT_EQ(tests::text_of(sheet), u"Item 3");
        user.click({window, {10 + 23 + 12, 14}});
        EXPECT_EQ(tests::text_of(sheet), u"Item 40") << "the second button";
        DestroyWindow(window);
    });
    EXPECT_EQ(tests::run("windows/manymenus"), 0);
}

}  // namespace
