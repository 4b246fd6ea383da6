// A row that somebody has asked for by a command of his own is his until he has typed it, whatever timers do
// with the rows meanwhile.
#include "gui/accessible.h"
#include "gui/user.h"
#include "run.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

constexpr int order = 1000, log_text = 1001;

void let_pass(std::uint32_t time) { win::set_tick_count(GetTickCount() + time); }

constexpr int before_command = -1;

struct happening {
    const char16_t* what = u"";
    int moment = before_command;  // else the letter before which it comes
    std::uint32_t pause = 150;    // behind it, and behind the command
};

class clerk {
  public:
    explicit clerk(tests::user& user) : user_(user), clock_(user.find(u"Clock")) {
        user.takes_first = app::take_shortcut;
    }

    HWND clock() const { return clock_; }
    // As a timer does it.
    void happens(std::u16string_view what) {
        SetWindowTextW(GetDlgItem(clock_, order), std::u16string(what).c_str());
        SetWindowTextW(GetDlgItem(clock_, order), u"");
        user_.wait();
    }
    void begin(std::u16string_view way) {
        user_.click(u"Begin");
        happens(u"way " + std::u16string(way));
        let_pass(5000);
    }
    void ask_for_row(std::string_view door) {
        if (door.ends_with("F7")) return user_.press(door);
        if (door == "toolbar") return user_.click({user_.find(u"Lines"), {11, 14}});
        if (door == "Ask") user_.then([this] { user_.press("Enter"); });
        user_.click(win::from_utf8(door).c_str());
        if (door == "Beside") user_.press("Enter");
        if (door == "Later") happens(u"yield");
    }
    // All lines, when he has asked for another one and typed it.
    std::u16string store(std::u16string_view way, std::string_view door, const happening& between) {
        constexpr std::u16string_view typed = u"hotel\t12.5\t";
        begin(way);
        const auto pass = [&](int moment) {
            if (moment == between.moment) happens(between.what);
            let_pass(moment == between.moment ? between.pause : 150);
        };
        pass(before_command);
        ask_for_row(door);
        let_pass(between.pause);
        for (int moment = 0; const char16_t letter : typed) {
            pass(moment++);
            letter == u'\t' ? user_.press("Tab") : user_.type({&letter, 1});
        }
        return stored();
    }

    std::u16string stored() {
        happens(u"tell");
        return tests::text_of(GetDlgItem(clock_, log_text));
    }
    // Without those that nobody has typed in.
    std::u16string stored_lines() {
        std::u16string all = stored();
        constexpr std::u16string_view empty = u"- -, ";
        for (std::size_t i; (i = all.find(empty)) != all.npos;) all.erase(i, empty.size());
        return all;
    }

  private:
    tests::user& user_;
    HWND clock_;
};

constexpr const char16_t* ways[] = {u"end",  u"top",  u"before",       u"begun",  u"import",
                                    u"copy", u"card", u"card of list", u"instead"};
constexpr const char* doors[] = {"Ctrl+D F7", "F7 X Ctrl+D F7", "toolbar", "Add", "Ask", "Later", "Beside"};
constexpr const char16_t* events[] = {u"save",         u"load", u"refresh",   u"refresh and return",
                                      u"refresh anew", u"sort", u"sort card", u"refresh card",
                                      u"filter",       u"share"};

}  // namespace

TEST(TypingNewRows, AreHisWhateverTimersDo) {
    tests::user user;
    user.then([&] {
        clerk at(user);
        const auto try_all = [&](const char16_t* way, const char* door) {
            const std::u16string undisturbed = at.store(way, door, {});
            EXPECT_TRUE(undisturbed.starts_with(u"hotel 12.50, ")) << door;
            for (const char16_t* what : events)
                for (const int moment : {before_command, 0, 1, 6})
                    for (const std::uint32_t pause : {100U, 2000U})
                        EXPECT_EQ(at.store(way, door, {what, moment, pause}), undisturbed)
                            << win::to_utf8(way) << " by " << door << ", [" << win::to_utf8(what)
                            << "] before letter " << moment << ", " << pause;
        };
        for (const char16_t* way : ways) try_all(way, "F7");
        for (const char* door : doors) try_all(u"end", door);
        try_all(u"instead, begun", "F7 X F7");  // of a row that he types in
        for (const int moment : {0, 1, 6})      // in an empty list
            EXPECT_EQ(at.store(u"alone", "F7", {u"others come", moment}), u"hotel 12.50, other 9.00, ")
                << moment;
        user.close(user.find(u"Lines"));
        user.close(at.clock());
    });
    EXPECT_EQ(tests::run("windows/newrows"), 0);
}

