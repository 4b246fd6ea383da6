// Frames and their sheets, as a program opens them.
#include <algorithm>
#include <random>

#include "gui/menu.h"
#include "gui/user.h"
#include "run.h"
#include "windows/shortcuts.h"

namespace {

std::u16string bar_of(HWND frame) {
    const auto bar = gui::menu_bar_of(frame);
    std::u16string texts;
    if (bar)
        for (const gui::menu_item& each : bar->items()) texts += each.text;
    return texts;
}

// Shows two pages one above the other. Their fields have this script for `modified`.
int run_two_pages(const std::string& modified) {
    return tests::run(
        "windows/sheets",
        {{"    note(String(OpenSheetWithParm(first, this, this)))",
          "    page second\n    OpenSheetWithParm(first, this, this)\n"
          "    OpenSheetWithParm(second, this, this)\n    ArrangeSheets(arrangetilehorizontal)"},
         {"type full from checkbox within page",
          "event modified\n    " + modified + "\nend event\n\ntype full from checkbox within page"}});
}

constexpr char16_t of_desk[] = u"&File&Sheets&Help", of_page[] = u"&Edit&Sheets&Last";

}  // namespace

TEST(Sheets, ShareMenuAndHelpLineOfTheirFrame) {
    tests::user user;
    user.takes_first = [](const MSG& message) {
        const HWND client = GetDlgItem(GetAncestor(message.hwnd, GA_ROOT), 2000);
        return app::take_shortcut(message) || TranslateMDISysAccel(client, &message);
    };
    user.then([&] {
        const HWND desk = GetActiveWindow();
        EXPECT_EQ(tests::text_of(desk), u"+Page 1 1 +Page 1 ");
        EXPECT_EQ(bar_of(desk), of_page);
        EXPECT_TRUE(user.sees(u"Ready"));
        user.press("Ctrl+K");
        EXPECT_EQ(tests::text_of(desk), u"1 sheets, active: Page 1");
        tests::expect_picture(user.picture(desk), "frame-page");

        user.press("Ctrl+F4");
        EXPECT_FALSE(user.sees(u"Page 1"));
        EXPECT_EQ(bar_of(desk), of_desk) << "without a sheet, the frame's own";
        user.press("Ctrl+N");
        EXPECT_EQ(bar_of(desk), of_desk) << "the sheet has none";
        EXPECT_EQ(GetFocus(), user.find(u"Done"));
        user.press("Ctrl+P");
        EXPECT_EQ(bar_of(desk), of_page);
        user.press("Ctrl+Tab");
        EXPECT_EQ(bar_of(desk), of_desk);
        user.press("Ctrl+P");
        tests::expect_picture(user.picture(desk), "frame-third-page");  // one toolbar for all pages
        user.press("Ctrl+F4");
        user.press("Alt+S T");
        tests::expect_picture(user.picture(desk), "frame-tiled");
        user.press("Alt+S");
        EXPECT_TRUE(user.sees(u"Memo"));
        user.press("2");
        EXPECT_EQ(bar_of(desk), of_page) << "chosen in the list";

        user.click(u"Full");
        EXPECT_TRUE(user.sees(u"Full up"));
        user.press("Ctrl+Tab");
        EXPECT_EQ(bar_of(desk), of_desk);
        user.close(desk);
        EXPECT_TRUE(IsWindow(desk)) << "a sheet has refused";
        EXPECT_EQ(bar_of(desk), of_page) << "and shows itself";
        user.click(u"Full");
        // This click makes a sheet without a toolbar active. The page's toolbar goes only after the click:
        // else the button would move away under the pointer.
        user.click(u"Done");
        EXPECT_FALSE(user.sees(u"Done"));
        user.close(desk);
        EXPECT_FALSE(IsWindow(desk));
        if (IsWindow(desk)) DestroyWindow(desk);
    });
    EXPECT_EQ(tests::run("windows/sheets"), 0);
}

