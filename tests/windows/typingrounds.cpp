// The user fills in rows that several Gridlets show, while timers save, load, sort, filter, add and delete
// them. What is stored in the end must be what was typed, by the code of each record. OV_ROUNDS=1000 does it
// for longer, OV_SEED=7 draws something else.
#include <map>
#include <random>

#include "gui/accessible.h"
#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { list = 1000, card, others, order, log_text };
enum column : int { code, name, price, amount, due, state, ready, owner, column_count };

// Makes the program do something by itself, as a timer would.
void make_happen(HWND window, const std::u16string& what) {
    SetWindowTextW(GetDlgItem(window, order), what.c_str());
    SetWindowTextW(GetDlgItem(window, order), u"");
}

// Returns a function that makes the program do something, and waits until the window shows it.
auto seen_to_happen(tests::user& user, HWND window) {
    return [&user, window](const std::u16string& what) {
        make_happen(window, what);
        user.wait();
    };
}

using record = std::array<std::u16string, column_count>;

class clerk {
  public:
    clerk(tests::user& user, std::uint32_t seed) : user_(user), window_(user.find(u"Rounds")), random_(seed) {
        user.takes_first = app::take_shortcut;
    }

    HWND window() const { return window_; }

    // Returns false when something else is stored than what was typed.
    bool work() {
        begin();
        for (int step = 0; step < 12; ++step) {
            const auto drawn = below(8);
            if (drawn == 0) add_row();
            if (drawn == 1 && gridlet_ == at(list)) remove_row();
            if (drawn > 1 && (drawn > 4 || !go_on())) point();
            write();
        }
        happens(u"tell");
        const std::u16string stored = tests::text_of(at(log_text)), meant = told();
        EXPECT_EQ(win::to_utf8(stored), win::to_utf8(meant)) << win::to_utf8(steps_);
        return stored == meant;
    }

  private:
    std::size_t below(std::size_t limit) { return random_() % limit; }
    HWND at(int id) const { return GetDlgItem(window_, id); }
    void note(std::u16string_view what) { steps_ += std::u16string(what) + u" "; }
    static std::u16string number(int of) { return win::from_utf8(std::to_string(of)); }

    void begin() {
        SetFocus(at(order));
        happens(u"habit ");
        happens(u"begin");
        constexpr const char16_t* doings[] = {u"yields", u"sorts", u"filters", u"inserts", u"looks", u""};
        steps_ = u"habit " + std::u16string(below(2) ? u"item " : u"row ") + doings[below(std::size(doings))];
        happens(steps_);
        gridlet_ = nullptr;
        stored_.clear();
        for (int i = 1; i <= 6; ++i)
            stored_[u"a" + number(i)] = {u"", u"name", u"50.00", u"6.00", u"2026-01-05", u"o", u"0", u"17"};
    }
    std::u16string told() const {
        std::u16string all;
        for (const auto& [its_code, items] : stored_) {
            all += its_code + u"|";
            for (std::size_t i = name; i < column_count; ++i) all += items[i] + u"|";
            all += u"\n";
        }
        return all;
    }

    void happens(const std::u16string& what) {
        make_happen(window_, what);
        user_.wait();
    }
    // What a timer does with the rows while the user is in one of them.
    void something_happens() {
        constexpr const char16_t* all[] = {u"save",
                                           u"others save",
                                           u"refresh",
                                           u"refresh anew",
                                           u"refresh and return",
                                           u"asks for the row",
                                           u"goes to that row",
                                           u"leads",
                                           u"adds a row and goes there",
                                           u"moves",
                                           u"other rows",
                                           u"list sort price desc",
                                           u"list sort name",
                                           u"card sort code desc",
                                           u"others sort amount",
                                           u"list filter price < 60",
                                           u"list filter state <> 'd'",
                                           u"card filter ready = 0",
                                           u"others filter"};
        std::u16string what = all[below(std::size(all))];
        if (!below(8)) what = u"insert t" + number(++last_);
        if (!below(8) && !stored_.empty()) {
            const auto other =
                std::next(stored_.begin(), static_cast<std::ptrdiff_t>(below(stored_.size())))->first;
            if (other != current().record) what = u"delete " + other;
        }
        note(u"[" + what + u"]");
        happens(what);
        const std::u16string its_code = what.substr(what.rfind(u' ') + 1);
        if (what.starts_with(u"insert ")) stored_[its_code] = {u"", u"", u"", u"", u"", u"", u"", u""};
        if (what.starts_with(u"delete ") && tests::text_of(at(log_text)) == u"done") stored_.erase(its_code);
    }