// A step leads where it led when he came into the row, whatever timers have done since.
TEST(TypingNewRows, AreLeftByKeysAsUndisturbed) {
    constexpr const char* rows[] = {"Ctrl+Home", "Ctrl+Home {}", "Ctrl+End", "F7"};
    struct step {
        const char* key;
        const char* item;  // in which it is pressed
    };
    constexpr step steps[] = {{"Tab", "End"},
                              {"Shift+Tab", "Home"},
                              {"Enter", "Home"},
                              {"Down", "Home"},
                              {"Up", "Home"},
                              {"PageDown", "Home"},
                              {"PageUp", "Home"},
                              // One back and one forth.
                              {"Shift+Tab Tab", "Home"},
                              {"Shift+Tab Tab Tab Tab", "Home"},
                              {"Up Down", "Home"}};
    constexpr const char16_t* events[] = {
        u"save",      u"load",   u"refresh", u"refresh and return", u"refresh anew", u"sort",
        u"sort card", u"filter", u"share",   u"insert last",        u"insert below", u"insert above"};
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        clerk at(user);
        screen.pause = 500;
        std::uint32_t pause = 150;
        const auto store = [&](bool is_card, const char* row, const step& leaves, const char16_t* between) {
            at.begin(is_card ? u"card" : u"end");
            const HWND lines = user.find(u"Lines");
            SetFocus(GetDlgItem(lines, is_card ? 1001 : 1000));
            std::string keys = row;
            if (const std::size_t next = keys.find("{}"); next != keys.npos)
                keys.replace(next, 2, is_card ? "PageDown" : "Down");
            user.press(keys + " " + leaves.item);
            user.type(u"1");
            if (*between) at.happens(between);
            let_pass(pause);
            user.press(leaves.key);
            user.type(u"2");
            user.press("Tab");
            return at.stored_lines();
        };
        for (const bool is_card : {false, true})
            for (const char* row : rows)
                for (const step& each : steps) {
                    const std::u16string undisturbed = store(is_card, row, each, u"");
                    for (const char16_t* what : events)
                        EXPECT_EQ(win::to_utf8(store(is_card, row, each, what)), win::to_utf8(undisturbed))
                            << is_card << " " << row << " [" << win::to_utf8(what) << "] " << each.key;
                }
        pause = 5000;
        EXPECT_EQ(store(false, "Ctrl+Home", steps[4], u"sort"), u"1 1.00, 2 3.00, two 2.00, ")
            << "he has seen another order";
        pause = 150;
        at.begin(u"end");
        const HWND list = GetDlgItem(user.find(u"Lines"), 1000);
        user.press("F7");
        user.type(u"a");
        at.happens(u"sort");
        at.happens(u"sort up");
        const std::size_t width = gui::ask_window(list).columns.size();
        const draw::rectangle item = gui::ask_window(list, gui::accessible_cell{1, 2}.part(width)).place;
        user.click({draw::point{item.left + 5, item.top + 5}});
        user.type(u"1");
        user.press("Enter");
        user.type(u"2");
        user.press("Tab");
        EXPECT_EQ(at.stored(), u"1a -, 2 1.00, three 3.00, two 2.00, ") << "a click is a look";
        // From the list through the card of the same row, and out of that.
        const auto store_by_card = [&](const char16_t* between) {
            at.begin(u"end");
            user.press("F7");
            user.type(u"p");
            at.happens(u"follow");
            if (*between) at.happens(between);
            user.press("Tab Tab Tab");
            user.type(u"2");
            user.press("Tab");
            user.type(u"3");
            return at.stored();
        };
        EXPECT_EQ(store_by_card(u"sort"), store_by_card(u""));
        constexpr step within{"Home Right Tab", "Home"};
        EXPECT_EQ(store(false, "F7", within, u"sort"), store(false, "F7", within, u""));
        user.close(user.find(u"Lines"));
        user.close(at.clock());
    });
    EXPECT_EQ(tests::run("windows/newrows"), 0);
    screen.pause = 0;
}

