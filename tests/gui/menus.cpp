/*
 * Drives menu bars and pop-up menus through simulated clicks, pointer moves and keys, and checks
 * what they report back. A `menu_form` owns a window with a small menu tree; its window procedure
 * adds menu openings and chosen commands to one string, which a test reads and empties with
 * `take`. A test can also hang a callback on the form, which runs inside the message being handled
 * and so can change or destroy things halfway through. Positions to click come from the accessible
 * rows of whatever menus are open at that moment, so `at` must be called after the menu is shown.
 */
#include "gui/menu.h"

#include <gtest/gtest.h>

#include <random>

#include "draw/painter.h"
#include "form.h"
#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/dialogs.h"
#include "gui/framebar.h"
#include "menuitems.h"

namespace {

using namespace gui;
using namespace tests;

std::shared_ptr<const draw::picture> disk() {
    const auto made = std::make_shared<draw::picture>(draw::size{16, 16});
    draw::painter on(*made);
    on.shape(draw::shape_kind::rounded, {1, 1, 15, 15}, draw::pen({60, 60, 90}), draw::colour{120, 150, 220},
             {2, 2});
    on.fill({4, 1, 12, 6}, draw::white);
    return made;
}

menu_item item(std::u16string text, std::uint16_t command, std::uint32_t shortcut = 0) {
    return {.text = std::move(text), .command = command, .shortcut = shortcut};
}
// `command` also names an item that opens a menu, so `find` and `change` can address it like any
// other.
menu_item opens(std::u16string text, std::shared_ptr<menu> below, std::uint16_t command) {
    return {.text = std::move(text), .command = command, .below = std::move(below)};
}
const menu_item line{.separator = true};

// A form with a menu bar. It records which menus open, and which items are chosen.
struct menu_form {
    // `shown` is set before the window exists because `procedure` is static and reaches the form
    // only through it. The menus are linked by shared pointer, and -1 appends, so the order of the
    // calls below is the order on screen that the key sequences count on.
    menu_form() {
        WNDCLASSW description{};
        description.lpfnWndProc = procedure;
        description.lpszClassName = u"Menu Form";
        RegisterClassW(&description);
        shown = this;
        window = CreateWindowExW(0, u"Menu Form", u"Orders", WS_POPUP | WS_CAPTION | WS_VISIBLE, 40, 40, 420,
                                 300, nullptr, nullptr, nullptr, nullptr);
        recent->insert(-1, item(u"&1 Smith", 31));
        recent->insert(-1, item(u"&2 Jones", 32));
        file->insert(-1, item(u"&New", 11, shortcut_control | 'N'));
        file->insert(-1, item(u"&Save", 12, shortcut_control | 'S'));
        file->insert(-1, opens(u"&Recent", recent, 13));
        file->insert(-1, line);
        file->insert(-1, item(u"&Quit", 14));
        edit->insert(-1, item(u"&Copy", 21, shortcut_control | 'C'));
        edit->insert(-1, item(u"&Paste", 22));
        bar->insert(-1, opens(u"&File", file, 1));
        bar->insert(-1, opens(u"&Edit", edit, 2));
        bar->insert(-1, item(u"&Help", 3));
        set_menu_bar(window, bar);
    }
    // Clearing `shown` first keeps the messages sent by `DestroyWindow` away from a form that is
    // going away. Some tests have destroyed the window already, hence the check.
    ~menu_form() {
        shown = nullptr;
        if (IsWindow(window)) DestroyWindow(window);
    }

    // Returns the middle of a visible item.
    draw::point at(std::u16string_view name) {
        // An open menu wins over the bar. When no open row has the name, fixed offsets into the
        // bar are used, and a name other than File or Edit gives the place of Help. Asking for
        // "Recent" while File is closed therefore points at Help.
        if (const accessible row = open_item(name); !row.name.empty()) return middle_of(row.place);
        const draw::rectangle area = frame_bar_area(window);
        const int place = name == u"File" ? 15 : name == u"Edit" ? 50 : 85;
        return {area.left + place, area.top + 8};
    }
    int open() { return static_cast<int>(open_menus().size()); }
    // Reading empties the record, so each expectation covers only what happened since the last
    // call.
    std::string take() { return std::exchange(told, {}); }