// The events `modified` and `closequery` ask, and so does the script of a menu item.
TEST(Sheets, AskOneQuestionAfterTheOther) {
    for (const char* const field :
         {"singlelineedit within page", "dropdownlistbox within page\n    allowediting = true"}) {
        SCOPED_TRACE(field);
        tests::user user;
        user.takes_first = [](const MSG& message) { return app::take_shortcut(message); };
        user.then([&] {
            const HWND desk = GetActiveWindow();
            const auto then_sees = [&](const char16_t* question, const char16_t* active) {
                user.then([&user, desk, question, active] {
                    const LRESULT sheet = SendMessageW(GetDlgItem(desk, 2000), WM_MDIGETACTIVE, 0, 0);
                    EXPECT_EQ(tests::text_of(reinterpret_cast<HWND>(sheet)), active);
                    EXPECT_TRUE(user.sees(question));
                    user.click(u"OK");
                });
            };
            user.type(u"Ann");
            then_sees(u"Is it Ann?", u"Page 2");
            then_sees(u"Count?", u"Page 2");
            user.press("Ctrl+K");
            user.type(u"a");
            then_sees(u"Is it Anna?", u"Page 2");
            then_sees(u"Save it?", u"Page 1");
            then_sees(u"Save it?", u"Page 2");
            user.close(desk);
        });
        EXPECT_EQ(
            tests::run(
                "windows/sheets",
                {{"    note(String(OpenSheetWithParm(first, this, this)))",
                  "    page second\n    OpenSheetWithParm(first, this, this)\n"
                  "    OpenSheetWithParm(second, this, this)"},
                 {"type field from singlelineedit within page", "type field from " + std::string(field)},
                 {"type full from checkbox within page",
                  "event modified\n    MessageBox(parent.title, \"Is it \" + text + \"?\")\nend event\n\n"
                  "type full from checkbox within page"},
                 {"    page owner = parentwindow\n",
                  "    page owner = parentwindow\n    MessageBox(\"\", \"Count?\")\n"},
                 {"if is_full then return 1", "MessageBox(title, \"Save it?\")"}}),
            0);
    }
}

TEST(Sheets, KeepAUserWhomAScriptLeadsBackToAText) {
    tests::user user;
    user.then([&] {
        const HWND desk = GetActiveWindow(), area = GetDlgItem(desk, 2000), text = GetFocus();
        const HWND sheet = GetParent(text), other = GetWindow(sheet, GW_HWNDNEXT);
        user.type(u"bad");
        user.click({other, {30, 74}});
        EXPECT_EQ(SendMessageW(area, WM_MDIGETACTIVE, 0, 0), reinterpret_cast<LRESULT>(sheet));
        EXPECT_EQ(GetFocus(), text);
        EXPECT_FALSE(user.sees(u"Full up"));
        user.type(u"!");
        user.click({other, {30, 74}});
        EXPECT_TRUE(user.sees(u"Full up"));
        user.click({other, {30, 74}});
        user.close(desk);
    });
    EXPECT_EQ(run_two_pages("if text = \"bad\" then SetFocus()"), 0);
}

TEST(Sheets, TakeAClickAlsoAfterAQuestionInTheOneBefore) {
    tests::user user;
    user.then([&] {
        const HWND desk = GetActiveWindow(), area = GetDlgItem(desk, 2000), text = GetFocus();
        const HWND sheet = GetParent(text), other = GetWindow(sheet, GW_HWNDNEXT);
        const auto active = [&] { return reinterpret_cast<HWND>(SendMessageW(area, WM_MDIGETACTIVE, 0, 0)); };
        const auto press = [&](const tests::spot& where) {
            user.click(text);
            EXPECT_EQ(active(), sheet);
            EXPECT_EQ(GetFocus(), text);
            user.type(u"Ann");
            user.then([&] {
                user.let_go();
                user.press("Enter");
            });
            user.hold(where);
        };
        press({other, {30, 74}});
        EXPECT_EQ(active(), other);
        EXPECT_TRUE(user.sees(u"Full up"));
        press({other, {30, 74}});  // no longer full, so it can be closed
        RECT place{}, now{};
        GetWindowRect(other, &place);
        press(draw::point{place.left + 60, place.top + 14});
        user.point_at(draw::point{place.left + 90, place.top + 34});
        GetWindowRect(other, &now);
        EXPECT_EQ(now.left, place.left) << "the title was let go";
        press(draw::point{place.right - 16, place.top + 14});
        EXPECT_FALSE(IsWindow(other));
        user.close(desk);
        if (IsWindow(desk)) DestroyWindow(desk);
    });
    EXPECT_EQ(run_two_pages("MessageBox(\"Note\", \"Changed\")"), 0);
}

