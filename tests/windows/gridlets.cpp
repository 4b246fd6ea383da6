// Gridlets in windows: by keyboard, by pointer, and with scripts that take them away.
#include "editor.h"
#include "embed/heldobject.h"
#include "folders.h"
#include "gui/accessible.h"
#include "gui/clipboard.h"
#include "gui/controls/button/button.h"
#include "gui/controls/scrolling.h"
#include "gui/user.h"
#include "postgres.h"
#include "run.h"
#include "win/sync.h"

#include <fstream>
#include <sstream>

namespace {

void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/gridlet-" + name + ".png");
}

}  // namespace

TEST(Gridlets, AreEditedByKeyAndPointer) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Orders");
        // Returns the events of the Gridlet since the last call.
        const auto told = [&] {
            const std::u16string all = tests::text_of(GetDlgItem(window, 1001));
            user.click(u"Save");
            return all;
        };
        const auto row = [](int number) { return 32 + 22 * number; };
        show(user, "first");
        user.press("Tab");
        user.type(u"E");
        user.close(user.find(u"Aside"));
        user.type(u"ve");
        user.press("Enter");
        EXPECT_EQ(told(), u"row1 customer1=Eve row2 ");

        // The user fills an item of each kind by keys alone, and Escape brings back an old text.
        user.press("Shift+Tab Ctrl+Home Home Tab Tab F2");
        show(user, "date");
        user.type(u"20260317");
        user.press("Tab");
        user.type(u"5");
        user.press("Tab");
        user.type(u"p");
        show(user, "list");
        user.press("Tab Space Tab Space Tab F2");
        show(user, "mask");
        user.press("Escape");
        EXPECT_EQ(told(),
                  u"accepted1 changed1 row1 ordered1=2026-03-17 amount1=5 state1=p urgent1=1 way1=s ");

        // After one click, typing replaces the text, as after a step by keys; a second click sets the caret.
        user.click({window, {290, row(3)}});
        user.type(u"31.12.2025");
        EXPECT_EQ(tests::text_of(GetFocus()), u"2025-12-31");
        user.press("Escape");
        user.click({window, {120, row(3)}});
        user.type(u"Lea");
        user.click({window, {67, row(3)}});
        user.type(u"O");
        EXPECT_EQ(tests::text_of(GetFocus()), u"OLea");
        user.press("Escape");
        user.double_click({window, {120, row(2)}});
        user.type(u"Mia");
        EXPECT_EQ(tests::text_of(GetFocus()), u"Mia") << "a double click marks the word";
        user.press("Escape");

        // A refused text stays, and a message tells why, unless the script itself refuses it.
        user.click({window, {380, row(2)}});
        user.press("Ctrl+A");
        user.type(u"-1");
        user.press("Down");
        show(user, "refused");
        user.press("Escape Escape Home Right Right F2 Ctrl+A");
        user.type(u"33");
        user.press("F9");
        show(user, "date-refused");
        user.click(u"Save");
        EXPECT_TRUE(user.sees(u"accepted-1 changed2 "));
        user.close(window);
        EXPECT_TRUE(IsWindow(window));
        for (const char* keys : {"Escape Ctrl+Tab", "Shift+Tab F6"}) {
            user.press(keys);
            EXPECT_EQ(GetFocus(), user.find(u"Save")) << keys;
        }
        user.press("Shift+Tab Ctrl+End Home Right");
        user.type(u"Zoe");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/ledger"), 2) << "what was typed last counts when the window closes";
}

TEST(Gridlets, GetAScrollBarForRowsOfAChosenFile) {
    const temporary_folder folder;
    std::ofstream file(folder.path() / "rows.csv");
    for (int i = 0; i < 100; ++i) file << "7\n";
    file.close();
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Bills"), rows = GetDlgItem(window, 1000);
        EXPECT_EQ(gui::room_of_bars(rows).width, 0);
        user.then([&] {
            user.type((folder.path() / "rows.csv").u16string());
            user.press("Enter");
        });
        user.click(u"File");
        EXPECT_TRUE(user.sees(u"100"));
        EXPECT_GT(gui::room_of_bars(rows).width, 0);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/copying"), 0);
}

TEST(Gridlets, ShowOnTheirPageWhyAWindowStays) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Cards");
        user.click({window, {30, 62}});
        user.press("Ctrl+A Delete");
        user.click({window, {80, 12}});  // the title of the other page
        EXPECT_TRUE(user.sees(u"Other"));
        user.close(window);
        EXPECT_TRUE(IsWindow(window));
        EXPECT_FALSE(user.sees(u"Other"));
        show(user, "page");
        user.press("Escape Escape");
        user.close(window);
        EXPECT_FALSE(IsWindow(window));
    });
    tests::run("windows/cards");
}