    static LRESULT procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
        if (shown && window == shown->window) {
            // The command is in the low 16 bits; the high bits are cut off before it is recorded.
            if (message == WM_COMMAND) shown->told += "chosen " + std::to_string(first & 0xFFFF) + " ";
            if (message == WM_INITMENUPOPUP)
                shown->told +=
                    "opens " + std::to_string(shown->name_of(static_cast<std::uint32_t>(first))) + " ";
            // Runs after the message is recorded, so the record holds the opening even when the
            // callback destroys the window.
            if (shown->also) shown->also(message, first);
        }
        return DefWindowProcW(window, message, first, second);
    }
    // Turns a menu's number into a short fixed digit for the record: 1 File, 2 Edit, 3 Recent.
    // Another menu, such as one a test builds itself, gives 0.
    int name_of(std::uint32_t number) const {
        const auto which = menu::of_number(number);
        return which == file ? 1 : which == edit ? 2 : which == recent ? 3 : 0;
    }

    std::shared_ptr<menu> bar = std::make_shared<menu>(), file = std::make_shared<menu>(),
                          edit = std::make_shared<menu>(), recent = std::make_shared<menu>();
    HWND window;
    std::string told;
    std::function<void(std::uint32_t, WPARAM)> also;
    // One form at a time receives messages; constructing a second would take them from the first.
    static inline menu_form* shown;
};

TEST(Menus, EveryWayLeadsToAnItem) {
    menu_form form;
    user user;
    RECT inner;
    GetClientRect(form.window, &inner);
    EXPECT_EQ(frame_bar_area(form.window).height(), GetSystemMetrics(SM_CYMENU));

    user.click(form.at(u"File"));
    EXPECT_EQ(form.open(), 1);
    EXPECT_EQ(ask_window(open_menus()[0]).number, form.file->number());
    EXPECT_EQ(ask_window(open_menus()[0]).name, u"File");
    EXPECT_EQ(open_item(u"Save").number, 12u);
    user.click(form.at(u"Save"));
    EXPECT_EQ(form.take(), "opens 1 chosen 12 ");
    EXPECT_EQ(form.open(), 0);

    // Both points are worked out while no menu is open, so they lie on and just below the bar; 25
    // pixels down is the first item, New.
    user.drag(form.at(u"File"), draw::point{form.at(u"File").x, form.at(u"File").y + 25});
    EXPECT_EQ(form.take(), "opens 1 chosen 11 ") << "pressed on the bar, released on the item";

    struct {
        const char* keys;
        const char* told;
    } const ways[]{
        {"Alt+F S", "opens 1 chosen 12 "},
        {"Alt+F R 2", "opens 1 opens 3 chosen 32 "},
        {"Alt Down Down Enter", "opens 1 chosen 12 "},
        {"F10 F Up Enter", "opens 1 chosen 14 "},
        {"Alt Right Enter End Enter", "opens 2 chosen 22 "},
        {"Alt+F Down Down Right Enter", "opens 1 opens 3 chosen 31 "},
        {"Alt+F Left Enter", "opens 1 chosen 3 "},
        {"Alt+H", "chosen 3 "},
        {"Ctrl+S", ""},  // only a program's message loop calls `take_shortcut`
        {"Alt+F Escape Escape", "opens 1 "},
        {"Alt+F Alt", "opens 1 "},
    };
    // Each row must end with no menu open and the focus back on the form, since the next begins
    // from there. Movement wraps: in "F10 F Up Enter", Up goes from New to the last item, Quit
    // (14), and in "Alt+F Left Enter", Left goes from File to Help (3), which has no menu and is
    // chosen directly.
    for (const auto& way : ways) {
        SCOPED_TRACE(way.keys);
        user.press(way.keys);
        EXPECT_EQ(form.take(), way.told);
        EXPECT_EQ(form.open(), 0);
        EXPECT_EQ(GetFocus(), form.window);
    }
}