TEST(Sheets, OpenWhereAScriptHasAddedAControl) {
    tests::user user;
    user.then([&] {
        const HWND desk = GetActiveWindow();
        EXPECT_EQ(tests::text_of(desk), u"+Page 1 1 +Page 1 ");
        user.close(desk);
    });
    EXPECT_EQ(
        tests::run("windows/sheets",
                   {{"    page first\n",
                     "    page first\n    userobject more\n    OpenUserObject(more)\n    more.Show()\n"}}),
        0);
}

TEST(Sheets, ToolbarsLeaveTheHelpLineFree) {
    for (const char* const side : {"toolbarleft", "toolbarright", "toolbarbottom"}) {
        SCOPED_TRACE(side);
        tests::user user;
        user.then([&] {
            const HWND desk = GetActiveWindow();
            RECT inside{};
            GetClientRect(desk, &inside);
            for (const int x : {1, inside.right / 2, inside.right - 1})
                EXPECT_EQ(tests::text_of(ChildWindowFromPoint(desk, {x, inside.bottom - 1})), u"Ready");
            user.close(desk);
        });
        EXPECT_EQ(tests::run("windows/sheets",
                             {{"windowtype = windowmdihelp",
                               "windowtype = windowmdihelp, toolbaralignment = " + std::string(side)}}),
                  0);
    }
}

TEST(Sheets, AFrameHearsOfTheRoomThatToolbarsLeave) {
    tests::user user;
    user.then([&] {
        const HWND desk = GetActiveWindow(), bar = GetDlgItem(desk, 1001);
        RECT inside{}, area{}, line{};
        GetClientRect(desk, &inside);
        GetWindowRect(bar, &area);
        GetWindowRect(ChildWindowFromPoint(desk, {1, inside.bottom - 1}), &line);
        EXPECT_EQ(area.bottom, line.top) << "the status bar stands above the help line";
        for (const char16_t* const told : {u"1 0", u"1 104"}) {  // with the toolbar hidden, then shown
            user.press("Alt+F N");
            EXPECT_EQ(tests::text_of(desk), told);
            SetWindowTextW(desk, u"Desk");
        }
        user.close(desk);
    });
    EXPECT_EQ(tests::run("windows/barred"), 0);
}

TEST(Sheets, StayWhateverTheirAttributeSays) {
    tests::user user;
    user.then([&] {
        const HWND desk = GetActiveWindow();
        EXPECT_EQ(gui::sheets_in(GetDlgItem(desk, 2000)).size(), 1u);
        user.close(desk);
    });
    EXPECT_EQ(
        tests::run("windows/sheets", {{"note(String(OpenSheetWithParm(first, this, this)))",
                                       "OpenSheetWithParm(first, this, this)\n    first.visible = false"}}),
        0);
}

// With one toolbar for frame and sheets, the frame's stays when a sheet has no menu.
TEST(Sheets, WithoutAMenuLeaveTheToolbarOfTheFrame) {
    tests::user user;
    user.takes_first = [](const MSG& message) { return app::take_shortcut(message); };
    user.then([&] {
        const HWND desk = GetActiveWindow();
        const auto top = [&] {
            RECT area{};
            GetWindowRect(GetDlgItem(desk, 2000), &area);
            return area.top;
        };
        const int with_toolbar = top();
        user.press("Ctrl+N");
        EXPECT_EQ(top(), with_toolbar);
        user.close(desk);
    });
    EXPECT_EQ(tests::run("windows/sheets", {{"global type sheets from application",
                                             "global type sheets from application\n    frametoolbartitle = "
                                             "\"Tools\", sheettoolbartitle = \"Tools\""}}),
              0);
}

TEST(Sheets, KnowWhereTheToolbarIsThatTheyTakeOver) {
    tests::user user;
    user.then([&] {
        const HWND desk = GetActiveWindow();
        EXPECT_TRUE(user.sees(u"At the left"));
        user.close(desk);
    });
    EXPECT_EQ(tests::run("windows/sheets",
                         {{"    note(String(OpenSheetWithParm(first, this, this)))",
                           "    OpenSheetWithParm(first, this, this)\n"
                           "    first.toolbaralignment = toolbarleft\n"
                           "    page second\n"
                           "    OpenSheetWithParm(second, this, this)\n"
                           "    if second.toolbaralignment = toolbarleft and second.toolbarwidth = 40 then "
                           "SetMicroHelp(\"At the left\")"},
                          {"    menuname = \"m_page\"", "    menuname = \"m_page\", toolbarwidth = 40"}}),
              0);
}