    // An item as the user sees it.
    struct cell {
        std::u16string record;
        column of = code;
        draw::rectangle place = {};
    };
    std::vector<cell> cells_in(HWND gridlet) const {
        std::vector<cell> found;
        const gui::accessible table = gui::ask_window(gridlet);
        RECT area;
        GetClientRect(gridlet, &area);
        POINT corner{0, 0};
        ClientToScreen(gridlet, &corner);
        constexpr int headings = 30;
        const auto room =
            draw::rectangle::at({corner.x, corner.y + headings}, {area.right, area.bottom - headings});
        const std::size_t width = table.columns.size();
        std::u16string its_record;
        for (std::size_t part = width + 1; part <= static_cast<std::size_t>(table.parts); ++part) {
            const gui::accessible each = gui::ask_window(gridlet, static_cast<std::intptr_t>(part));
            const std::size_t place = (part - 1) % width;
            if (place == 1) its_record = each.name;
            if (place > 1 && !its_record.empty() && room.contains(each.place))
                found.push_back({its_record, static_cast<column>(place - 1), each.place});
        }
        return found;
    }
    cell current() const {
        if (!gridlet_ || !(GetFocus() == gridlet_ || IsChild(gridlet_, GetFocus()))) return {};
        const gui::accessible table = gui::ask_window(gridlet_);
        const std::size_t width = table.columns.size();
        const auto here = gui::accessible_cell::of(table.current, width);
        if (!here.row) return {};
        return {gui::ask_window(gridlet_, gui::accessible_cell{here.row, 2}.part(width)).name,
                static_cast<column>(here.column - 2)};
    }

    void point() {
        gridlet_ = at(static_cast<int>(list + below(3)));
        std::vector<cell> all = cells_in(gridlet_);
        std::erase_if(all, [](const cell& each) { return each.of == ready; });  // a click would tick it
        if (all.empty()) return;
        const cell& chosen = all[below(all.size())];
        note(u"\n  click " + number(GetDlgCtrlID(gridlet_) - list) + u" " + chosen.record + u"." +
             number(chosen.of));
        // An editor may cover the upper edge of the next row.
        user_.click({draw::point{chosen.place.left + 5, chosen.place.bottom - 4}});
    }
    bool go_on() {
        constexpr const char* keys[] = {"Tab", "Shift+Tab", "Enter", "Up", "Down", "Ctrl+Home", "Ctrl+End"};
        if (current().record.empty()) return false;
        const char* const key = keys[below(std::size(keys))];
        note(u"\n  " + win::from_utf8(key));
        user_.press(key);
        return true;
    }
    void add_row() {
        const std::u16string its_code = u"n" + number(++last_);
        note(u"\n  new");
        user_.press("F3");
        gridlet_ = at(list);
        if (!current().record.empty()) return;  // a script has hidden the new row
        type(its_code);
        stored_[its_code] = {u"", u"", u"", u"", u"", u"", u"", u""};
    }
    void remove_row() {
        const std::u16string record = current().record;
        if (record.empty()) return;
        note(u"\n  remove " + record);
        user_.press("F8");
        stored_.erase(record);
    }

    void write() {
        const cell here = current();
        if (!stored_.contains(here.record)) return;
        std::u16string typed, item;
        switch (here.of) {
            case name:
                for (std::size_t i = 2 + below(6); i; --i) typed += static_cast<char16_t>(u'a' + below(26));
                item = typed;
                break;
            case price:
            case amount:
                typed = number(static_cast<int>(10 + below(900)));
                item = typed + u".50";
                typed += u".5";
                break;
            case due: typed = u"07/07/2027", item = u"2027-07-07"; break;
            case state: typed = below(2) ? u"done" : u"waits", item = typed.substr(0, 1); break;
            case ready: typed = u" ", item = stored_[here.record][ready] == u"1" ? u"0" : u"1"; break;
            case owner:
                typed = below(2) ? u"Bea" : u"Bea Lee", item = typed.size() > 3 ? u"20" : u"19";
                break;
            default: return;
        }
        stored_[here.record][here.of] = item;
        type(typed);
    }
    void type(std::u16string_view text) {
        for (const char16_t letter : text) {
            steps_ += letter;
            user_.type({&letter, 1});
            if (!below(4)) something_happens();
        }
        note(u"Tab");
        user_.press("Tab");
    }