TEST(Menus, AltWithAnotherKeyIsNotForTheMenu) {
    menu_form form;
    user user;
    const HWND field = CreateWindowExW(0, u"edit", u"", WS_CHILD | WS_VISIBLE, 10, 10, 80, 24, form.window,
                                       nullptr, nullptr, nullptr);
    // Static because a lambda used as a `WNDPROC` cannot capture.
    static WNDPROC usual;
    const WNDPROC keeps_arrows = [](HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
        // Alt+Down is swallowed here, so the default handling never learns that a key was pressed
        // while Alt was down. Letting go of Alt must still not start the menu.
        if (message == WM_SYSKEYDOWN && first == VK_DOWN) return LRESULT{0};
        return CallWindowProcW(usual, window, message, first, second);
    };
    usual = reinterpret_cast<WNDPROC>(
        SetWindowLongPtrW(field, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(keeps_arrows)));
    SetFocus(field);
    user.press("Alt+Down F");
    EXPECT_EQ(text_of(field), u"f") << "the letter went to the menu";
    for (const char* const held : {"Shift", "Ctrl"}) {
        SetWindowTextW(field, u"");
        user.hold_key(held);
        user.press("Alt");
        user.let_go_key(held);
        user.press("F");
        EXPECT_EQ(text_of(field), u"f") << held;
        // Leaves the menu in case it did start, so that a failure with Shift does not spoil the
        // round with Ctrl.
        user.press("Escape Escape");
    }
}

TEST(Menus, ReadersFindTheItemsOfTheBar) {
    menu_form form;
    user user;
    // Parts count from 1, so 0 means that no item is marked.
    EXPECT_EQ(ask_window(form.window).current, 0);
    user.press("F10 Right");
    const accessible whole = ask_window(form.window);
    EXPECT_EQ(whole.parts, 3);
    const accessible marked = ask_window(form.window, whole.current);
    EXPECT_EQ(marked.name, u"Edit");
    EXPECT_EQ(marked.shortcut, u"Alt+E");
    EXPECT_TRUE(marked.focused);
    EXPECT_TRUE(marked.place.contains(form.at(u"Edit")));
    user.press("Escape");
    form.take();
    // The first parameter is the part to activate: 1 is File.
    SendMessageW(form.window, BM_CLICK, 1, 0);
    EXPECT_EQ(form.take(), "opens 1 ");
}

TEST(Menus, BeginAtTheRightWhereTheWindowIsReadSo) {
    menu_form form;
    user user;
    const draw::rectangle before = ask_window(form.window, 1).place;
    gui::styles own = style_of(form.window);
    own.extended_style |= WS_EX_RIGHT;
    set_style(form.window, own);
    // With the bar reversed, the next item after File lies to its left, so Left must reach Edit.
    user.press("F10 Left");
    // Compared with the old right edge, so a shift of a few pixels is not enough to pass.
    EXPECT_GT(ask_window(form.window, 1).place.left, before.right);
    EXPECT_EQ(ask_window(form.window, ask_window(form.window).current).name, u"Edit");
    user.press("Down");
    EXPECT_EQ(form.open(), 1);
    user.press("Escape Escape");
}

TEST(Menus, PointerOpensWhatItStaysOn) {
    menu_form form;
    user user;
    user.click(form.at(u"File"));
    user.point_at(form.at(u"Edit"));
    EXPECT_EQ(form.take(), "opens 1 opens 2 ");
    user.point_at(form.at(u"File"));
    user.point_at(form.at(u"Recent"));
    // The submenu need not open at once. Until it does, "2 Jones" has no row and `at` would return
    // a place on the bar.
    user.wait_for([&] { return form.open() == 2; });
    user.click(form.at(u"2 Jones"));
    EXPECT_EQ(form.take(), "opens 1 opens 3 chosen 32 ");
    // A click beside the menu closes it, and acts on what is there as always.
    const HWND button =
        CreateWindowExW(0, u"button", u"Save", WS_CHILD | WS_VISIBLE, 300, 200, 80, 24, form.window,
                        reinterpret_cast<void*>(std::intptr_t{77}), nullptr, nullptr);
    user.click(form.at(u"File"));
    user.click(button);
    EXPECT_EQ(form.take(), "opens 1 chosen 77 ");
    user.click(form.at(u"File"));
    user.click(form.at(u"File"));
    EXPECT_EQ(form.open(), 0) << "the second press on its name closes it";
    user.click(form.at(u"File"));
    // Takes the focus away from every window, as when the user switches to another program.
    memory_screen::get()->focus(nullptr);
    user.wait();
    EXPECT_EQ(form.open(), 0) << "another program is in use";
}