TEST(Sheets, ShowTheControlsOfTheFirstPage) {
    tests::user user;
    user.then([&] {
        const HWND desk = GetActiveWindow();
        EXPECT_TRUE(user.sees(u"Inner"));
        user.close(desk);
    });
    EXPECT_EQ(
        tests::run("windows/sheets",
                   {{"type field from singlelineedit within page",
                     "type cards from tab within page\n    width = 900, height = 400, createondemand = true\n"
                     "end type\n\ntype card from userobject within cards\nend type\n\n"
                     "type inner from commandbutton within card\n    text = \"Inner\"\nend type\n\n"
                     "type field from singlelineedit within page"}}),
        0);
}

TEST(Sheets, AreMaximisedAfterTheirAnimation) {
    tests::user user;
    user.then([&] {
        const HWND desk = GetActiveWindow();
        const std::vector<HWND> sheets = gui::sheets_in(GetDlgItem(desk, 2000));
        ASSERT_EQ(sheets.size(), 1u);
        EXPECT_TRUE(IsZoomed(sheets[0]));
        user.close(desk);
    });
    EXPECT_EQ(tests::run("windows/sheets",
                         {{"title = \"Page\"",
                           "title = \"Page\", windowstate = windowmaximized, openanimation = animationfade, "
                           "animationtime = 20"},
                          {"(first, this, this)", "(first, this, this, 1, arrangeicons)"}}),
              0);
}