    tests::user& user_;
    const HWND window_;
    std::mt19937 random_;
    std::u16string steps_;
    std::map<std::u16string, record> stored_;
    int last_ = 0;
    HWND gridlet_ = nullptr;
};

}  // namespace

TEST(TypingRounds, StoreWhatWasTypedInEachRecord) {
    tests::user user;
    user.then([&] {
        clerk at(user, tests::seed());
        for (int turn = 0, wrong = 0; turn < tests::given("OV_ROUNDS", 100) && wrong < 5; ++turn)
            wrong += !at.work();
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/rounds"), 0);
}

// The row in which the user types is discarded, as when a colleague has deleted it. The user types on without
// a pause, in some cases before the window has shown the change.
TEST(TypingRounds, ChangeNoOtherRowWhenTheUsersIsDiscarded) {
    constexpr const char16_t* happenings[] = {u"",
                                              u"list sort name",
                                              u"list filter price < 60",
                                              u"list filter id > 3",
                                              u"card filter id > 3",
                                              u"moves",
                                              u"refresh and return",
                                              u"discards",
                                              u"disables"};
    constexpr int letters = 20;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Rounds");
        gui::memory_screen& screen = *gui::memory_screen::get();
        const auto let_pass = [](std::uint32_t time) { win::set_tick_count(GetTickCount() + time); };
        const auto happens = [&](const std::u16string& what) { make_happen(window, what); };
        const auto begin = [&](int gridlet) {
            screen.pause = 0;
            SetFocus(GetDlgItem(window, order));
            happens(u"begin");
            for (int i = 0; i < 30; ++i) happens(u"insert b" + win::from_utf8(std::to_string(i)));
            happens(u"refresh");
            user.wait();
            let_pass(5000);
            screen.pause = 500;
            SetFocus(GetDlgItem(window, gridlet));
            user.press("Ctrl+Home Home Right Right");
        };
        const auto store = [&](int gridlet, const char16_t* then, int moment, bool is_shown) {
            begin(gridlet);
            user.type(u"tea");
            happens(gridlet == list ? u"discards" : u"card discards");
            if (is_shown) user.wait();
            for (int i = 0; i < letters; ++i) {
                if (i == moment) {
                    let_pass(moment * 1000U);
                    happens(then);
                }
                if (i == 5) user.press("Home");
                user.type(u"x");
                let_pass(150);
            }
            SetFocus(GetDlgItem(window, order));
            happens(u"tell");
            return tests::text_of(GetDlgItem(window, log_text));
        };
        for (const int gridlet : {list, card})
            for (const char16_t* const then : happenings)
                for (const int moment : {0, 3, 15})
                    for (const bool is_shown : {false, true}) {
                        const std::u16string stored = store(gridlet, then, moment, is_shown);
                        EXPECT_EQ(stored.find(u'x'), stored.npos)
                            << gridlet << " [" << win::to_utf8(then) << "] " << moment << " " << is_shown;
                    }
        screen.pause = 0;
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/rounds"), 0);
}

// The row that letters have found in an open list is taken before the script of Enter leads on.
TEST(TypingRounds, StoreWhatEnterHasFoundForAScriptOfIt) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Rounds");
        const auto happens = seen_to_happen(user, window);
        happens(u"begin");
        happens(u"habit leads on");
        SetFocus(GetDlgItem(window, list));
        for (const auto& [way, typed] : {std::pair{"End", u"be"}, {"End Left Left", u"d"}}) {
            user.press("Ctrl+Home");
            user.press(way);
            user.type(typed);
            user.press("Enter");
            user.type(typed);
            user.press("Enter");
        }
        happens(u"tell");
        const std::u16string stored = tests::text_of(GetDlgItem(window, log_text));
        EXPECT_TRUE(
            stored.starts_with(u"a1|name|50.00|6.00|2026-01-05|d|0|19|\n"
                               u"a2|name|50.00|6.00|2026-01-05|d|0|19|\n"))
            << win::to_utf8(stored);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/rounds"), 0);
}

// A timer retrieves the rows anew while a question stands. The command that asks must delete the row that the
// user saw when the question came.
TEST(TypingRounds, RemoveTheRowThatTheUserIsAskedAbout) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Rounds");
        const auto happens = [&](const char16_t* what) { make_happen(window, what); };
        for (const char* const item : {"", "F2", "X"}) {
            SetFocus(GetDlgItem(window, order));
            happens(u"begin");
            SetFocus(GetDlgItem(window, list));
            user.press("Ctrl+Home Down Down Right Right");
            user.press(item);
            user.then([&] {
                happens(u"a colleague deletes the first one");
                happens(u"refresh and return");
                user.wait();
                happens(u"deletes");
                user.press("Enter");
            });
            happens(u"ask nothing");
            happens(u"tell");
            const std::u16string stored = tests::text_of(GetDlgItem(window, log_text));
            EXPECT_EQ(stored.find(u"a3|"), stored.npos) << win::to_utf8(stored);
            EXPECT_NE(stored.find(u"a4|"), stored.npos) << win::to_utf8(stored);
        }
        // When that row has gone meanwhile, no other one may be deleted.
        for (const char16_t* const what : {u"refresh", u"discards"}) {
            happens(u"begin");
            SetFocus(GetDlgItem(window, list));
            user.press("Ctrl+Home");
            user.then([&] {
                happens(u"a colleague deletes the first one");
                happens(what);
                user.press("Enter");
            });
            {
                const win::brought_about click(win::count_act());
                happens(u"ask deletes");
            }
            happens(u"tell");
            const std::u16string left = tests::text_of(GetDlgItem(window, log_text));
            EXPECT_TRUE(left.starts_with(u"a2|")) << win::to_utf8(left);
        }
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/rounds"), 0);
}