TEST(Menus, ScriptsDecideWhenAMenuOpens) {
    menu_form form;
    user user;
    // Changes the items each time a menu is about to open. `find` and `change` are called on the
    // bar but reach items in the menus below it, by command.
    form.also = [&](std::uint32_t message, WPARAM) {
        if (message != WM_INITMENUPOPUP) return;
        menu_item changed = *form.bar->find(12);
        changed.enabled = false;
        form.bar->change(12, changed);
        changed = *form.bar->find(11);
        changed.hidden = true;
        form.bar->change(11, changed);
    };
    user.press("Alt+F");
    user.press("S Enter Escape Escape");
    EXPECT_EQ(form.take(), "opens 1 ") << "disabled";
    const auto press = [&](std::uint16_t key) {
        user.hold_key("Ctrl");
        // The message carries only the key, so Ctrl has to be held on the simulated keyboard
        // during the call.
        const bool taken = take_shortcut(form.window, form.bar, {form.window, WM_KEYDOWN, key, 1, 0, {}});
        user.let_go_key("Ctrl");
        user.wait();
        return taken;
    };
    // A disabled item still takes its shortcut: the result is true though nothing is chosen. The
    // menu is announced first, which lets the callback disable the item in time. Only a key that
    // belongs to no item, like X below, gives false.
    EXPECT_TRUE(press('S'));
    EXPECT_EQ(form.take(), "opens 1 ") << "disabled by the menu's script";
    EXPECT_TRUE(press('N'));
    EXPECT_EQ(form.take(), "opens 1 chosen 11 ") << "a hidden item keeps its shortcut";
    EXPECT_FALSE(press('X'));
}

TEST(Menus, PopUpReturnsWithItsChoicePosted) {
    menu_form form;
    user user;
    std::vector<bool> shown;
    // `pop_up` returns only once its menu has closed, so the user's action is queued beforehand
    // and runs while it waits.
    user.then([&] { user.click(form.at(u"Paste")); });
    shown.push_back(pop_up(form.edit, form.window, {200, 200}));
    EXPECT_EQ(form.take(), "opens 2 chosen 22 ");
    // A menu at the corner of the monitor stays on the monitor.
    const draw::rectangle room = memory_screen::get()->monitors()[0].work;
    user.then([&] {
        RECT area;
        GetWindowRect(open_menus().at(0), &area);
        EXPECT_TRUE(room.contains(draw::rectangle{area.left, area.top, area.right, area.bottom}));
        user.press("Escape");
    });
    shown.push_back(pop_up(form.edit, form.window, {room.right - 2, room.bottom - 2}));
    // A menu that is longer than the monitor scrolls.
    const auto long_one = std::make_shared<menu>();
    for (std::uint16_t i = 1; i <= 1000; ++i)
        long_one->insert(-1, item(u"Item" + std::u16string(1, static_cast<char16_t>(u'a' + i % 26)), i));
    // Up from the start wraps to the last of the 1000 items, which must be scrolled into view.
    user.then([&] { user.press("Up Enter"); });
    shown.push_back(pop_up(long_one, form.window, {100, 100}));
    user.wait();
    EXPECT_EQ(form.take(), "opens 2 opens 0 chosen 1000 ");
    // True also for the second call, where Escape closed the menu without a choice.
    EXPECT_EQ(shown, std::vector(3, true));
}

TEST(Menus, EndWithTheirOwnerWhileAQuestionHidesThem) {
    user user;
    for (const bool is_whole_window : {true, false}) {
        menu_form form;
        const HWND owner = is_whole_window ? form.window
                                           : CreateWindowExW(0, u"edit", u"", WS_CHILD | WS_VISIBLE, 0, 0, 50,
                                                             20, form.window, nullptr, nullptr, nullptr);
        // Two levels are needed because `ask` waits as well. The outer step runs inside `pop_up`,
        // queues the inner one and asks; the inner one then runs while the question hides the
        // menu, destroys the owner and answers with Enter.
        user.then([&] {
            user.then([&] {
                EXPECT_FALSE(user.sees(u"Paste"));
                DestroyWindow(owner);
                user.press("Enter");
            });
            ask(nullptr, u"Well?", u"Orders", 0);
        });
        EXPECT_TRUE(pop_up(form.edit, owner, {200, 200}));
        EXPECT_TRUE(open_menus().empty());
    }
}