TEST(Gridlets, TellOnceOfADateThatIsWrittenInFullLater) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Orders");
        user.press("Tab");
        user.close(user.find(u"Aside"));
        user.press("Right");
        user.type(u"26-3-5");
        user.press("F9 F6");
        EXPECT_TRUE(user.sees(u"row1 ordered1=2026-03-05 accepted1 left "));
        user.close(window);
    });
    tests::run("windows/ledger");
}

TEST(Gridlets, AreReadCellByCell) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Orders");
        user.press("Tab");
        user.close(user.find(u"Aside"));
        const HWND view = GetFocus();
        // Returns what a screen reader says of the current item.
        const auto said = [&] {
            const gui::accessible table = gui::ask_window(view);
            const gui::accessible cell = gui::ask_window(view, table.current);
            const auto place = gui::accessible_cell::of(table.current, table.columns.size());
            const gui::accessible heading = gui::ask_window(view, place.column);
            EXPECT_EQ(heading.name, table.columns.at(static_cast<std::size_t>(place.column) - 1));
            EXPECT_TRUE(cell.focused);
            return heading.name + u" " + std::u16string(1, static_cast<char16_t>(u'0' + place.row)) + u": " +
                   cell.name +
                   (!cell.checkable ? u""
                    : cell.checked  ? u"ticked"
                                    : u"not ticked");
        };
        EXPECT_EQ(said(), u"Customer 1: Ada");
        user.press("Down Right Right");
        EXPECT_EQ(said(), u"Amount 2: 1,999.00");
        user.press("F2");
        EXPECT_EQ(gui::ask_window(GetFocus()).name, u"Amount");
        user.press("Ctrl+A");
        user.type(u"-1");
        user.press("Down");
        EXPECT_FALSE(gui::ask_window(GetFocus()).description.empty()) << "why it is refused";
        user.press("Escape Escape Right Right");
        EXPECT_EQ(said(), u"Urgent 2: ticked");
        const int box = gui::ask_window(view).current;
        user.press("Up Home");
        SendMessageW(view, BM_CLICK, static_cast<WPARAM>(box), 0);
        EXPECT_EQ(said(), u"Urgent 2: not ticked");
        user.press("Ctrl+Tab");
        user.close(window);
    });
    tests::run("windows/ledger");
}

TEST(Gridlets, TickBoxesToTheValuesThatTheyName) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Boxes");
        user.press("Home");
        for (int column = 0; column < 6; ++column) user.press("Space Space Space Right");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1001)), u"y,,y, y,n,y, 1,0,1, 5,0,5, 0,1,0, 1,0,1, ");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/boxes"), 0);
}

// The user types from paper without looking at the screen. The keys behind a refused text are dropped until a
// pause, in which the user can see why the text has stayed.
TEST(Gridlets, TakeNoKeysForARefusedTextBeforeAPause) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        const HWND window = user.find(u"Address");
        const auto type = [&](std::u16string_view text) {
            for (const char16_t letter : text) {
                win::set_tick_count(GetTickCount() + 100);
                letter == u'\t' ? user.press("Tab") : user.type({&letter, 1});
            }
        };
        pause = 500;
        type(u"6900\t0478112233\t");
        EXPECT_EQ(tests::text_of(GetFocus()), u"6900");
        win::set_tick_count(GetTickCount() + 600);
        type(u"1\t0478112233\t");
        EXPECT_EQ(tests::text_of(GetFocus()), u"1") << "typing replaces the refused text";
        // A button whose script has the text accepted leads back to it, so that letters press no other
        // button.
        for (const char* const key : {"Alt+A", "Alt+U", "Alt+F"}) {
            win::set_tick_count(GetTickCount() + 600);
            type(u"6900");
            user.press(key);
            type(u"d");
            EXPECT_EQ(tests::text_of(GetFocus()), u"6900") << key;
        }
        win::set_tick_count(GetTickCount() + 600);
        type(u"69001\t0478112233\t");
        EXPECT_EQ(tests::text_of(GetFocus()), u"69001 0478112233");
        pause = 0;
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/address"), 0);
}

