// Menus of programs, used as a person uses them.
#include "menus.h"
#include "gui/menu.h"
#include "gui/menuitems.h"
#include "gui/user.h"
#include "run.h"

namespace {

// The window of windows/menus, which writes down in its title what its menu does.
class orders : public testing::Test {
  protected:
    orders() {
        user.takes_first = [](const MSG& message) { return FN_TranslateAccelerators(nullptr, &message); };
    }
    void use(const std::function<void()>& steps) {
        user.then([&] {
            window = user.find(u"Orders");
            steps();
            if (IsWindow(window)) DestroyWindow(window);
        });
        EXPECT_EQ(tests::run("windows/menus"), 0);
    }
    // Since the last time.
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
        user.then([&] { user.press("Escape"); });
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
    });
}

TEST_F(orders, ScriptsTakeAwayWhatTheMenuIsDoing) {
    user.then([&] {
        for (int way = 1; way <= 8; ++way) {
            window = user.find(u"Victim");
            const char* const keys[] = {"Ctrl+S", "Alt+F", "S", "Alt+F", "Enter", "Escape", "Escape"};
            for (const char* each : keys)
                if (IsWindow(window)) user.press(each);
            if (IsWindow(window)) DestroyWindow(window);
        }
    });
    EXPECT_EQ(tests::run("windows/brittle"), 0);
}

TEST_F(orders, ChoicesReachTheirItemAfterAnyNumberOfWindows) {
    user.then([&] {
        window = user.find(u"Last");
        user.press("Alt+N Down Down");
        choose(u"Item 3");
        EXPECT_EQ(tests::text_of(window), u"Item 3");
        DestroyWindow(window);
    });
    EXPECT_EQ(tests::run("windows/manymenus"), 0);
}

}  // namespace