// The rows change, and the user clicks before they are painted anew. The click is for the row that was seen
// there.
TEST(TypingRounds, ChangeTheRowThatTheUserHasClicked) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Rounds"), rows = GetDlgItem(window, list);
        for (const char16_t* const what : {u"insert t1", u"list sort code desc", u"list filter id > 1",
                                           u"moves", u"a colleague deletes the first one"}) {
            make_happen(window, u"begin");
            user.wait();
            constexpr gui::accessible_cell second{2, 3};
            const draw::point there =
                gui::ask_window(rows, second.part(gui::ask_window(rows).columns.size())).place.corner();
            make_happen(window, what);
            make_happen(window, u"refresh and return");
            gui::memory_screen& screen = *gui::memory_screen::get();
            screen.move(there + draw::point{5, 5});
            screen.press(1);
            screen.release(1);
            user.type(u"tea");
            user.click(GetDlgItem(window, order));
            make_happen(window, u"tell");
            const std::u16string stored = tests::text_of(GetDlgItem(window, log_text));
            EXPECT_NE(stored.find(u"a2|tea|"), stored.npos) << win::to_utf8(what) << win::to_utf8(stored);
        }
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/rounds"), 0);
}

// The key of the new row belonged to a row that has gone, and that the user had chosen in another Gridlet.
TEST(TypingRounds, GoOnInANewRowThatHasTheKeyOfAnOldOne) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Rounds");
        const auto happens = seen_to_happen(user, window);
        const auto go_to = [&](control_id gridlet) {
            const win::brought_about click(win::count_act());
            SetFocus(GetDlgItem(window, gridlet));
        };
        happens(u"begin");
        gui::memory_screen::get()->pause = 500;
        go_to(others);
        user.press("Ctrl+Home");
        for (const char16_t* const what : {u"refresh", u"delete a6", u"refresh", u"insert t1"}) happens(what);
        go_to(list);
        user.press("Ctrl+Home Home Right");
        user.type(u"te");
        happens(u"refresh");
        user.type(u"a");
        gui::memory_screen::get()->pause = 0;
        happens(u"tell");
        const std::u16string stored = tests::text_of(GetDlgItem(window, log_text));
        EXPECT_NE(stored.find(u"t1|tea|"), stored.npos) << win::to_utf8(stored);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/rounds"), 0);
}

// The user deletes the first row, and comes to a new one that a timer has added. Another timer's filter must
// leave that row there, so that the next command deletes it.
TEST(TypingRounds, RemoveTheRowThatTheUserSees) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Rounds");
        const auto happens = seen_to_happen(user, window);
        happens(u"begin");
        happens(u"insert t1");
        happens(u"insert t2");
        SetFocus(GetDlgItem(window, list));
        user.press("Ctrl+Home F8");
        happens(u"list filter state <> 'd'");
        user.press("F8");
        happens(u"tell");
        const std::u16string stored = tests::text_of(GetDlgItem(window, log_text));
        EXPECT_TRUE(stored.starts_with(u"a1|")) << win::to_utf8(stored);
        EXPECT_EQ(stored.find(u"t1|"), stored.npos) << win::to_utf8(stored);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/rounds"), 0);
}
