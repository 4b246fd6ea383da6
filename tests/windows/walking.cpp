// The user walks through the rows of a Gridlet and types, while timers refresh, sort and filter them. The
// text is for the item that the latest key or click led to.
#include <cstring>
#include <map>
#include <random>

#include "gui/accessible.h"
#include "gui/user.h"
#include "run.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { rows = 1000, order, told, others, amount };

class walker {
  public:
    explicit walker(tests::user& user) : user_(user), window_(user.find(u"Walking")) {
        user.takes_first = app::take_shortcut;
    }

    HWND window() const { return window_; }
    HWND at(int id) const { return GetDlgItem(window_, id); }
    bool is_here() const { return GetFocus() == at(rows) || IsChild(at(rows), GetFocus()); }
    // Makes the program do something by itself, as a timer would.
    void happens(std::u16string_view what) {
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
    }
    // The program does something while the user clicks on a row that is still seen in its old place.
    void happens_at_click(std::u16string_view what, draw::point place) {
        POINT seen{place.x, place.y};
        ClientToScreen(at(rows), &seen);
        gui::memory_screen& screen = *gui::memory_screen::get();
        screen.move({seen.x, seen.y});
        screen.press(1);
        screen.release(1);
        happens(what);
    }
    std::u16string tell(std::u16string_view what) {
        happens(what);
        return tests::text_of(at(told));
    }
    // Goes to the third row, whose record is 3.
    void begin(std::string_view keys = "Home Right") {
        SetFocus(at(order));
        happens(u"begin");
        SetFocus(at(rows));
        user_.press("Ctrl+Home Down Down");
        user_.press(keys);
    }
    // Types the price 77, and returns the record that has it then; 0 for none.
    int type_price() {
        user_.type(u"77");
        user_.press("Tab");
        const std::u16string all = tell(u"stored");
        const std::size_t found = all.find(u" 77.00 ");
        return found == std::u16string::npos ? 0 : all[found - 1] - u'0';
    }

  private:
    tests::user& user_;
    HWND window_;
};

}  // namespace