TEST(Gridlets, OfferTheRowsOfAnother) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Bills");
        // Returns the events since the last call.
        auto told = [&, seen = std::size_t{0}]() mutable {
            const std::u16string all = tests::text_of(GetDlgItem(window, 1001));
            return all.substr(std::exchange(seen, all.size()));
        };
        user.press("Alt+Down");  // the first item that can be changed
        show(user, "offered");
        user.press("Down Up Up Enter");
        EXPECT_EQ(told(), u"open 200 closed client1=167 ");

        // Typed letters are searched in the names. Tab takes the row that was found, Escape takes none.
        user.press("Down");
        user.type(u"cleo 9");
        show(user, "found");
        user.press("Tab");
        EXPECT_EQ(told(), u"open 200 closed client2=9 ");
        user.press("Left F4 End Escape Escape");
        EXPECT_EQ(told(), u"open 200 closed ");

        // A name that the list doesn't have is refused with a message, and the user stays in the item.
        user.press("F4");
        user.type(u"zed");
        user.press("Tab");
        show(user, "missed-client");
        EXPECT_EQ(told(), u"open 200 closed Client has nothing that begins with zed ");
        user.press("Escape");

        // The user scrolls the list and clicks on a row. A click beside the list changes nothing.
        user.click({window, {100, 80}});  // chooses the row, then opens its list
        user.click({window, {100, 80}});
        user.click({window, {414, 280}});
        user.wheel({window, {200, 180}}, -1);
        show(user, "scrolled");
        user.click({window, {100, 180}});
        EXPECT_EQ(told(), u"open 200 closed client3=82 ");
        user.click({window, {100, 80}});
        user.click({window, {480, 250}});
        show(user, "closed");
        EXPECT_EQ(told(), u"open 200 closed ");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/offers"), 0);
}

TEST(Gridlets, LeaveTheUserWhereEachStepLeads) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Tasks");
        auto told = [&, seen = std::size_t{0}]() mutable {
            const std::u16string all = tests::text_of(GetDlgItem(window, 1001));
            return all.substr(std::exchange(seen, all.size()));
        };
        const auto item = [&](int x, int row) { return tests::spot{window, {x, 23 + 22 * row}}; };
        constexpr int title = 110, state = 240;
        show(user, "tasks");
        EXPECT_EQ(told(), u"retrieved row1 ") << "the first row has become the current one";

        // The first click only chooses the row: an open list would cover the next rows.
        user.click(item(state, 3));
        user.click(item(state, 4));
        EXPECT_EQ(told(), u"row3 row4 ");
        user.click(item(state + 20, 4));  // too far away for a double click
        user.press("Down Enter");
        EXPECT_EQ(told(), u"state=d ");

        // Ctrl+C copies the text that is shown: that of an item, or of the marked rows.
        user.press("Ctrl+Home Left Ctrl+C");
        EXPECT_EQ(gui::text_on_clipboard(), u"Paint");
        told();

        user.double_click(item(title, 2));
        user.type(u"note");
        const HWND aside = user.find(u"Aside");
        EXPECT_EQ(tests::text_of(GetWindow(aside, GW_CHILD)), u"note");
        user.close(aside);
        user.press("Escape Ctrl+C");  // Escape closes the item
        EXPECT_EQ(gui::text_on_clipboard(), u"2\tPlant\tdone\t123456789012.50\r\n");
        told();

        // In a row that the user has worked on, the items that were not typed are checked, too.
        // The user goes on in the refused item.
        user.click(u"New");
        user.click(item(state, 5));
        user.press("Down Enter");
        user.click(u"Save");
        show(user, "incomplete");
        EXPECT_EQ(told(), u"row5 state=o Title must have a value ");
        user.type(u"Mend");
        user.click(u"Save");
        EXPECT_EQ(told(), u"title=Mend No cost is below 0. ");
        user.type(u"3");
        user.click(u"Save");
        EXPECT_EQ(told(), u"cost=3 saved ");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/worklist"), 0);
}

TEST(Gridlets, KeepTheInvoicesOfTheExample) {
    const temporary_folder folder;
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    tests::user user;
    for (const int start : {1, 2}) {
        user.then([&] {
            const HWND window = user.find(u"Invoices");
            show(user, start == 1 ? "invoices" : "more-invoices");
            user.click(u"New invoice");
            user.press("F4 Down Enter Tab");  // the first customer; the Gridlet fills the list by itself
            user.type(u"Lamp");
            user.press("Tab");
            user.type(u"0");
            user.press("Alt+S");
            show(user, "not-sold");
            user.type(u"3");  // typed behind the 0
            user.press("Tab");
            user.type(u"9.5");
            user.press("Alt+S");
            user.close(window);
            EXPECT_FALSE(IsWindow(window)) << "all is saved, so no question is asked";
        });
        EXPECT_EQ(tests::run(source_folder("/examples/billing")), 0);
    }
    std::filesystem::current_path(before);
}

