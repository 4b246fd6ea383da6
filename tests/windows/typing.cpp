// What people type is what is stored, whatever happens between two letters.
#include <random>

#include "gui/clipboard.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/edit/edit.h"
#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id {
    rows = 1000,
    order,
    log_text,
    button,
    others,
    line,
    lines,
    town,
    number,
    due,
    on,
    began,
    text,
    bar,
    book,
    plants,
    place,
    count
};

struct column {
    int steps;
    const char16_t* typed;
};
constexpr column columns[] = {{1, u"12.50"},
                              {2, u"1234.50"},
                              {3, u"1234.50"},
                              {4, u"14:35"},
                              {5, u"2027-03-05"},
                              {5, u"05/03/2027"},
                              {6, u"05/03/2027 14:35"},
                              {7, u"a long note"},
                              {8, u"XY1234"},
                              {9, u"some words"},
                              {10, u"ope"},
                              {11, u"Bea"},
                              {11, u"Bea Lee"}};
constexpr const char16_t* happenings[] = {
    u"accept",       u"save",        u"sort",           u"filter",       u"export",        u"other sort",
    u"other filter", u"other item",  u"insert above",   u"delete above", u"other inserts", u"other deletes",
    u"move",         u"other moves", u"message",        u"window",       u"disable",       u"menu",
    u"refresh",      u"other loads", u"hides it",       u"other hides",  u"disable it",    u"hide it",
    u"shifts",       u"state",       u"hides, message", u"reselect",     u"modify",        u"import",
    u"unsaved",      u"hide",        u"resets",         u"flash column", u"focus",         u"icon",
    u"large",        u"away",        u"looks around",   u"draws",        u"moves",         u"shares",
    u"marks",        u"key",         u"shares anew",    u"some rows",    u"reset update",  u"order alone",
    u"sorts unseen", u"moves it",    u"stays",          u"flash columns"};

class typist {
  public:
    explicit typist(tests::user& user) : user_(user), window_(user.find(u"Typing")) {
        user.takes_first = app::take_shortcut;
    }

    HWND window() const { return window_; }
    HWND at(int id) const {
        if (id < place) return GetDlgItem(window_, id);
        const HWND page = GetWindow(at(bar), GW_CHILD), first = GetWindow(page, GW_CHILD);
        return id == place ? first : GetWindow(first, GW_HWNDNEXT);
    }
    // Lets something happen as a timer or another program would.
    void happens(std::u16string_view what) {
        if (what == u"menu") return user_.press("Ctrl+S");
        if (what == u"key") return user_.press("F7");
        if (what == u"begin") happens(u"clear");  // ends an unfinished text
        if (what.ends_with(u"message")) user_.then([this] { user_.press("Enter"); });
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
        if (what == u"window") user_.close(user_.find(u"Aside"));
    }
    // Types the text, and lets something happen after its first letters.
    void type(std::u16string_view typed, std::size_t first, std::u16string_view what) {
        user_.type(typed.substr(0, first));
        if (!what.empty()) happens(what);
        user_.type(typed.substr(first));
    }
    // Goes to a column by a command of the user, which also removes a new row.
    void begin(const column& into, control_id gridlet = rows) {
        const win::brought_about command(win::count_act());
        happens(u"begin");
        SetFocus(at(gridlet));
        user_.press("Home");
        for (int i = 0; i < into.steps; ++i) user_.press("Right");
    }
    std::u16string stored() {
        happens(u"tell");
        return tests::text_of(at(log_text));
    }
    std::u16string refused() {  // the texts that a script was asked about
        happens(u"keys");
        return tests::text_of(at(log_text));
    }

  private:
    tests::user& user_;
    HWND window_;
};

struct state {
    std::u16string text;
    std::size_t begin, end;

    friend bool operator==(const state&, const state&) = default;
};
std::ostream& operator<<(std::ostream& to, const state& shown) {
    return to << win::to_utf8(shown.text) << " at " << shown.begin << " to " << shown.end;
}

state state_of(HWND field) {
    const gui::edit::selection now = gui::edit::selected(field);
    return {tests::text_of(field), now.begin, now.end};
}

std::string told(std::u16string_view typed, std::size_t first, std::u16string_view what) {
    return win::to_utf8(std::u16string(typed.substr(0, first)) + u" [" + std::u16string(what) + u"] " +
                        std::u16string(typed.substr(first)));
}

}  // namespace