TEST(Walking, LeadsToTheRowWhoseItemIsTyped) {
    constexpr struct {
        const char16_t* what;
        int record;
        const char* key = "";
    } cases[] = {{u"retrieve", 3},
                 {u"refresh", 3},
                 {u"others add", 3},
                 {u"by price", 3},
                 {u"without 3", 3},
                 {u"others few", 3},
                 {u"first", 3},
                 {u"others delete", 0},
                 {u"delete 3", 0},
                 // The key leads to the row that stands there now.
                 {u"by price", 2, "Down"},
                 {u"by price", 4, "Up"},
                 {u"by price", 1, "PageDown"},
                 {u"delete 4", 5, "Down"},
                 {u"others delete 4", 5, "Down"},
                 {u"delete 2", 1, "Up"},
                 {u"others delete", 1, "Down"},
                 {u"delete 3", 2, "Up"},
                 {u"delete 3", 4, "Escape"}};
    tests::user user;
    user.then([&] {
        walker at(user);
        for (const auto& [what, record, key] : cases) {
            at.begin();
            at.happens(what);
            user.press(key);
            EXPECT_EQ(at.type_price(), record) << win::to_utf8(what) << " " << key;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// A number is replaced, not continued, when Down finds no further row, and when the user has given it up by
// retrieving the rows. A text is continued.
TEST(Walking, BeginsNumbersAnew) {
    tests::user user;
    user.then([&] {
        walker at(user);
        for (const char* const keys : {"Ctrl+End Home Right 4 Down", "Ctrl+Home Home Right 4 Up", "4 F8"}) {
            at.begin();
            user.press(keys);
            EXPECT_NE(at.type_price(), 0) << keys;
        }
        at.begin("Home Right Right");
        user.press("N E W F8 S Tab");
        EXPECT_NE(at.tell(u"stored").find(u" notes "), std::u16string::npos);
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// In a form, Down leads to the next field, and to no other record.
TEST(Walking, ChangesNoOtherRecordInAForm) {
    tests::user user;
    user.then([&] {
        walker at(user);
        at.happens(u"form");
        for (const char* const keys : {"Tab", "Down", "Down Down"}) {
            at.begin();
            user.press("Ctrl+Home PageDown PageDown Home");
            user.press("7");
            at.happens(u"delete 3");
            user.press(keys);
            user.type(u"5/3/27");
            user.press("Enter");
            EXPECT_EQ(at.tell(u"stored").find(u"2027"), std::u16string::npos) << keys;
            user.press("Escape Escape");
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

TEST(Walking, ChangesNothingInAClosedGroup) {
    tests::user user;
    user.then([&] {
        walker at(user);
        for (const char* const keys : {"Delete", "Backspace", "Ctrl+X", "N E W Enter", "F2 N Enter"}) {
            at.happens(u"tree");
            SetFocus(at.at(rows));
            user.press("Ctrl+Home Home Left End");  // closes the group
            user.press(keys);
            EXPECT_EQ(at.tell(u"notes"), u"one two three ") << keys;
        }
        at.happens(u"tree");
        user.press("Ctrl+Home End Delete");
        EXPECT_EQ(at.tell(u"notes"), u" two three ");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

TEST(Walking, FollowsCommandsOfTheUser) {
    constexpr struct {
        const char *steps, *command;
        int record;
    } cases[] = {{"Home Right", "F5", 2}, {"Home Right", "Ctrl+F", 1}, {"Ctrl+Home Home Right", "Ctrl+N", 0}};
    tests::user user;
    user.then([&] {
        walker at(user);
        for (const auto& [steps, command, record] : cases) {
            at.begin(steps);
            user.press(command);
            EXPECT_EQ(at.type_price(), record) << command;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// Enter goes down whether or not something was typed.
TEST(Walking, GoesDownByEnterFromEachKindOfItem) {
    tests::user user;
    user.then([&] {
        walker at(user);
        const auto here_after = [&](const char* keys) {
            at.begin("Home");
            user.press(keys);
            return at.tell(u"here");
        };
        constexpr std::pair<const char*, std::u16string_view> cases[] = {
            {"Enter", u"4 1"},          {"Right Enter", u"4 2"},      {"Right Enter Enter", u"5 2"},
            {"Right F2 Enter", u"4 2"}, {"End Left Enter", u"4 4"},   {"End Enter", u"4 5"},
            {"End F4 Enter", u"3 5"},   {"End F4 End Enter", u"3 5"}, {"End F4 End Enter Enter", u"4 5"},
            {"Ctrl+End Enter", u"6 1"}};
        for (const auto& [keys, here] : cases) EXPECT_EQ(here_after(keys), here) << keys;

        at.happens(u"steps");  // a script of the window goes down instead
        EXPECT_EQ(here_after("Enter"), u"4 1");
        at.happens(u"steps");
        at.happens(u"button");
        user.press("Enter");
        EXPECT_EQ(tests::text_of(at.at(told)), u"done");
        EXPECT_EQ(here_after("Enter"), u"3 1");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// Tab leads from another control to the first item of the row, wherever the user was in the row before: so
// the same keys write into the same items.
TEST(Walking, BeginsByTabAtTheFirstItem) {
    tests::user user;
    user.then([&] {
        walker at(user);
        const auto here_after = [&](const char* left_at, int from, const char16_t* what, const char* key) {
            at.begin(left_at);
            SetFocus(at.at(from));
            if (*what) at.happens(what);
            SetFocus(at.at(from));
            *key ? user.press(key) : static_cast<void>(SetFocus(at.at(rows)));
            return at.tell(u"here");
        };
        for (const char* const left_at : {"Home", "Home Right", "Home Right F2", "End"}) {
            EXPECT_EQ(here_after(left_at, amount, u"", "Tab"), u"3 1") << left_at;
            EXPECT_EQ(here_after(left_at, order, u"", "Shift+Tab"), u"3 5") << left_at;
            EXPECT_EQ(here_after(left_at, amount, u"note", "Tab"), u"3 3") << left_at;
        }
        EXPECT_EQ(here_after("Home Right", amount, u"", ""), u"3 2");
        EXPECT_EQ(here_after("Home Right Right", amount, u"note", "Tab"), u"3 3");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// In a form rows have several lines, and some of these are only to be read.
TEST(Walking, LeadsToWhatCanBeTyped) {
    tests::user user;
    user.then([&] {
        walker at(user);
        const auto stored_after = [&](const char* way, const char* erase) {
            at.begin(way);
            user.press(erase);
            user.press("Tab");
            return at.tell(u"stored");
        };
        for (const char* const way : {"Home Right", "End Left", "End"}) {
            EXPECT_NE(stored_after(way, "Backspace"), stored_after(way, "Home")) << way;
            EXPECT_EQ(stored_after(way, "Backspace"), stored_after(way, "Delete")) << way;
        }
        at.happens(u"form");
        constexpr std::pair<const char*, std::u16string_view> cases[] = {
            {"Home", u"1 2"},       {"End", u"1 4"},
            {"Home Enter", u"2 2"}, {"Home F2 Enter Enter", u"3 2"},
            {"End Enter", u"2 4"},  {"Home Ctrl+End Enter", u"6 4"},
            {"Down Down", u"1 4"},  {"Home Ctrl+End Enter Enter", u"6 4"}};
        for (const auto& [keys, here] : cases) {
            at.begin("Ctrl+Home Home");
            user.press(keys);
            EXPECT_EQ(at.tell(u"here"), here) << keys;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// A timer must not lead a user away who types on without a pause.
TEST(Walking, GoesNowhereWithATimer) {
    tests::user user;
    user.then([&] {
        walker at(user);
        for (const char16_t* const what : {u"first", u"note"})
            for (const bool has_begun : {false, true}) {
                at.begin();
                gui::memory_screen::get()->pause = 500;
                if (has_begun) user.type(u"7");
                at.happens(what);
                user.type(has_begun ? u"7" : u"77");
                user.press("Tab");
                gui::memory_screen::get()->pause = 0;
                EXPECT_NE(at.tell(u"stored").find(u"3 77.00 note"), std::u16string::npos)
                    << win::to_utf8(what) << has_begun;
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// The script of `rowchange` retrieves the rows. It runs again for the row that is current then, and may
// retrieve them again.
TEST(Walking, GoesOnWhereEachStepRetrievesTheRows) {
    tests::user user;
    user.then([&] {
        walker at(user);
        at.begin();
        at.happens(u"reloads");
        user.press("Down");
        EXPECT_EQ(at.type_price(), 4);
        at.happens(u"retrieve");
        EXPECT_EQ(at.tell(u"here"), u"4 3");
        at.happens(u"reloads");

        at.happens(u"leads");
        gui::memory_screen::get()->pause = 500;
        user.press("Right Left");
        EXPECT_EQ(at.tell(u"here"), u"4 3");
        at.happens(u"first");
        EXPECT_EQ(at.tell(u"here"), u"4 3");
        gui::memory_screen::get()->pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// A timer saves and retrieves the rows while the user types the price of a new row. Saving fails, since the
// row lacks other values, and the user must stay in the price.
TEST(Walking, GoesOnInARowThatCannotBeSavedYet) {
    tests::user user;
    user.then([&] {
        walker at(user);
        at.begin();
        at.happens(u"insert");
        user.press("Ctrl+Home Home Right");
        for (const char16_t* const letter : {u"1", u"2", u".", u"5"}) {
            user.type(letter);
            at.happens(u"retrieve");
        }
        user.press("Tab");
        EXPECT_EQ(at.tell(u"price"), u"12.50");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// A timer changes the rows right before the click. The click is for the row that the user saw there, and for
// none when that has gone.
TEST(Walking, ClicksOnTheRowThatTheUserSees) {
    constexpr struct {
        const char16_t* what;
        int record;
    } cases[] = {{u"retrieve", 4},        {u"refresh", 4},   {u"others add", 4}, {u"by price", 4},
                 {u"by note", 4},         {u"without 3", 4}, {u"few", 4},        {u"others few", 0},
                 {u"others delete", 4},   {u"delete 3", 4},  {u"insert", 4},     {u"resets", 4},
                 {u"others delete 4", 0}, {u"delete 4", 0}};
    tests::user user;
    user.then([&] {
        walker at(user);
        for (const char* const before : {"", "Home Right", "Home Right F2", "Ctrl+End"})
            for (const auto& [what, record] : cases) {
                at.begin(before);
                if (!*before) {
                    SetFocus(at.at(order));
                    at.happens(u"begin");
                }
                win::set_tick_count(GetTickCount() + 5000);
                at.happens_at_click(what, {60, 92});
                EXPECT_EQ(at.type_price(), record) << win::to_utf8(what) << " " << before;
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// The first click chooses the row alone.
TEST(Walking, ChoosesFromAListForTheRowThatWasClicked) {
    tests::user user;
    user.then([&] {
        walker at(user);
        for (const char16_t* const what :
             {u"retrieve", u"refresh", u"others add", u"by note", u"without 3"}) {
            at.begin("Ctrl+Home");
            user.click({at.at(rows), {310, 73}});
            EXPECT_EQ(at.tell(u"here"), u"3 5");
            at.happens(what);
            user.press("F4 End Enter");
            EXPECT_NE(at.tell(u"stored").find(u"3 3.00 note 2026-01-05 l"), std::u16string::npos)
                << win::to_utf8(what);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

namespace {

struct text {
    int column;
    const char16_t *typed, *stored;
};
constexpr text texts[] = {{2, u"12.50", u"12.50"},
                          {2, u"7", u"7.00"},
                          {3, u"a long note", u"a long note"},
                          {3, u"x", u"x"},
                          {4, u"2027-03-05", u"2027-03-05"},
                          {5, u"late", u"l"}};
constexpr const char* steps[] = {"",   "",     "",     "",      "Tab",  "Shift+Tab", "Enter",
                                 "Up", "Down", "Left", "Right", "Home", "End"};
constexpr const char16_t* happenings[] = {u"retrieve", u"refresh", u"others add", u"by price",
                                          u"by note",  u"few",     u"others few", u"without 3",
                                          u"all",      u"insert",  u"first",      u"note"};

// A step of the user, and what happens after it and after each letter. `typed` is for one column alone.
struct move {
    const char* step;  // "" for a click
    draw::point place;
    const text* typed;
    std::vector<std::vector<const char16_t*>> happens;
};

std::vector<move> any_walk(std::mt19937& random) {
    std::vector<move> made(20);
    for (move& each : made) {
        each = {steps[random() % std::size(steps)],
                {static_cast<int>(random() % 360), static_cast<int>(random() % 160)},
                &texts[random() % std::size(texts)],
                {}};
        each.happens.resize(std::u16string_view(each.typed->typed).size() + 1);
        for (auto& some : each.happens)
            for (auto count = random() % 3; count; --count)
                some.push_back(happenings[random() % std::size(happenings)]);
    }
    return made;
}

struct result {
    std::u16string stored, expected, told;
};

result take(walker& at, tests::user& user, const std::vector<move>& walk) {
    std::map<std::pair<int, int>, std::u16string> model;
    for (int id = 1; id <= 6; ++id) {
        const std::u16string number(1, static_cast<char16_t>(u'0' + id));
        const std::u16string items[] = {number, number + u".00", u"note", u"2026-01-05", u"o"};
        for (int column = 1; column <= 5; ++column) model[{id, column}] = items[column - 1];
    }
    result found;
    const auto happens = [&](const std::vector<const char16_t*>& all) {
        for (const std::u16string_view each : all) {
            found.told.append(u"[").append(each).append(u"] ");
            at.happens(each);
        }
    };
    at.begin();
    for (const move& each : walk) {
        found.told.append(each.step, each.step + std::strlen(each.step)).append(u" ");
        if (!at.is_here()) SetFocus(at.at(rows));  // the last Tab has led out of it
        const std::u16string before = *each.step ? u"" : at.tell(u"here");
        if (*each.step)
            user.press(each.step);
        else
            user.click({at.at(rows), each.place});
        const std::u16string here = at.is_here() ? at.tell(u"here") : u"";
        // A row that others have deleted goes with the next retrieval, and a second click sets the caret.
        const bool has_gone = gui::ask_window(at.at(rows)).description.find(u"has gone") != here.npos;
        const bool can_type = here.size() == 3 && here != before && !has_gone;
        if (can_type) happens(each.happens[0]);
        if (!can_type || here[2] != u'0' + each.typed->column) {
            if (!*each.step) user.press("Escape Escape");  // the click may have opened a list
            continue;
        }
        found.told.append(u"(").append(here).append(u") ");
        for (std::size_t i = 1; i < each.happens.size(); ++i) {
            const std::u16string_view letter(&each.typed->typed[i - 1], 1);
            found.told.append(letter).append(u" ");
            user.type(letter);
            happens(each.happens[i]);
        }
        user.press("Tab");
        model[{here[0] - u'0', each.typed->column}] = each.typed->stored;
    }
    for (const auto& [item, stored] : model) found.expected += stored + u" ";
    found.stored = at.tell(u"stored");
    return found;
}

}  // namespace

TEST(Walking, StoresWhatIsTypedOnTheWay) {
    std::mt19937 random(1);
    tests::user user;
    user.then([&] {
        walker at(user);
        gui::memory_screen::get()->pause = 500;  // the user makes no pauses, so no timer leads away
        for (int turn = 0; turn < 100; ++turn) {
            const result found = take(at, user, any_walk(random));
            EXPECT_EQ(found.stored, found.expected) << win::to_utf8(found.told);
        }
        gui::memory_screen::get()->pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// The new row lacks values until the user has typed all of it, so no timer can save it before.
TEST(Walking, GoesOnInANewRow) {
    constexpr const char16_t* all[] = {u"retrieve", u"refresh", u"others add", u"by price",
                                       u"by note",  u"few",     u"others few", u"all",
                                       u"resets",   u"save",    u"insert"};
    // The first three retrieve the rows, which removes a new row that is still empty.
    constexpr std::size_t begun = 3;
    std::mt19937 random(1);
    tests::user user;
    user.then([&] {
        walker at(user);
        for (int turn = 0; turn < 100; ++turn) {
            std::u16string told;
            const auto happens = [&](std::span<const char16_t* const> some) {
                for (auto count = random() % 3; count; --count) {
                    const std::u16string_view what = some[random() % some.size()];
                    told.append(u"[").append(what).append(u"] ");
                    at.happens(what);
                }
            };
            at.begin();
            const std::u16string before = at.tell(u"stored");
            if (random() % 2) SetFocus(at.at(amount));
            user.press("F7");
            happens(std::span(all).subspan(begun, 5));
            for (const char16_t letter : std::u16string_view(u"12.50\ta note\t2027-03-05\tlate\t")) {
                told += letter;
                if (letter == u'\t')
                    user.press("Tab");
                else
                    user.type({&letter, 1});
                happens(all);
            }
            at.happens(u"save");
            EXPECT_EQ(at.tell(u"stored"), before + u"7 12.50 a note 2027-03-05 l ") << win::to_utf8(told);
        }
        at.begin();
        user.press("F7 F5");  // the user's own command retrieves, which removes the new row
        EXPECT_EQ(at.tell(u"here"), u"6 2");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

// A timer shows another order. Its lines must get nothing of what is typed for the old ones.
TEST(Walking, StoresNothingInOtherLinesWhenItsOwnHaveGone) {
    enum : int { lines = 1000, orders, order, told };
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Details");
        const auto happens = [&](const char16_t* what) {
            SetWindowTextW(GetDlgItem(window, order), what);
            SetWindowTextW(GetDlgItem(window, order), u"");
            user.wait();
        };
        SetFocus(GetDlgItem(window, orders));
        user.press("Down Down");  // to order 3
        SetFocus(GetDlgItem(window, lines));
        user.press("Down End");
        const auto has = [&](std::u16string_view price) {
            happens(u"tell");
            return tests::text_of(GetDlgItem(window, told)).find(price) != std::u16string::npos;
        };
        for (const char16_t* const letter : {u"4", u"5"}) {
            happens(u"add");
            user.type(letter);
        }
        user.press("Tab");
        EXPECT_FALSE(has(u"\"price\":4") || has(u"\"price\":5"));
        for (const char16_t* const what : {u"add", u"delete", u"no lines"}) {
            SetFocus(GetDlgItem(window, lines));
            user.press("End");
            happens(u"new line");
            happens(what);
            user.type(u"7.5");
            user.press("Tab");
            EXPECT_FALSE(has(u"7.5")) << win::to_utf8(what);
        }
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/details"), 0);
}
