// The shopping list of the examples, worked by its menu in every way that there is.
#include "gui/accessible.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/framebar.h"
#include "gui/menuitems.h"
#include "gui/user.h"
#include "run.h"
#include "windows/shortcuts.h"

namespace {

struct command {
    const char16_t* name;
    const char *letters, *arrows, *shortcut;
    const char16_t* result;  // what the command makes of a list of bread and milk, with milk chosen
};
constexpr command commands[]{
    {u"Bought", "Alt+L B", "Alt Down Enter", "Delete", u"1 to buy: Bread"},
    {u"Clear", "Alt+L C", "Alt Down Down Enter", "Ctrl+Delete", u"0 to buy:"},
    {u"Bread", "Alt+B B", "Alt Right Down Enter", "Ctrl+B", u"3 to buy: Bread Milk Bread"},
    {u"Apples", "Alt+B F A", "Alt Right Down Up Right Enter", "Ctrl+A", u"3 to buy: Bread Milk Apples"},
    {u"Milk", "Alt+B M", "Alt Right Down Down Enter", "Ctrl+M", u"3 to buy: Bread Milk Milk"},
    {u"Pears", "Alt+B F P", "Alt Right Down Up Right Down Enter", "Ctrl+P", u"3 to buy: Bread Milk Pears"},
    {u"Large letters", "Alt+V L", "Alt Left Down Enter", "Ctrl+L", u"2 to buy: Bread Milk, large"},
    {u"Quit", "Alt+L Q", "Alt Down Up Enter", "Ctrl+Q", nullptr},
};

class shopping : public testing::Test {
  protected:
    shopping() {
        user.takes_first = [](const MSG& message) { return app::take_shortcut(message); };
    }
    void choose(std::u16string_view name) { user.click(tests::middle_of(tests::open_item(name).place)); }
    bool is_fruit(const command& what) { return std::string_view(what.letters).size() > 7; }

    void point(const command& what) {
        constexpr int first = 12, menu_width = 35;
        const draw::rectangle bar = gui::frame_bar_area(window);
        const int menu = what.letters[4] == 'L' ? 0 : what.letters[4] == 'B' ? 1 : 2;
        user.click(draw::point{bar.left + first + menu * menu_width, bar.top + 8});
        if (is_fruit(what)) choose(u"Fruit");
        choose(what.name);
    }
    // Finds a button of a toolbar.
    gui::accessible button(const std::function<bool(const gui::accessible&)>& is_it) {
        for (HWND each = GetWindow(window, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
            for (int part = 1; part <= gui::ask_window(each).parts; ++part)
                if (gui::accessible found = gui::ask_window(each, part);
                    found.role == gui::accessible_role::button && is_it(found))
                    return found;
        return {};
    }
    void press_button(const command& what) {
        const std::u16string_view name = what.name;
        if (!is_fruit(what))
            return user.click(tests::middle_of(
                button([&](const auto& each) { return name.starts_with(each.name); }).place));
        const draw::rectangle place = button([](const auto& each) { return each.expandable; }).place;
        user.then([&] {
            show("fruit");
            choose(name);
        });
        user.click(draw::point{place.right - 5, place.bottom - 5});
    }
    std::u16string state() {
        const std::u16string title = tests::text_of(window);
        std::u16string all = title.substr(title.find(u": ") + 2) + u":";
        const HWND list = GetFocus();
        for (WPARAM i = 0; i < static_cast<WPARAM>(SendMessageW(list, LB_GETCOUNT, 0, 0)); ++i) {
            char16_t text[20]{};
            SendMessageW(list, LB_GETTEXT, std::size(text) << 32 | i, reinterpret_cast<LPARAM>(text));
            all += std::u16string(u" ") + text;
        }
        return button([](const auto& each) { return each.name == u"Large"; }).checked ? all + u", large"
                                                                                      : all;
    }
    void show(const char* name) {
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/shopping_" + name + ".png", window);
    }

    tests::user user;
    HWND window = nullptr;
};

TEST_F(shopping, EachWayToACommandDoesTheSame) {
    const struct {
        const char* name;
        std::function<void(const command&)> use;
    } ways[]{
        {"pointer", [&](const command& what) { point(what); }},
        {"letters", [&](const command& what) { user.press(what.letters); }},
        {"arrows", [&](const command& what) { user.press(what.arrows); }},
        {"shortcut", [&](const command& what) { user.press(what.shortcut); }},
        {"toolbar", [&](const command& what) { press_button(what); }},
    };
    const script_program program(source_folder("/examples/shopping"));
    ASSERT_TRUE(program);
    for (const auto& way : ways) {
        SCOPED_TRACE(way.name);
        user.then([&] {
            window = user.find(u"Shopping list");
            for (const command& each : commands) {
                user.press("Ctrl+Delete Ctrl+B Ctrl+M");
                way.use(each);
                if (!each.result) break;
                EXPECT_EQ(state(), each.result);
                show(way.name);
                if (state().ends_with(u"large")) user.press("Ctrl+L");
            }
            EXPECT_FALSE(IsWindow(window));
            if (IsWindow(window)) DestroyWindow(window);
        });
        EXPECT_EQ(FN_RunProgram(program.library().c_str(), 0, nullptr), 0);
    }
}

TEST_F(shopping, AScriptSaysWhatCanBeDoneNow) {
    user.then([&] {
        window = user.find(u"Shopping list");
        user.then([&] {
            EXPECT_FALSE(tests::open_item(u"Bought").enabled) << "nothing is there";
            user.press("Escape");
        });
        user.right_click({window, {40, 80}});
        user.close(window);
    });
    EXPECT_EQ(tests::run(source_folder("/examples/shopping")), 0);
}

}  // namespace
