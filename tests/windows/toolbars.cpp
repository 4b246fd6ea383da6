// Toolbars of programs, used as a person uses them.
#include "gui/controls/button/button.h"
#include "gui/menuitems.h"
#include "gui/theme/theme.h"
#include "gui/user.h"
#include "run.h"
#include "windows/shortcuts.h"

namespace {

// The window of windows/toolbars, which writes down in its title what happens.
class tools : public testing::Test {
  protected:
    void use(const std::function<void()>& steps, const script_program::replacements& replaced = {}) {
        user.then([&] {
            window = user.find(u"Tools");
            read_ = 5;
            steps();
            if (IsWindow(window)) DestroyWindow(window);
        });
        EXPECT_EQ(tests::run("windows/toolbars", replaced), 0);
    }
    std::u16string done() {
        const std::u16string all = tests::text_of(window);
        return all.substr(std::min(std::exchange(read_, all.size()), all.size()));
    }
    void show(const char* name) {
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/" + name + ".png", window);
    }
    // A button by its place: 1 is the first one.
    tests::spot button(int number) { return {window, {10 + 23 * number - 12, 14}}; }

    tests::user user;
    HWND window = nullptr;

  private:
    std::size_t read_ = 0;
};

TEST_F(tools, ButtonsRunTheScriptsOfTheirItems) {
    use([&] {
        show("tools");
        user.click(button(1));
        EXPECT_EQ(done(), u" new");
        user.point_at(button(2));
        show("tools_hot");
        user.hold(button(2));
        show("tools_pressed");
        user.let_go();
        EXPECT_EQ(done(), u" save");
        user.double_click(button(1));
        EXPECT_EQ(done(), u" new new") << "each fast click counts";
        // A screen reader presses buttons by their number.
        POINT place{11, 14};
        ClientToScreen(window, &place);
        PostMessageW(WindowFromPoint(place), BM_CLICK, 1, 0);
        user.wait();
        EXPECT_EQ(done(), u" new");
    });
}

TEST_F(tools, ControlsKeepTheirPlacesBesideToolbars) {
    use([&] {
        RECT inside{};
        GetClientRect(window, &inside);
        EXPECT_EQ(inside.bottom, 250 - 4 - 4 - 18 - 19 + 2 * 26) << "the window has grown";
        user.click(u"Corner");
        EXPECT_EQ(done(), u" 0 0");
        user.click(u"Places");
        EXPECT_EQ(done(), u" true SheetBar moved 0 moved 1 2 41 moved 1 false 457 400 914 200 moved 1 1 1");
        user.click(u"Corner");
        EXPECT_EQ(done(), u" 0 0");
        show("tools_places");
    });
}

TEST_F(tools, ButtonsWithoutRoomAreInAMenu) {
    use([&] {
        user.resize(window, {80, 200});
        show("tools_narrow");
        user.then([&] {
            EXPECT_FALSE(tests::open_item(u"Print").enabled);
            user.click(tests::middle_of(tests::open_item(u"Far").place));
        });
        user.click({window, {74, 14}});
        EXPECT_EQ(done(), u" far");
        user.resize(window, {300, 200});
        user.click({window, {130, 14}});
        EXPECT_EQ(done(), u" far") << "it has its place again";
        user.drag({window, {5, 13}}, {window, {150, 13}});
        user.resize(window, {80, 200});
        user.click({window, {22, 40}});
        EXPECT_EQ(done(), u" moved 1 moved 1 new") << "the toolbar has gone to the next line";
    });
}

TEST_F(tools, PeopleDragThemToEachSide) {
    user.takes_first = app::take_shortcut;
    use([&] {
        const auto inside = [&] {
            RECT area{};
            GetClientRect(window, &area);
            return draw::size{area.right, area.bottom};
        };
        const auto drag = [&](draw::point grip, draw::point to, const char* name) {
            user.hold({window, grip});
            user.point_at({window, {to.x / 2 + 100, to.y}});
            user.point_at({window, to});
            show((std::string(name) + "_drag").c_str());
            user.let_go();
            show(name);
        };
        drag({5, 13}, {5, 150}, "left");
        EXPECT_EQ(done(), u" moved 0");
        drag({13, 61}, {inside().width - 5, 150}, "right");
        EXPECT_EQ(done(), u" moved 2");
        drag({inside().width - 13, 87}, {200, inside().height - 5}, "bottom");
        EXPECT_EQ(done(), u" moved 3");
        drag({131, inside().height - 13}, {200, 140}, "afloat");
        EXPECT_EQ(done(), u" moved 4");
        drag({200, 122}, {200, 5}, "top");
        EXPECT_EQ(done(), u" moved 1");
        user.hold({window, {5, 13}});
        user.point_at({window, {200, 140}});
        user.press("Escape");
        user.let_go();
        EXPECT_EQ(done(), u"") << "it was given up";
    });
}

TEST_F(tools, FloatingOnesWrapToTheWidthThatTheyAreGiven) {
    use([&] {
        user.drag({window, {5, 13}}, {window, {200, 160}});
        const HWND bar = ChildWindowFromPoint(window, {200, 160});
        const auto place = [bar] {
            RECT area{};
            GetWindowRect(bar, &area);
            return draw::rectangle{area.left, area.top, area.right, area.bottom};
        };
        const auto drag_edge = [&](int by) {
            const draw::point edge{place().right - 2, place().top + 30};
            user.drag(edge, edge + draw::point{by, 0});
        };
        const draw::rectangle before = place();
        drag_edge(80);
        EXPECT_GT(place().width(), before.width());
        EXPECT_LT(place().height(), before.height());
        drag_edge(-200);
        EXPECT_GT(place().height(), before.height());
        char16_t title[30]{};
        GetWindowTextW(bar, title, std::size(title));
        EXPECT_GT(place().width(), gui::theme::caption_font()->width(title)) << "the title is cut";
    });
}

TEST_F(tools, StayWhereTheyAreWithAnotherMenu) {
    use([&] {
        user.drag({window, {5, 13}}, {window, {5, 150}});
        done();
        user.click(u"Other");
        show("other_menu");
        EXPECT_EQ(done(), u" moved 0 menu 1");
        user.click({window, {13, 51}});
        EXPECT_EQ(done(), u" undo");
    });
}

TEST_F(tools, EndWithTheirWindowWhateverTheyDo) {
    use([&] {
        user.click(u"Fragile");
        user.click(button(1));
        EXPECT_FALSE(IsWindow(window));
    });
    use([&] {
        user.hold({window, {5, 13}});
        user.point_at({window, {200, 140}});
        DestroyWindow(window);
        user.let_go();
    });
    use([&] {
        user.then([&] { DestroyWindow(window); });
        user.click({window, {145, 14}});
    });
}

TEST_F(tools, AButtonDropsItsItems) {
    use([&] {
        user.then([&] {
            show("dropped_down");
            user.press("Down Down Enter");
        });
        user.click({window, {145, 14}});
        EXPECT_EQ(done(), u" far");
        user.click({window, {130, 14}});
        EXPECT_EQ(done(), u" far") << "the button stands for the chosen item now";
        user.then([&] {
            show("context");
            user.click(tests::middle_of(tests::open_item(u"Show Text").place));
        });
        user.right_click(button(1));
        show("labels");
    });
}

TEST_F(tools, AButtonDropsAGridAndBarsHaveColoursOfTheirOwn) {
    use(
        [&] {
            user.then([&] {
                user.press("Down Right");
                show("grid");
                user.press("Up Left Right Enter");
            });
            user.click({window, {145, 14}});
            EXPECT_EQ(done(), u" far");
            user.point_at(button(1));
            const draw::picture seen = user.picture(window);
            show("own_colours");
            const auto has = [&](std::uint32_t colour) {
                return std::ranges::count(seen.pixels(), 0xFF000000 | colour) > 100;
            };
            EXPECT_TRUE(has(0xFFEEDD));
            EXPECT_TRUE(has(0xAABBCC));
        },
        {{"toolbarshowsitems = true", "toolbarshowsitems = true, dropdowncolumns = 2"},
         {"global type m_tools from menu",
          "global type m_tools from menu\n"
          "    toolbarstyle = 1, toolbarbackcolor = 14544639, toolbarhighlightcolor = 13417386"}});
}

// After an assignment to an item, while its menu is closed or open, the item must look as if it had been made
// so.
TEST_F(tools, LookLikeNewOnesAfterAssignments) {
    const struct {
        const char *item, *line;  // a line of its source: the change replaces it or stands behind
        const char* change;
        const char* keys = "Alt+F";  // open the menu
    } cases[]{
        {"file.save", "text = \"&Save\"", "text = \"&Keep\""},
        {"file.save", "text = \"&Save\"", "checked = true"},
        {"file.save", "text = \"&Save\"", "enabled = false"},
        {"file.save", "text = \"&Save\"", "visible = false"},
        {"file.save", "text = \"&Save\"", "default = true"},
        {"file.save", "text = \"&Save\"", "shortcut = 331"},
        {"file.save", "text = \"&Save\"", "itempicturename = \"Undo!\""},
        {"file.save", "text = \"&Save\"", "toolbaritemvisible = false"},
        {"file.save", "toolbarpicturename = \"Save!\"", "toolbarpicturename = \"Undo!\""},
        {"file.save", "toolbaritemtext = \"Save,Saves the order\"", "toolbaritemtext = \"Keep,Keeps it\""},
        {"file.save", "text = \"&Save\"", "toolbaritemdown = true"},
        {"file.save", "text = \"&Save\"", "toolbarorder = 9"},
        {"file.save", "text = \"&Save\"", "toolbarspace = 2"},
        {"file.save", "text = \"&Save\"", "toolbarindex = 2"},
        {"file.bold", "text = \"&Bold\"", "toolbardownpicturename = \"Undo!\""},
        {"zoom", "toolbarshowsitems = true", "toolbarshowsitems = false", "Alt+Z"},
        {"file", "text = \"&File\"", "text = \"&Data\"", nullptr},
        {"file", "text = \"&File\"", "enabled = false", nullptr},
        {"file", "text = \"&File\"", "visible = false", nullptr},
    };
    const auto name_of = [](std::string_view line) { return line.substr(0, line.find(' ')); };
    for (const auto& each : cases) {
        const std::string line = each.line, change = each.change;
        SCOPED_TRACE(each.item + (" " + change));
        const std::string labels = change.starts_with("toolbaritemtext") ? "\n    toolbartext = true" : "";
        enum { always, closed, open };
        std::vector<std::uint32_t> looks[3];
        for (const int when : {always, closed, open}) {
            const bool is_same = name_of(line) == name_of(change);
            const auto told = when == always ? std::pair(line, is_same ? change : line + ", " + change)
                                             : std::pair(std::string("closes = true"),
                                                         "m_tools menus = menuobject\n    menus." +
                                                             std::string(each.item) + "." + change);
            use(
                [&] {
                    const HWND assigns = user.find(u"Fragile");
                    SetFocus(assigns);
                    if (when == closed) SendMessageW(assigns, BM_CLICK, 0, 0);
                    if (each.keys) user.press(each.keys);
                    if (when == open) SendMessageW(assigns, BM_CLICK, 0, 0);
                    user.wait();
                    const draw::picture seen = user.picture(window);
                    looks[when].assign(seen.pixels().begin(), seen.pixels().end());
                    user.press("Escape Escape");
                },
                {told, {"toolbars from application", "toolbars from application" + labels}});
        }
        EXPECT_TRUE(looks[closed] == looks[always]);
        EXPECT_TRUE(looks[open] == looks[always]);
    }
}

TEST_F(tools, TakeNoItemOrPictureThatIsNotThere) {
    use(
        [&] {
            user.click(u"Fragile");
            EXPECT_EQ(done(), u" Near []");
        },
        {{"closes = true",
          "m_tools menus = menuobject\n    menus.zoom.dropdownitem = menus.file.save\n"
          "    menus.file.save.toolbarpicturename = \"Nothing!\"\n"
          "    menu shown = menus.zoom.dropdownitem\n"
          "    note(Mid(shown.text, 2) + \" [\" + menus.file.save.toolbarpicturename + \"]\")"}});
}

TEST_F(tools, MayEmbossPicturesOfDisabledButtons) {
    setenv("OVTOOLBARDISABLEMODE", "1", 1);
    use([&] { tests::expect_picture(user.picture(window), "tools-embossed"); });
    unsetenv("OVTOOLBARDISABLEMODE");
}

TEST_F(tools, PushAsideWhatTheWindowHolds) {
    use([&] {
        const HWND corner = user.find(u"Corner");
        RECT before{}, after{};
        GetWindowRect(corner, &before);
        user.click(corner);
        EXPECT_EQ(done(), u" 0 0");
        GetWindowRect(corner, &after);
        EXPECT_EQ(before.top, after.top);
        EXPECT_EQ(WindowFromPoint({after.left + 5, after.top + 5}), corner);
    });
}

}  // namespace