TEST(Gridlets, LoseTheirRowsAndWindowsInAnyEvent) {
    tests::user user;
    int steps = 0;
    std::function<void()> use = [&] {
        if (!user.sees(u"Victim")) {
            if (!user.sees(u"OK")) return;
            show(user, "missed");  // the message names the events that never came
            return user.press("Enter");
        }
        if (++steps < 1000) user.then(use);
        const HWND window = user.find(u"Victim");
        const std::function<void()> tries[] = {
            [&] { user.press("Right Down"); },
            [&] { user.type(u"x"); },
            [&] { user.press("Tab Enter"); },
            [&] {
                user.click({window, {100, 60}});
            },
            [&] {
                user.double_click({window, {60, 80}});
            },
            [&] { user.type(u"x"); },
            [&] { user.press("Up Escape Left"); },
            // Opens a list of values, or one from another Gridlet.
            [&] {
                user.click({window, {steps % 2 ? 480 : 830, 60}});
            },
            [&] { user.press(steps % 2 ? "Down Enter" : "Down Tab"); },
            [&] { user.press("Escape Home"); },
            [&] { user.type(u"x"); },
            [&] { user.press("Enter"); },
            [&] { user.press("Escape Ctrl+End"); },
            [&] { user.press("End Right Tab Tab"); },
            [&] {
                user.resize(window, {500, 200});
            },
            [&] { user.press("Escape Escape Ctrl+Home Up"); },
            [&] { user.press("Ctrl+End Down"); },
            [&] { user.press("Ctrl+Home Home Shift+Tab"); },
            [&] {
                user.click({window, {10, 12}});  // the sign of a group, its button, and the group itself
            },
            [&] {
                user.click({window, {10, 12}});
            },
            [&] {
                user.click({window, {130, 12}});
            },
            [&] {
                user.click({window, {300, 12}});
            },
            [&] {
                user.right_click({window, {60, 80}});
            },
            [&] {
                user.right_click({window, {60, 80}});
            },
            [&] {
                user.hold({window, {114, 168}});  // on "Carried", but not where the last click was
                user.point_at({window, {60, 80}});
                user.point_at({window, {70, 80}});
                user.point_at({window, {300, 190}});
                user.let_go();
            },
            [&] {
                user.drag(u"Carried", {window, {60, 80}});
            },
            [&] { user.click(u"Other"); },
            [&] { user.close(window); },
        };
        for (const auto& each : tries)
            if (IsWindow(window)) each();
    };
    user.then(use);
    EXPECT_EQ(tests::run("windows/fadinggridlet"), 477477);
    MsgWaitForMultipleObjects(0, nullptr, false, 1, QS_ALLINPUT);  // runs the user's last step
}

TEST(Gridlets, OpenDocumentsByKeysAndDoubleClicks) {
    tests::home_with_editor();
    const temporary_folder folder;
    write_file(folder.path() / "note.ole",
               *embed::write_stored(*embed::folder_of({u"note.txt", "Ada"}), embed::stored_form::folder));
    const auto stored = [&] {
        std::ostringstream bytes;
        bytes << std::ifstream(folder.path() / "stored.ole").rdbuf();
        embed::stored_form form{};
        const embed::folder found = embed::read_stored(bytes.str(), form);
        return found ? embed::file_in(*found)->bytes : "none";
    };
    for (const bool by_key : {true, false}) {
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Contracts");
            show(user, "documents");
            user.click({window, {60, 35}});
            if (by_key) {
                user.press("Escape End Shift+Tab Tab");
                const gui::accessible table = gui::ask_window(GetFocus());
                EXPECT_EQ(gui::ask_window(GetFocus(), table.current).action, u"open");
                user.press("F2");
            } else {
                user.double_click({window, {247, 35}});
            }
            const auto is_written = [&] {
                user.click(u"Save");
                return stored() == "Ada and more!";
            };
            user.wait_for(is_written);
            EXPECT_EQ(stored(), "Ada and more!");
            show(user, "documents-opened");
            user.close(window);
        });
        EXPECT_EQ(tests::run("windows/contracts", {{"@CONNECTION@", connection_lines({u":memory:"})},
                                                   {"@FOLDER@", folder.path().string()}}),
                  0);
        std::filesystem::remove(folder.path() / "stored.ole");
    }
}