TEST(Menus, SurviveWhatScriptsDo) {
    using action = void (*)(menu_form&);
    const action actions[]{
        [](menu_form& form) { DestroyWindow(form.window); },
        [](menu_form& form) { set_menu_bar(form.window, std::make_shared<menu>()); },
        [](menu_form& form) { set_menu_bar(form.window, nullptr); },
        [](menu_form& form) { form.file->clear(); },
        [](menu_form& form) { form.bar->clear(), form.file = nullptr; },
        [](menu_form& form) { EnableWindow(form.window, false); },
        [](menu_form&) {
            // `open_menus` returns its own list, so destroying windows does not disturb the loop.
            for (HWND each : open_menus()) DestroyWindow(each);
        },
    };
    // Three messages, seven actions and four moments make 84 runs, each with a new form. There are
    // no expectations inside: a run passes by getting to its end.
    for (const std::uint32_t when : {WM_INITMENU, WM_INITMENUPOPUP, WM_MENUSELECT})
        for (const action& act : actions)
            for (int time = 0; time < 4; ++time) {
                menu_form form;
                user user;
                int left = time;
                form.also = [&](std::uint32_t message, WPARAM) {
                    // Only messages of the chosen kind count down. With `time` 2, `left` goes 2,
                    // 1, 0 and the third such message acts; after that it is negative, so the
                    // action happens at most once.
                    if (message == when && left-- == 0) act(form);
                };
                user.press("Alt+F Down Down Right Enter");
                if (IsWindow(form.window)) user.click(form.at(u"File"));
                user.point_at(form.at(u"Recent"));
                user.press("Escape Escape Escape");
            }
}

TEST(Menus, TakeAnyInput) {
    menu_form form;
    user user;
    // A fixed seed repeats the same steps on every run, so a failure can be reproduced.
    std::mt19937 random(7);
    const auto any = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    const char* const keys[]{"Up",  "Down", "Left", "Right", "Enter", "Escape",
                             "Alt", "F",    "R",    "Home",  "End",   "Alt+E"};
    for (int step = 0; step < 1500; ++step) {
        const draw::point place{40 + any(150), 60 + any(any(2) ? 18 : 150)};
        switch (any(5)) {
            case 0: user.point_at(place); break;
            case 1: user.click(place); break;
            case 2:
                // `any(0)` would divide by zero, so an emptied menu is left alone.
                if (!form.file->items().empty())
                    form.file->remove(any(static_cast<int>(form.file->items().size())));
                break;
            case 3:
                form.file->insert(any(4), any(3) ? item(u"&Added", 15) : opens(u"&More", form.recent, 16));
                break;
            default: user.press(keys[any(static_cast<int>(std::size(keys)))]);
        }
    }
    user.press("Escape Escape Escape Escape");
    EXPECT_EQ(form.open(), 0);
    // "opens" and "chosen" contain one "o" each, so counting the letter counts the events.
    EXPECT_GT(std::ranges::count(form.take(), 'o'), 10) << "menus were opened and items chosen";
    // The random steps may have removed Recent, so it is put back. File then leads to Recent, and
    // inserting File below Recent would close a circle; `insert` refuses with -1.
    form.file->insert(-1, opens(u"&Recent", form.recent, 13));
    EXPECT_EQ(form.recent->insert(-1, opens(u"Itself", form.file, 9)), -1);
}

TEST(Menus, Look) {
    menu_form form;
    user user;
    // One copy serves as the pattern for three items, so the picture and the shortcut carry over
    // from Save to the two inserted after it.
    menu_item saves = *form.bar->find(12);
    saves.picture = disk();
    saves.usual = true;
    form.bar->change(12, saves);
    saves.command = 15;
    saves.text = u"Keep a copy";
    saves.usual = false;
    saves.checked = true;
    form.file->insert(2, saves);
    saves.command = 16;
    saves.enabled = false;
    saves.text = u"Save && send\tBy mail";
    form.file->insert(3, saves);
    // Checked but without a picture, unlike the two above, so both ways of showing a check are
    // drawn.
    form.file->insert(4, {.text = u"Show totals", .command = 17, .checked = true});
    menu_look look;
    look.heading = u"Latest orders";
    form.recent->set_look(look);
    // Opens File and then Recent, so the picture shows the heading as well.
    user.press("Alt+F R");
    tests::expect_picture(user.picture(form.window), "menus");
}

}  // namespace