// He goes back to the row above, and types there. List and card lead each other to their row.
TEST(TypingNewRows, StoreWhatIsTypedInTheRowAboveThem) {
    enum moment {
        never,
        before_step,
        when_pressed,
        when_asked,
        when_told,
        before_word,
        within_word,
        behind_word,
        in_queue
    };
    constexpr const char16_t* events[] = {
        u"save",      u"refresh", u"refresh and return", u"refresh anew", u"sort",        u"sort up",
        u"sort card", u"filter",  u"insert last",        u"insert below", u"insert above"};
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        clerk at(user);
        screen.pause = 500;
        HWND list = nullptr;
        const auto begin = [&] {
            at.begin(u"end");
            at.happens(u"follow each other");
            SetFocus(list = GetDlgItem(user.find(u"Lines"), 1000));
        };
        const auto click_above = [&] {
            const gui::accessible table = gui::ask_window(list);
            const std::size_t width = table.columns.size();
            const int row = gui::accessible_cell::of(table.current, width).row;
            const draw::rectangle item =
                gui::ask_window(list, gui::accessible_cell{row - 1, 2}.part(width)).place;
            user.click({draw::point{item.left + 5, item.top + 5}});
        };
        const auto store = [&](bool is_new, bool is_card, std::string_view step, moment when,
                               std::u16string_view what) {
            begin();
            user.press(is_new ? "F7" : "Ctrl+End Home");
            user.type(u"n");
            if (is_card) user.press("Tab Tab");
            if (is_card) user.type(u"m");
            if (when == when_pressed) at.happens(u"timer " + std::u16string(what));
            if (when == when_asked) at.happens(u"asked " + std::u16string(what));
            if (when == when_told) at.happens(u"told " + std::u16string(what));
            const auto pass = [&](moment now) {
                if (now == when) at.happens(what);
                let_pass(150);
            };
            pass(before_step);
            if (when == in_queue && step == "Shift+Tab") {
                screen.press_key(VK_SHIFT);
                screen.press_key(VK_TAB);
                screen.release_key(VK_TAB);
                screen.release_key(VK_SHIFT);
                screen.type_letter(u'7');
                at.happens(what);
            } else {
                step == "click" ? click_above() : user.press(step);
                pass(before_word);
                user.type(u"7");
            }
            pass(within_word);
            user.type(u"8");
            pass(behind_word);
            user.press("Tab");
            return win::to_utf8(at.stored_lines());
        };
        const auto try_all = [&](bool is_new, bool is_card, std::string_view step) {
            const std::string undisturbed = store(is_new, is_card, step, never, u"");
            // He clicks on the row that he sees.
            for (int when = step == "click" ? when_asked : before_step; when <= in_queue; ++when)
                for (const char16_t* what : events)
                    EXPECT_EQ(store(is_new, is_card, step, moment(when), what), undisturbed)
                        << is_new << is_card << " " << step << " [" << win::to_utf8(what) << "] at " << when;
        };
        for (const bool is_new : {false, true})
            for (const bool is_card : {false, true})
                for (const char* step : {"Shift+Tab", "Up", "click"}) try_all(is_new, is_card, step);
        EXPECT_EQ(store(false, false, "click", when_asked, u"load"),
                  store(false, false, "click", never, u""));
        // By a command of his own.
        begin();
        user.press("Ctrl+End Home");
        user.type(u"n");
        user.press("F5");
        user.type(u"7");
        user.press("Tab");
        EXPECT_EQ(at.stored(), u"n7 3.00, one 1.00, two 2.00, ");
        user.close(user.find(u"Lines"));
        user.close(at.clock());
    });
    EXPECT_EQ(tests::run("windows/newrows"), 0);
    screen.pause = 0;
}