TEST(Sheets, AreMovedAndSizedByTheirScriptUnlessTheyFillTheFrame) {
    tests::user user;
    user.then([&] {
        const HWND desk = GetActiveWindow(), sheet = gui::sheets_in(GetDlgItem(desk, 2000)).front();
        const auto change = [&] {
            RECT before{}, now{};
            GetWindowRect(sheet, &before);
            user.click(u"Full");
            GetWindowRect(sheet, &now);
            return std::array{now.left - before.left, now.top - before.top, now.right - before.right};
        };
        EXPECT_EQ(change(), (std::array{7, 0, 28}));
        EXPECT_EQ(tests::text_of(sheet), u"96");
        ShowWindow(sheet, SW_MAXIMIZE);
        EXPECT_EQ(change(), (std::array{0, 0, 0}));
        EXPECT_EQ(tests::text_of(sheet), u"0");
        user.close(desk);
    });
    EXPECT_EQ(tests::run("windows/sheets", {{"outer.SetMicroHelp(\"Full up\")", R"(long i, w = parent.width
    for i = 1 to 32
        parent.x++
    end for
    parent.width += 96
    parent.title = String(parent.width - w))"}}),
              0);
}

namespace {

// Checks that the windows on the screen are as the frame says.
void expect_agreement(HWND desk) {
    const HWND client = GetDlgItem(desk, 2000);
    const auto active = reinterpret_cast<HWND>(SendMessageW(client, WM_MDIGETACTIVE, 0, 0));
    const std::vector<HWND> sheets = gui::sheets_in(client);
    EXPECT_EQ(active == nullptr, sheets.empty());
    if (!active) return;
    EXPECT_EQ(sheets.front(), active) << "stands above the others";
    EXPECT_TRUE(IsChild(active, GetFocus()) || GetFocus() == active || IsIconic(active));
    const bool is_page = tests::text_of(active).starts_with(u"Page");
    EXPECT_EQ(bar_of(desk), is_page ? of_page : of_desk);
    const auto list = gui::menu_bar_of(desk)->items()[1].below;
    if (!list) return;  // this menu has no list of sheets
    list->fill();
    std::size_t listed = 0, checked = 0;
    for (const gui::menu_item& each : list->items()) {
        listed += each.command >= gui::first_sheet_command && each.command < gui::last_sheet_command;
        checked += each.checked && each.text.ends_with(tests::text_of(active));
    }
    EXPECT_EQ(listed, sheets.size());
    EXPECT_EQ(checked, 1u);
}

}  // namespace

TEST(Sheets, TheFrameFollowsWhateverPeopleDo) {
    tests::user user;
    user.takes_first = [](const MSG& message) {
        const HWND client = GetDlgItem(GetAncestor(message.hwnd, GA_ROOT), 2000);
        return app::take_shortcut(message) || TranslateMDISysAccel(client, &message);
    };
    user.then([&] {
        const HWND desk = GetActiveWindow(), client = GetDlgItem(desk, 2000);
        std::mt19937 random(11);
        const char* const keys[] = {"Ctrl+P", "Ctrl+N", "Ctrl+Tab", "Ctrl+F4", "Ctrl+Shift+Tab", "Alt+S T"};
        for (int step = 0; step < 150 && !HasFailure(); ++step) {
            const std::vector<HWND> sheets = gui::sheets_in(client);
            const std::size_t what = random() % 9;
            const HWND any = sheets.empty() ? nullptr : sheets[random() % sheets.size()];
            if (what < std::size(keys))
                user.press(keys[what]);
            else if (any && what == 6)
                SendMessageW(client, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(any), 0);
            else if (any)
                ShowWindow(any, what == 7 ? SW_MAXIMIZE : SW_RESTORE);
            user.wait();
            expect_agreement(desk);
        }
        DestroyWindow(desk);
    });
    EXPECT_EQ(tests::run("windows/sheets"), 0);
}

TEST(Sheets, EndThemselvesOrTheirFrameInAnyEvent) {
    const script_program program("windows/collapse");
    ASSERT_TRUE(program);
    tests::user user;
    for (const std::string frame : {"overlapping", "docking"})
        for (const std::string way : {"closesheet", "destroysheet", "closeframe", "destroyframe"})
            for (const std::string event : {"constructor", "open", "activate", "deactivate", "size",
                                            "closequery", "close", "destructor", "focus", "left"}) {
                const std::string line = event + "/" + way + "/" + frame;
                SCOPED_TRACE(line);
                const auto use = [&] {
                    const HWND top = GetActiveWindow(), client = GetDlgItem(top, 2000);
                    for (int step = 0; step < 4 && IsWindow(client); ++step) {
                        SendMessageW(client, WM_MDINEXT, 0, 0);
                        if (IsWindow(top)) MoveWindow(top, 0, 0, 600 + 20 * step, 400, true);
                        user.wait();
                    }
                    if (IsWindow(top)) user.close(top);
                    if (IsWindow(top)) DestroyWindow(top);
                };
                user.then(use);
                const char* const arguments[] = {line.c_str()};
                FN_RunProgram(program.library().c_str(), 1, arguments);
                MsgWaitForMultipleObjects(0, nullptr, false, 1, QS_ALLINPUT);
                for (const auto& shown : gui::memory_screen::get()->windows())
                    ADD_FAILURE() << "is still open: " << testing::PrintToString(shown.title);
            }
}

TEST(Sheets, LeaveLettersToTheOneThatTheUserTypesIn) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        constexpr WPARAM timer_of_window = 241;
        const HWND desk = GetActiveWindow(), field = GetFocus();
        screen.pause = 60'000;
        user.type(u"An");
        SendMessageW(desk, WM_TIMER, timer_of_window, 0);
        EXPECT_TRUE(user.sees(u"Page 2"));
        user.type(u"n");
        EXPECT_EQ(tests::text_of(field), u"Ann");
        screen.pause = 0;
        user.wait_for([&] { return GetFocus() != field; });  // the new sheet gets it in a pause
        user.close(desk);
    });
    EXPECT_EQ(tests::run("windows/sheets"), 0);
}