TEST(Typing, GoesOnInEachColumnWhateverHappens) {
    tests::user user;
    user.then([&] {
        typist at(user);
        const auto store = [&](const column& into, std::size_t first, std::u16string_view what) {
            at.begin(into);
            at.type(into.typed, first, what);
            user.press("Enter");
            return at.stored();
        };
        at.happens(u"begin");
        const std::u16string untouched = at.stored();
        std::vector<std::u16string> undisturbed;
        // The last columns have lists, which close when they lose the focus.
        const std::span texts = std::span(columns).first(10);
        for (const column& each : texts) {
            undisturbed.push_back(store(each, 0, u""));
            EXPECT_NE(undisturbed.back(), untouched) << each.steps;
            for (const char16_t* what : happenings)
                for (std::size_t first = 0; first < std::u16string_view(each.typed).size(); ++first)
                    EXPECT_EQ(store(each, first, what), undisturbed.back()) << told(each.typed, first, what);
        }
        // Between two letters, several things may happen, which are drawn at random.
        std::mt19937 random(tests::seed());
        for (int turn = 0; turn < 300; ++turn) {
            const std::size_t which = random() % texts.size();
            const control_id gridlet = random() % 4 ? rows : others;
            std::u16string steps = gridlet == rows ? u"" : u"others ";
            bool has_commanded = false;
            at.begin(texts[which], gridlet);
            for (const char16_t letter : std::u16string_view(texts[which].typed)) {
                for (auto count = random() % 4; count; --count) {
                    const std::u16string_view what = happenings[random() % std::size(happenings)];
                    // After a menu command these would take back the text that it has taken.
                    if (has_commanded && (what == u"reselect" || what == u"unsaved")) continue;
                    if (gridlet == others && what.starts_with(u"shares")) continue;  // this removes its rows
                    has_commanded |= what == u"menu";
                    steps += u" [" + std::u16string(what) + u"] ";
                    at.happens(what);
                }
                has_commanded &= std::u16string_view(u" .:/").find(letter) != std::u16string_view::npos;
                steps += letter;
                user.type({&letter, 1});
            }
            user.press("Enter");
            EXPECT_EQ(at.stored(), undisturbed[which]) << win::to_utf8(steps);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// The user opens an item by F2 or a click, moves the caret by a key, and types there.
TEST(Typing, GoesOnInAnItemThatHasOnlyBeenOpened) {
    tests::user user;
    user.then([&] {
        typist at(user);
        const auto open = [&](const column& into) {
            at.begin(into);
            user.press("F2");
            RECT field{};
            GetWindowRect(GetFocus(), &field);
            return draw::point{field.left + 5, field.top + 5};
        };
        const int row = open(columns[0]).y;  // the editors of some columns are higher than the row
        for (const column& each : columns)
            for (const bool by_click : {false, true}) {
                std::u16string undisturbed;
                for (std::size_t next = 0; next <= std::size(happenings); ++next) {
                    const std::u16string_view what = next ? happenings[next - 1] : u"";
                    const draw::point item{open(each).x, row};
                    if (by_click) user.press("Escape");
                    if (by_click) user.click(item);
                    const state opened = state_of(GetFocus());
                    win::set_tick_count(GetTickCount() + 2000);  // the user looks at the item
                    if (next) at.happens(what);
                    const std::string told =
                        std::to_string(each.steps) + (by_click ? " click " : " F2 ") + win::to_utf8(what);
                    EXPECT_EQ(state_of(GetFocus()), opened) << told;
                    user.press("Left");
                    user.type(std::u16string_view(each.typed).substr(0, 1));
                    user.press("Tab");
                    if (!next) undisturbed = at.stored();
                    EXPECT_EQ(at.stored(), undisturbed) << told;
                }
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// The user's own command hides the row of an open item in which nothing was typed. Then the editor closes,
// since the command was meant for that row, too.
TEST(Typing, LeavesAnOpenedItemWhoseRowACommandOfTheUserHides) {
    tests::user user;
    user.then([&] {
        typist at(user);
        enum { at_once, after_a_question, from_another_window };
        for (const int way : {at_once, after_a_question, from_another_window}) {
            at.begin(columns[7]);
            user.press("F2");
            if (way == from_another_window) {
                SetWindowTextW(at.at(order), u"window");
                user.click(u"Hide");
                user.close(u"Aside");
            } else {
                if (way == after_a_question) user.then([&] { user.press("Enter"); });
                user.press(way == at_once ? "Ctrl+H" : "Ctrl+Shift+H");
            }
            EXPECT_EQ(GetFocus(), at.at(rows)) << way;
            EXPECT_EQ(at.stored(), u"gone") << way;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, GoesOnInTheNextRowWhenAnotherGridletHadTheFocus) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        at.begin(columns[7]);
        user.press("Up");
        pause = 60'000;
        user.press("Enter");
        for (const char16_t letter : std::u16string_view(u"Leeds")) {
            at.happens(u"to the others");
            user.type({&letter, 1});
        }
        EXPECT_TRUE(IsChild(at.at(rows), GetFocus()));
        pause = 0;
        user.press("Enter");
        EXPECT_NE(at.stored().find(u"\"note\":\"Leeds\""), std::u16string::npos);
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
    pause = 0;
}

TEST(Typing, StandsWhereSomethingWasErased) {
    constexpr struct {
        column begun;
        const char* keys;
        const char16_t *rest, *whole;
    } rows[]{{{3, u"1234.50"}, "Home Delete Delete", u"78", u"7834.50"},
             {{3, u"1000.50"}, "Home Delete", u"2", u"2000.50"},
             {{4, u"14:35"}, "Home Delete Delete", u"16", u"16:35"},
             {{5, u"2027-03-05"}, "End Left Left Delete Delete", u"15", u"2027-03-15"},
             {{6, u"2027-03-05 14:35"}, "Home Right Right Right Delete", u"8", u"2028-03-05 14:35"},
             {{8, u"XY1234"}, "End Left Left Delete Delete", u"78", u"XY1278"}};
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const auto& [begun, keys, rest, whole] : rows) {
            at.begin(begun);
            user.type(whole);
            user.press("Enter");
            const std::u16string meant = at.stored();
            at.begin(begun);
            user.type(begun.typed);
            user.press(keys);
            user.type(rest);
            user.press("Enter");
            EXPECT_EQ(at.stored(), meant) << keys;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, GoesOnToTheItemThatWasNext) {
    tests::user user;
    user.then([&] {
        typist at(user);
        at.happens(u"begin");
        at.happens(u"itemchange inserts");
        SetFocus(at.at(rows));
        user.press("Home Right");
        user.type(u"1.5");
        user.press("Tab");
        user.type(u"2.5");
        user.press("Up Down");
        user.type(u"3.5");
        user.press("Enter");
        EXPECT_TRUE(at.stored().starts_with(u"{\"id\":2,\"price\":1.50,\"amount\":3.50,"));
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, GoesOnWhereAScriptSaysSomethingElse) {
    tests::user user;
    user.then([&] {
        typist at(user);
        at.happens(u"begin");
        at.happens(u"itemchange rounds");
        SetFocus(at.at(rows));
        user.press("Home Right");
        at.type(u"12.55", 4, u"accept");
        EXPECT_EQ(tests::text_of(GetFocus()), u"12.55");
        user.press("Enter");
        EXPECT_TRUE(at.stored().starts_with(u"{\"id\":2,\"price\":13.00,"));
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// A script that refuses may open a message box, which would take the keys by which the user corrects the
// text. So only acts of the user make it refuse the same text again.
TEST(Typing, IsRefusedAgainOnlyByActsOfTheUser) {
    tests::user user;
    user.then([&] {
        typist at(user);
        at.happens(u"itemchange refuses");
        std::u16string refused;
        for (const char16_t* const what : {u"accept", u"save", u"sort", u"filter", u"export", u"other sort",
                                           u"other filter", u"other saves"}) {
            at.begin(columns[0]);
            user.type(u"888");
            for (const char* const step : {"Tab", "Down"}) {
                user.press(step);
                EXPECT_EQ(at.refused(), refused += u"888 ") << win::to_utf8(what) << " before " << step;
                at.happens(what);
                at.happens(what);
                EXPECT_EQ(at.refused(), refused) << win::to_utf8(what) << " after " << step;
            }
            user.close(at.window());
            EXPECT_EQ(at.refused(), refused += u"888 ") << "a refusal is told when the window stays open";
            EXPECT_EQ(tests::text_of(GetFocus()), u"888");
            user.press("Ctrl+A");
            user.type(u"267");
            user.press("Tab");
            EXPECT_TRUE(at.stored().starts_with(u"{\"id\":2,\"price\":267.00,")) << win::to_utf8(what);

            // A text that was changed is checked again, also when it reads the same.
            at.begin(columns[0]);
            user.type(u"888");
            at.happens(what);
            EXPECT_EQ(at.refused(), refused += u"888 ");
            user.press("Backspace");
            user.type(u"8");
            at.happens(what);
            EXPECT_EQ(at.refused(), refused += u"888 ");
        }
        user.press("Escape");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// The button means "Save anyway": the text is refused before the button's script lets it pass.
TEST(Typing, IsTakenWhenAButtonHasItPass) {
    tests::user user;
    user.then([&] {
        typist at(user);
        at.happens(u"itemchange refuses");
        at.happens(u"button overrules");
        at.begin(columns[0]);
        user.type(u"888");
        user.click(at.at(button));
        EXPECT_EQ(at.refused(), u"888 ");
        EXPECT_TRUE(at.stored().starts_with(u"{\"id\":2,\"price\":888.00,"));
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// The text is refused again wherever the focus is, and whether the window's script or the Gridlet saves.
TEST(Typing, IsRefusedOnceMoreWhenTheUserClosesTheWindow) {
    tests::user user;
    user.then([&] {
        typist at(user);
        at.happens(u"itemchange refuses");
        for (const bool is_elsewhere : {false, true})
            for (const char16_t* const asks : {u"", u"unasked"}) {
                at.begin(columns[0]);
                user.type(u"888");
                at.happens(u"accept");
                if (is_elsewhere) user.click(at.at(line));
                at.happens(u"accept");
                EXPECT_EQ(GetFocus() == at.at(line), is_elsewhere)
                    << "only commands lead to the refused text";
                const std::u16string refused = at.refused();
                for (const char16_t* const times : {u"888 ", u"888 888 "}) {
                    SetWindowTextW(at.at(order), asks);
                    user.close(at.window());
                    EXPECT_EQ(at.refused(), refused + times) << is_elsewhere << win::to_utf8(asks);
                }
            }
        SetFocus(at.at(rows));
        user.press("Escape");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// The script has the old item stand: that is what stood there before the user began to type, whatever was
// saved of the text since.
TEST(Typing, LeavesTheOldItemWhereAScriptSaysSo) {
    tests::user user;
    user.then([&] {
        typist at(user);
        at.happens(u"itemchange keeps");
        at.begin(columns[0]);
        const std::u16string untouched = at.stored();
        for (const std::u16string_view typed : {u"888", u"88x"})
            for (const char16_t* const what : happenings)
                for (std::size_t first = 0; first <= typed.size(); ++first) {
                    at.begin(columns[0]);
                    at.type(typed, first, what);
                    user.press("Enter");
                    EXPECT_EQ(at.stored(), untouched) << told(typed, first, what);
                }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// The row of the typed text is deleted or retrieved away meanwhile, but a timer's filter leaves it. A user
// who types on without looking must change no other row.
TEST(Typing, GoesToNoOtherRowWhenItsOwnHasGone) {
    tests::user user;
    user.then([&] {
        typist at(user);
        const auto prices = [&](std::u16string_view what) {
            at.happens(u"begin");
            SetFocus(at.at(rows));
            user.press("Home Right");
            at.type(u"12.50", 2, what);
            user.press("Tab");
            user.type(u"8");
            user.press("Delete Ctrl+V Enter");
            at.happens(u"prices");
            return tests::text_of(at.at(log_text));
        };
        EXPECT_EQ(prices(u"other hides"), u"50.00 12.50 90.00 ");
        at.happens(u"other filter");
        EXPECT_EQ(prices(u"other deletes it"), u"50.00 90.00 ");
        EXPECT_EQ(prices(u"loses"), u"50.00 90.00 ");
        user.press("Up Home Right");
        user.type(u"3");
        user.press("Enter");
        at.happens(u"prices");
        EXPECT_EQ(tests::text_of(at.at(log_text)), u"3.00 90.00 ");

        // When the user deletes the row, the next text goes into the row that takes its place.
        at.begin(columns[0]);
        user.type(u"1");
        user.press("Ctrl+D");
        user.type(u"4");
        user.press("Enter");
        at.happens(u"prices");
        EXPECT_EQ(tests::text_of(at.at(log_text)), u"50.00 4.00 ");

        // A row that isn't saved goes with a retrieval.
        at.happens(u"begin");
        at.happens(u"insert above");
        user.press("Ctrl+Home Home Right");
        at.happens(u"refresh");
        user.type(u"4");
        user.press("Enter");
        at.happens(u"prices");
        EXPECT_EQ(tests::text_of(at.at(log_text)), u"50.00 7.00 90.00 ");
        at.happens(u"clear");  // the row lacks a note, and would keep the window open
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, BeginsAnewInANewWindowAndGoesOnInAnOldOne) {
    tests::user user;
    user.then([&] {
        typist at(user);
        SetWindowTextW(at.at(order), u"window");
        const HWND aside = user.find(u"Aside"), price = GetWindow(aside, GW_CHILD);
        user.type(u"9,99");
        EXPECT_EQ(tests::text_of(price), u"9,99");
        user.click({at.window(), {5, 5}});
        user.click({aside, {5, 5}});
        user.type(u"5");
        EXPECT_EQ(tests::text_of(price), u"9,995");
        user.close(aside);
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, TakesWhatWasFoundInAListWhenTheUserGoesOn) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const auto& [name, owner] : {std::pair{u"Bea", u":19}"}, std::pair{u"Ada", u":17}"}}) {
            at.begin(columns[0]);
            user.press("End");
            user.type(name);
            user.click(at.at(line));
            EXPECT_EQ(GetFocus(), at.at(line));
            EXPECT_TRUE(at.stored().ends_with(owner));
            at.begin(columns[11]);
            user.type(name);
            user.press("Ctrl+S");
            EXPECT_TRUE(at.stored().ends_with(owner)) << "a menu takes what people see";
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, TellsTheGridletThatItHasTheFocusAgain) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const char16_t* const what : {u"disable it", u"hide it", u"disable", u"focus", u"message"}) {
            at.begin(columns[0]);
            user.type(u"1");
            at.happens(what);
            at.happens(u"where");
            EXPECT_EQ(tests::text_of(at.at(log_text)), u"in rows") << win::to_utf8(what);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, CountsForEachScriptThatAsks) {
    tests::user user;
    user.then([&] {
        typist at(user);
        const auto told = [&](std::u16string_view what) {
            at.happens(what);
            return tests::text_of(at.at(log_text));
        };
        at.begin(columns[0]);
        user.type(u"1.5x");
        user.press("Enter");  // the text is refused
        EXPECT_EQ(told(u"count"), u"11");
        user.press("End Backspace");
        user.click(at.at(button));
        EXPECT_TRUE(tests::text_of(at.at(log_text)).starts_with(u"{\"id\":2,\"price\":1.50,"));

        // A date with an incomplete year is not stored, nor is any other date.
        at.begin(columns[4]);
        user.type(u"2027-03-05");
        user.press("Home Delete Delete Delete Enter");
        EXPECT_EQ(tests::text_of(GetFocus()), u"   7-03-05");
        EXPECT_TRUE(told(u"tell").find(u"\"due\":\"2026-02-05\"") != std::u16string::npos)
            << win::to_utf8(told(u"tell"));
        user.press("Escape");

        // The other Gridlet shows the new text at once, and checks its rows before it saves them.
        at.begin(columns[7]);
        user.type(u"seen");
        user.press("Tab");
        const auto shown = [&] {
            const draw::picture all = user.picture(at.at(others));
            return std::vector(all.pixels().begin(), all.pixels().end());
        };
        const auto before = shown();
        InvalidateRect(at.at(others), nullptr, true);
        user.wait();
        EXPECT_TRUE(before == shown());
        at.happens(u"insert above");
        user.press("Ctrl+Home Home Right");
        user.type(u"5");
        user.press("Tab");
        EXPECT_EQ(told(u"other saves"), u"-1amount") << "a timer doesn't move the user";
        user.press("F7");
        user.type(u"there");
        user.press("Enter");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, TakesCellsOfASpreadsheetIntoOneItem) {
    tests::user user;
    user.then([&] {
        typist at(user);
        gui::put_text_on_clipboard(u"12\t13\r\n14\t15\r\n");
        at.begin(columns[0]);
        user.press("Ctrl+V Enter");
        EXPECT_EQ(tests::text_of(GetFocus()), u"12 13 14 15") << "which is no number";
        at.begin(columns[7]);
        user.press("Ctrl+V Enter");
        EXPECT_NE(at.stored().find(u"\"note\":\"12 13 14 15\""), std::u16string::npos);
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, LetsTheWindowHearKeysWhileAListIsOpen) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const std::size_t column : {5, 10, 11}) {
            at.begin(columns[column]);
            user.press("F4 F8 Down Enter");
        }
        at.happens(u"keys");
        EXPECT_EQ(tests::text_of(at.at(log_text)), u"F8 F8 F8 ");
        at.begin(columns[0]);
        at.happens(u"itemchange closes");
        user.type(u"5");
        user.press("Tab");
        EXPECT_FALSE(IsWindow(at.window()));
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, GoesOnInEachControlWhateverHappens) {
    struct control {
        int id;
        const char16_t* typed;
    };
    constexpr control controls[] = {{line, u"Ann Lee"},   {lines, u"One note"}, {town, u"Paris"},
                                    {number, u"1234.50"}, {due, u"05/03/2027"}, {on, u"05/03/2027"},
                                    {began, u"14:35"},    {text, u"A letter"}};
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const control& each : controls) {
            const auto store = [&](std::size_t first, std::u16string_view what) {
                SetFocus(at.at(each.id));
                user.press("Ctrl+A Delete");
                at.type(each.typed, first, what);
                return tests::text_of(at.at(each.id));
            };
            const std::u16string undisturbed = store(0, u"");
            for (const char16_t* what : happenings)
                for (std::size_t first = 0; first < std::u16string_view(each.typed).size(); ++first)
                    EXPECT_EQ(store(first, what), undisturbed) << told(each.typed, first, what);
        }
        std::mt19937 random(tests::seed());
        for (int turn = 0; turn < 300; ++turn) {
            const control& each = controls[random() % std::size(controls)];
            const auto store = [&](bool is_disturbed) {
                std::u16string steps;
                at.happens(u"begin");
                SetFocus(at.at(each.id));
                user.press("Ctrl+A Delete");
                for (const char16_t letter : std::u16string_view(each.typed)) {
                    for (auto count = is_disturbed ? random() % 4 : 0; count; --count) {
                        const std::u16string_view what = happenings[random() % std::size(happenings)];
                        steps += u" [" + std::u16string(what) + u"] ";
                        at.happens(what);
                    }
                    steps += letter;
                    user.type({&letter, 1});
                }
                return std::pair(tests::text_of(at.at(each.id)), steps);
            };
            const std::u16string undisturbed = store(false).first;
            const auto [stored, steps] = store(true);
            EXPECT_EQ(stored, undisturbed) << win::to_utf8(steps);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// A window manager tells in any order that the window is active, and that it is no icon any more.
TEST(Typing, GoesOnWhenItsWindowWasAnIcon) {
    tests::user user;
    user.then([&] {
        typist at(user);
        gui::memory_screen& manager = *gui::memory_screen::get();
        at.begin(columns[0]);
        const std::u16string undisturbed = (at.type(u"12.50", 0, u""), user.press("Enter"), at.stored());
        for (const bool is_by_script : {false, true})
            for (const bool is_active_first : {false, true}) {
                const auto become_icon_and_return = [&] {
                    if (is_by_script) at.happens(u"minimize");
                    manager.change_state(at.window(), gui::surface_state::iconic);
                    manager.focus(nullptr);
                    user.wait();
                    if (is_active_first) manager.focus(at.window());
                    manager.change_state(at.window(), gui::surface_state::normal);
                    if (!is_active_first) manager.focus(at.window());
                    user.wait();
                };
                at.begin(columns[0]);
                user.type(u"12");
                become_icon_and_return();
                user.type(u".50");
                user.press("Enter");
                EXPECT_EQ(at.stored(), undisturbed) << is_by_script << is_active_first;
                SetFocus(at.at(line));
                user.press("Ctrl+A");
                user.type(u"An");
                become_icon_and_return();
                user.type(u"n");
                EXPECT_EQ(tests::text_of(at.at(line)), u"Ann") << is_by_script << is_active_first;
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, GoesToNoOtherItemWhenItsColumnIsHidden) {
    tests::user user;
    user.then([&] {
        typist at(user);
        const auto store = [&](std::u16string_view what) {
            at.begin(columns[1]);
            at.type(u"1234.50", 2, what);
            user.press("Enter");
            return at.stored();
        };
        const std::u16string undisturbed = store(u"");
        EXPECT_EQ(store(u"flash column"), undisturbed);
        EXPECT_EQ(store(u"hide column"), undisturbed);
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, GoesOnInARowThatIsLoadedAnew) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const char16_t* const typed : {u"1.5", u"1.5x"}) {
            at.begin(columns[0]);
            user.type(typed);
            if (typed[3]) user.press("Enter");  // the text is refused
            at.happens(u"begins again");
            user.press("Ctrl+A");
            user.type(u"2.5");
            user.press("Enter");
            EXPECT_TRUE(at.stored().starts_with(u"{\"id\":2,\"price\":2.50,"))
                << testing::PrintToString(at.stored());
        }
        at.begin(columns[0]);
        at.type(u"12.5", 2, u"types elsewhere");
        user.press("Enter");
        EXPECT_NE(at.stored().find(u"\"price\":12.50,"), std::u16string::npos)
            << testing::PrintToString(at.stored());
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// The keys come as fast as from a scanner, while the script of each step takes a while.
TEST(Typing, GoesOnWhileTheScriptsOfItsStepsYield) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        const auto press = [&](std::uint32_t key) {
            screen.press_key(key);
            screen.release_key(key);
        };
        const auto type_ahead = [&](std::uint32_t step) {
            at.begin(columns[0]);
            at.happens(u"yields");
            for (const char16_t letter : std::u16string_view(u"12")) screen.type_letter(letter);
            press(step);
            for (const char16_t letter : std::u16string_view(u"34")) screen.type_letter(letter);
            press(VK_RETURN);
            user.wait();
            at.happens(u"yields");
        };
        for (const std::uint32_t step : {VK_RETURN, VK_DOWN}) {
            type_ahead(step);
            at.happens(u"prices");
            EXPECT_EQ(tests::text_of(at.at(log_text)), u"50.00 12.00 34.00 ") << step;
        }
        // Keys are also kept while the user looks at another program.
        at.begin(columns[0]);
        at.happens(u"yields");
        screen.type_letter(u'1');
        press(VK_RETURN);
        screen.type_letter(u'2');
        screen.focus(nullptr);
        user.wait();
        screen.focus(at.window());
        user.wait();
        user.type(u"3");
        user.press("Enter");
        at.happens(u"yields");
        at.happens(u"prices");
        EXPECT_EQ(tests::text_of(at.at(log_text)), u"50.00 1.00 23.00 ");

        type_ahead(VK_TAB);
        const std::u16string yielding = at.stored();
        at.begin(columns[0]);
        user.type(u"12\t34");
        user.press("Enter");
        EXPECT_EQ(yielding, at.stored());
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// Letters and caret keys that come while a script works act in their order.
TEST(Typing, KeepsTheOrderOfKeysWhileALongScriptYields) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        constexpr std::uint16_t keys[] = {VK_HOME, VK_END, VK_DELETE, VK_BACK};
        std::mt19937 random(tests::seed());
        for (int turn = 0; turn < 60; ++turn) {
            std::vector<std::uint16_t> pressed{'A', 'B'};
            for (int count = 0; count < 8; ++count)
                pressed.push_back(random() % 2 ? keys[random() % std::size(keys)]
                                               : static_cast<std::uint16_t>('A' + random() % 26));
            std::u16string stored[2];
            for (const bool at_once : {false, true}) {
                at.begin(columns[7]);
                user.press("F2");
                for (const std::uint16_t key : pressed) {
                    screen.press_key(key);
                    screen.release_key(key);
                    if (!at_once) user.wait();
                }
                if (at_once) at.happens(u"long work");
                user.press("Enter");
                stored[at_once] = at.stored();
            }
            EXPECT_EQ(stored[1], stored[0]) << turn;
        }
        at.happens(u"begin");  // the window stays open while a required item is empty
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// A saved text is no change any more, even while its editor is still open.
TEST(Typing, ShowsWhatOthersHaveStoredSinceItWasSaved) {
    constexpr struct {
        column begun;
        const char* keys;
        std::u16string_view stored, goes_on;
    } cases[]{{{7, u"Mine"}, "End", u"\"note\":\"Theirs\"", u"\"note\":\"Their1\""},
              {{1, u"3"}, "End", u"\"price\":5.00", u"\"price\":5.01"},
              {{1, u""}, "F2 Delete", u"\"price\":5.00", u"\"price\":5.01"},
              {{1, u""}, "Delete", u"\"price\":5.00", u"\"price\":1.00"}};
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const auto& [begun, keys, stored, goes_on] : cases)
            for (const char16_t* const what : {u"refresh", u"reselect", u"unsaved"}) {
                at.begin(begun);
                user.type(begun.typed);
                user.press(keys);
                at.happens(u"refresh");
                at.happens(u"others store");
                at.happens(what);
                at.happens(u"refresh");
                EXPECT_NE(at.stored().find(stored), std::u16string::npos) << keys << win::to_utf8(what);
                user.press("Backspace");
                user.type(u"1");
                user.press("Enter");
                EXPECT_NE(at.stored().find(goes_on), std::u16string::npos) << keys << win::to_utf8(what);
            }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// A menu's shortcut and a key of the window are commands alike.
TEST(Typing, TakesWhatWasFoundInAListBeforeTheWindowHearsAKey) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const auto& [into, result] :
             {std::pair{columns[10], u"\"state\":\"o\""}, std::pair{columns[11], u"\"owner\":19"}}) {
            at.begin(into);
            user.type(into.typed);
            user.press("F7");
            EXPECT_NE(tests::text_of(at.at(log_text)).find(result), std::u16string::npos)
                << win::to_utf8(tests::text_of(at.at(log_text)));
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// Escape brings back what stood in the item before the user began to type, whatever was accepted or saved of
// the text meanwhile.
TEST(Typing, IsTakenBackByEscapeWhateverHappens) {
    tests::user user;
    user.then([&] {
        typist at(user);
        const auto give_up = [&](const column& into, std::size_t first, std::u16string_view what) {
            at.begin(into);
            at.type(into.typed, first, what);
            if (first == std::u16string_view(into.typed).size()) at.happens(u"accept");
            // The first Escape closes an open list.
            user.press(into.steps > 9 ? "Escape Escape" : "Escape");
            return at.stored();
        };
        at.happens(u"begin");
        const std::u16string untouched = at.stored();
        for (const column& each : columns)
            for (const char16_t* what : happenings) {
                const std::size_t length = std::u16string_view(each.typed).size();
                for (const std::size_t first : {length / 2, length})
                    EXPECT_EQ(give_up(each, first, what), untouched) << told(each.typed, first, what);
            }
        // Nothing has changed where nothing was saved.
        for (const auto& [what, changed] : {std::pair{u"accept", u"00"}, std::pair{u"save", u"11"}}) {
            at.begin(columns[7]);
            at.type(u"Bob", 3, what);
            user.press("Escape");
            at.happens(u"count");
            EXPECT_EQ(tests::text_of(at.at(log_text)), changed) << win::to_utf8(what);
        }
        // A value that a script has set meanwhile stays.
        at.happens(u"itemchange rounds");
        at.begin(columns[0]);
        at.type(u"12.55", 5, u"accept");
        at.happens(u"others set");
        user.press("Escape");
        EXPECT_TRUE(at.stored().starts_with(u"{\"id\":2,\"price\":5.00,")) << win::to_utf8(at.stored());
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

namespace {

// A model of the steps that Ctrl+Z and Ctrl+Y must do.
class steps {
  public:
    enum class kind : std::uint8_t { alone, typed, erased, moved, taken };

    void note(kind what, const state& before, const state& after) {
        if (what == kind::taken) return follow(before, after);
        is_open_ &= what != kind::moved;
        const bool is_selected = before.begin != before.end;
        const bool joins = is_open_ && all_.back().after == before;
        if (before == after || what == kind::moved) return;
        if (what == kind::erased && is_selected) what = kind::alone;
        if (joins && !is_selected && what != kind::alone && all_.back().what == what) {
            all_.back().after = after;
            return;
        }
        all_.resize(done_);
        all_.push_back({what, before, after});
        done_ = all_.size();
        is_open_ = true;
    }
    state go(bool forth, const state& now) {
        if (forth ? done_ == all_.size() : !done_) return now;
        is_open_ = false;
        return forth ? all_[done_++].after : all_[--done_].before;
    }

  private:
    struct step {
        kind what;
        state before, after;
    };

    // When a date is taken, what the mask changes in its text belongs to the last step.
    void follow(const state& before, const state& after) {
        if (before.text == after.text) return;
        all_.resize(done_);
        if (all_.empty())
            all_.push_back({kind::alone, before, after});
        else
            all_.back().after = after;
        done_ = all_.size();
        is_open_ = true;
    }

    std::vector<step> all_;
    std::size_t done_ = 0;
    bool is_open_ = false;
};

struct deed {
    const char* keys;
    steps::kind what;
};
constexpr deed deeds[] = {{"Backspace", steps::kind::erased},
                          {"Delete", steps::kind::erased},
                          {"Ctrl+Backspace", steps::kind::alone},
                          {"Ctrl+V", steps::kind::alone},
                          {"Ctrl+X", steps::kind::alone},
                          {"Left", steps::kind::moved},
                          {"Shift+Left", steps::kind::moved},
                          {"End", steps::kind::moved},
                          {"Ctrl+A", steps::kind::moved},
                          {"an input method", steps::kind::typed},
                          {"a refused letter", steps::kind::typed},
                          {"a middle click", steps::kind::alone},
                          {"Ctrl+S", steps::kind::taken}};

// Does something in a field. Returns the state of the field before, with the caret where it was done.
state act(tests::user& user, std::string_view what, HWND field, bool has_letters) {
    gui::memory_screen& screen = *gui::memory_screen::get();
    const state before = state_of(field);
    if (what == "an input method") {
        screen.compose(u"ni");
        user.wait();
        screen.compose(u"");
        screen.type(has_letters ? u"\u4F60\u597D" : u"12");
        user.wait();
    } else if (what == "a refused letter") {
        user.type(has_letters ? u"\x7F" : u"$");
    } else if (what == "a middle click") {
        if (!has_letters) return before;
        user.click({field, {5, 5}}, 3);
        const state after = state_of(field);
        const std::size_t place = after.end - (after.text.size() - before.text.size());
        if (after != before) return {before.text, place, place};
    } else {
        user.press(what);
    }
    return before;
}

}  // namespace

TEST(Typing, GoesBackAndForthStepByStepWhateverHappens) {
    // These leave the texts of all fields and the focus alone.
    constexpr const char16_t* quiet[] = {u"accept",  u"save",  u"sort",    u"filter", u"export",
                                         u"disable", u"marks", u"refresh", u"draws"};
    tests::user user;
    user.then([&] {
        typist at(user);
        std::mt19937 random(tests::seed());
        const int fields[] = {line, lines, town, number, on, began, text, rows, plants};
        for (int turn = 0; turn < 400; ++turn) {
            const int id = fields[random() % std::size(fields)];
            bool has_letters = id != number && id != on && id != began;
            std::u16string told;
            if (id == rows) {
                constexpr std::size_t drawn[] = {0, 2, 7, 9};
                const std::size_t column = drawn[random() % std::size(drawn)];
                has_letters = column > 2;
                at.begin(columns[column]);
                user.press("F2");
            } else if (id == plants) {
                SetFocus(at.at(id));
                user.press("Escape F2");
            } else {
                at.happens(u"begin");
                SetFocus(id == town ? gui::combo_box::edit_of(at.at(id)) : at.at(id));
                // This leaves Ctrl+Z nothing to take back.
                for (const char16_t* each : {u"1", u""}) SetWindowTextW(GetFocus(), each);
            }
            const HWND field = GetFocus();
            steps model;
            char16_t letter = has_letters ? u'a' : u'1';
            for (int count = 0; count < 24; ++count) {
                const state before = state_of(field);
                const auto drawn = random() % 20;
                if (drawn < 9) {
                    told += letter;
                    user.type({&letter, 1});
                    model.note(steps::kind::typed, before, state_of(field));
                    letter = has_letters || letter < u'9' ? static_cast<char16_t>(letter + 1) : u'1';
                } else if (drawn < 13) {
                    const bool forth = drawn == 12;
                    told += forth ? u" Ctrl+Y " : u" Ctrl+Z ";
                    const state wanted = model.go(forth, before);
                    user.press(forth ? "Ctrl+Y" : "Ctrl+Z");
                    EXPECT_EQ(state_of(field), wanted) << id << ": " << win::to_utf8(told);
                } else if (drawn < 17) {
                    const deed& what = deeds[random() % std::size(deeds)];
                    told += u" " + win::from_utf8(what.keys) + u" ";
                    const std::u16string copied =
                        has_letters ? u"P" + win::from_utf8(std::to_string(count)) : u"7";
                    if (what.keys == std::string_view("Ctrl+V")) gui::put_text_on_clipboard(copied);
                    const state there = act(user, what.keys, field, has_letters);
                    // Backspace may have erased only a letter that had changed nothing. That is a step for
                    // Ctrl+Z, too, which the model can't follow.
                    const bool is_back = what.keys == std::string_view("Backspace");
                    if (is_back && !has_letters && state_of(field) == before) break;
                    model.note(what.what, there, state_of(field));
                } else if (drawn == 17) {
                    const std::u16string_view what = random() % 2 ? u"writes" : u"replaces";
                    told += u" [" + std::u16string(what) + u"] ";
                    at.happens(what);
                    // After a program has written another text, Ctrl+Z has nothing to take back. In the rich
                    // text that is so even when the same text stood there already.
                    if (state_of(field).text != before.text || id == text) model = {};
                } else {
                    const std::u16string_view what = quiet[random() % std::size(quiet)];
                    told += u" [" + std::u16string(what) + u"] ";
                    at.happens(what);
                    EXPECT_EQ(state_of(field), before) << id << ": " << win::to_utf8(told);
                }
                if (testing::Test::HasFailure()) break;
            }
            if (testing::Test::HasFailure()) break;
        }
        at.happens(u"begin");  // the window stays open while a required item is empty
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

TEST(Typing, BeginsAtTheFirstPlaceOfAnItemThatAScriptHasEmptied) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const column& each : columns) {
            if (each.steps > 8) break;  // the other columns have lists
            at.begin(each);
            user.type(each.typed);
            user.press("Enter");
            const std::u16string wanted = at.stored();
            for (const char* const keys : {"", "Left", "Left Left", "Home"}) {
                at.begin(each);
                user.type(std::u16string_view(each.typed).substr(0, 4));
                user.press(keys);
                at.happens(u"empties");
                user.type(each.typed);
                user.press("Enter");
                EXPECT_EQ(at.stored(), wanted) << win::to_utf8(each.typed) << " " << keys;
            }
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}

// A key that is taken back at once must leave no trace.
TEST(Typing, GoesOnWhereItWasAfterAStepBack) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const int id : {line, lines, town, number, on, began, text}) {
            const std::u16string_view typed = id == number  ? u"1234.50"
                                              : id == on    ? u"05/03/2027"
                                              : id == began ? u"14:35"
                                                            : u"Dear Ada";
            const auto store = [&](std::size_t first, const char* keys) {
                SetFocus(at.at(id));
                user.press("Ctrl+A Delete");
                user.type(typed.substr(0, first));
                user.press(keys);
                user.type(typed.substr(first));
                return tests::text_of(at.at(id));
            };
            const std::u16string undisturbed = store(0, "");
            for (const char* keys : {"Backspace Ctrl+Z", "Ctrl+Backspace Ctrl+Z", "Ctrl+Z Ctrl+Y"})
                for (std::size_t first = 1; first < typed.size(); ++first)
                    EXPECT_EQ(store(first, keys), undisturbed) << id << " " << first << " " << keys;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/typing"), 0);
}