TEST(Sheets, HearOfATextBeforeAnotherOneIsActive) {
    using way = void (*)(tests::user&, HWND sheet, HWND other);
    constexpr struct {
        const char *what, *kind;
        way act;
    } ways[] = {{"Ctrl+Tab", "windowdocking", [](tests::user& user, HWND, HWND) { user.press("Ctrl+Tab"); }},
                {"Ctrl+F4", "windowdocking", [](tests::user& user, HWND, HWND) { user.press("Ctrl+F4"); }},
                {"Ctrl+Tab", "windowmdi", [](tests::user& user, HWND, HWND) { user.press("Ctrl+Tab"); }},
                {"Ctrl+F4", "windowmdi", [](tests::user& user, HWND, HWND) { user.press("Ctrl+F4"); }},
                {"close button", "windowmdi",
                 [](tests::user& user, HWND sheet, HWND) {
                     RECT area{};
                     GetWindowRect(sheet, &area);
                     user.click(draw::point{area.right - 16, area.top + 14});
                 }},
                {"click", "windowmdi",
                 [](tests::user& user, HWND, HWND other) { user.click(GetDlgItem(other, 1001)); }}};
    for (const auto& [what, kind, act] : ways) {
        for (int number = 0; number < 5; ++number) {
            SCOPED_TRACE(std::string(what) + ", " + kind + ", field " + std::to_string(number));
            tests::user user;
            user.takes_first = [](const MSG& message) {
                const HWND client = GetDlgItem(GetAncestor(message.hwnd, GA_ROOT), 2000);
                return TranslateMDISysAccel(client, &message);
            };
            user.then([&user, number, go_on = act] {
                const HWND frame = GetActiveWindow(), client = GetDlgItem(frame, 2000);
                std::vector<HWND> sheets = gui::sheets_in(client);
                std::ranges::sort(sheets, {}, tests::text_of);
                const HWND other = sheets.at(0), sheet = sheets.at(1),
                           page = GetWindow(GetDlgItem(frame, 1000), GW_CHILD),
                           box = GetWindow(page, GW_CHILD);
                const HWND fields[] = {box, GetWindow(box, GW_HWNDNEXT), GetDlgItem(sheet, 1000),
                                       GetDlgItem(sheet, 1001), GetDlgItem(sheet, 1002)};
                SendMessageW(client, WM_MDITILE, 0, 0);
                user.click(GetDlgItem(sheet, 1000));
                user.click({fields[number], draw::point{8, 8}});
                const std::size_t before = tests::text_of(frame).size();
                user.type(u"7");
                go_on(user, sheet, other);
                EXPECT_EQ(tests::text_of(frame).substr(before), u"7:2 >1 ");
                user.close(frame);
            });
            EXPECT_EQ(tests::run("windows/jobs", {{"windowmdi", kind}}), 0);
        }
    }
}

TEST(Sheets, GoOnAsTheScriptOfATextWants) {
    const std::string told = "frame.note(what + \":\")";
    constexpr struct {
        const char* script;
        const char16_t *first, *second;  // after one Ctrl+Tab, and after two
    } cases[] = {{"customer.SetFocus()", u"7:2 ", u"7:2 >1 "},
                 {"frame.one.customer.SetFocus()", u"7:2 >1 ", u"7:2 >1 >2 "},
                 {"MessageBox(\"Jobs\", \"Noted\")", u"7:2 >2 >1 ", u"7:2 >2 >1 >2 "},
                 {"Close(this)", u"7:2 >1 ", u"7:2 >1 "},
                 {"Close(frame.one)", u"7:2 ", u"7:2 "},
                 {"Close(frame)", nullptr, nullptr}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.script);
        tests::user user;
        user.takes_first = [](const MSG& message) {
            const HWND client = GetDlgItem(GetAncestor(message.hwnd, GA_ROOT), 2000);
            return TranslateMDISysAccel(client, &message);
        };
        user.then([&] {
            const HWND frame = GetActiveWindow();
            user.click(GetDlgItem(user.find(u"Job 2"), 1000));
            const std::size_t before = tests::text_of(frame).size();
            user.type(u"7");
            if (std::string_view(each.script).starts_with("Message")) user.then([&] { user.press("Enter"); });
            for (const char16_t* const expected : {each.first, each.second}) {
                user.press("Ctrl+Tab");
                EXPECT_EQ(IsWindow(frame), expected != nullptr);
                if (!expected) return;
                EXPECT_EQ(tests::text_of(frame).substr(before), expected);
                const HWND active =
                    reinterpret_cast<HWND>(SendMessageW(GetDlgItem(frame, 2000), WM_MDIGETACTIVE, 0, 0));
                EXPECT_TRUE(IsChild(active, GetFocus()));
                EXPECT_EQ(gui::sheets_in(GetDlgItem(frame, 2000)).front(), active);
            }
            user.close(frame);
        });
        EXPECT_EQ(tests::run("windows/jobs", {{told, told + "\n    " + each.script}}), 0);
    }
}
