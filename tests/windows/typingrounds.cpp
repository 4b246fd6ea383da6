// Somebody fills in rows that several Gridlets show, while timers save, load, sort, filter, add and delete
// them. What is stored in the end is what he has typed, by the code of each record. OV_ROUNDS=1000 does it
// for longer, OV_SEED=7 draws something else.
#include <cstdlib>
#include <map>
#include <random>

#include "gui/accessible.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { list = 1000, card, others, order, log_text };
enum column { code, name, price, amount, due, state, ready, owner, column_count };

// As a timer does it.
void make_happen(HWND window, const std::u16string& what) {
    SetWindowTextW(GetDlgItem(window, order), what.c_str());
    SetWindowTextW(GetDlgItem(window, order), u"");
}

// And he sees it before he goes on.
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

    // False when something else is stored than he has typed.
    bool work() {
        begin();
        for (int step = 0; step < 12; ++step) {
            if (!record_.empty() && chance(4)) {
                if (!go_on()) continue;
            } else if (gridlet_ == at(list) && chance(1)) {
                remove_rows();
                continue;
            } else if (chance(1)) {
                add_row();
                continue;
            } else if (!point()) {
                continue;
            }
            write();
        }
        return is_right();
    }
    bool is_right() {
        let_pass(2000);
        close_list();
        user_.click(at(order));
        record_.clear();
        happens(u"tell");
        const std::u16string stored = tests::text_of(at(log_text)), meant = told();
        EXPECT_EQ(win::to_utf8(stored), win::to_utf8(meant)) << win::to_utf8(steps_);
        return stored == meant;
    }

  private:
    std::size_t below(std::size_t limit) { return random_() % limit; }
    bool chance(std::size_t of_eight) { return below(8) < of_eight; }
    static bool is_list(column of) { return of == state || of == owner; }
    HWND at(int id) const { return GetDlgItem(window_, id); }
    void note(std::u16string_view what) { steps_ += std::u16string(what) + u" "; }
    void let_pass(std::uint32_t time) {
        win::set_tick_count(GetTickCount() + time);
        has_looked_ |= time >= 2000;
    }

    void begin() {
        gui::memory_screen::get()->pause = 0;
        SetFocus(at(order));
        steps_.clear();
        happens(u"habit ");
        happens(u"begin");
        let_pass(5000);
        gui::memory_screen::get()->pause = 500;
        constexpr const char16_t* doings[] = {u"yields", u"sorts", u"filters", u"inserts", u"looks", u""};
        const std::u16string habit =
            u"habit " + std::u16string(below(2) ? u"item " : u"row ") + doings[below(std::size(doings))];
        moves_rows_ = habit.ends_with(u"s") && !habit.ends_with(u"yields");
        happens(habit);
        steps_ = habit;
        gridlet_ = nullptr;
        record_.clear();
        stored_.clear();
        for (int i = 1; i <= 6; ++i)
            stored_[u"a" + number(i)] = {u"", u"name", u"50.00", u"6.00", u"2026-01-05", u"o", u"0", u"17"};
    }
    static std::u16string number(int of) { return win::from_utf8(std::to_string(of)); }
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
    void something_happens(bool is_within = false) {
        constexpr const char16_t* all[] = {u"save",
                                           u"others save",
                                           u"refresh",
                                           u"refresh anew",
                                           u"refresh and return",
                                           u"asks for the row",
                                           u"goes to that row",
                                           u"shares anew",
                                           u"leads",
                                           u"adds a row and goes there",
                                           u"moves",
                                           u"disables",
                                           u"away",
                                           u"other rows",
                                           u"list sort price desc",
                                           u"list sort name",
                                           u"card sort code desc",
                                           u"others sort amount",
                                           u"list filter price < 60",
                                           u"list filter state <> 'd'",
                                           u"card filter ready = 0",
                                           u"others filter"};
        if (is_within && column_ != code && !is_list(column_) && chance(1)) {
            const bool saves = chance(4);
            note(saves ? u"[F7]" : u"[F5]");
            user_.press(saves ? "F7" : "F5");
            return order_.clear();  // he looks where his keys lead then
        }
        std::u16string what = all[below(std::size(all))];
        if (chance(1)) what = u"insert t" + number(++last_);
        if (chance(1)) what = u"delete " + any_other();
        // Behind an answer he sees that his row is hidden, unless he has begun to type.
        if (!leads(what) && (is_within || (sees_row() && !may_hide(what))) && chance(2)) {
            what.insert(0, below(2) ? u"ask " : u"open ");
            answer_later();
        }
        note(u"[" + what + u"]");
        happens(what);
        if (has_looked_) let_pass(500);  // until he sees what has come of it
        const std::u16string its_code = what.substr(what.rfind(u' ') + 1);
        if (what.find(u"insert ") != what.npos) stored_[its_code] = {u"", u"", u"", u"", u"", u"", u"", u""};
        if (what.find(u"delete ") != what.npos && tests::text_of(at(log_text)) == u"done")
            stored_.erase(its_code);
    }
    // Behind an answer he sees where.
    static bool leads(const std::u16string& what) {
        return what == u"leads" || what.find(u"goes") != what.npos;
    }
    // By its filter.
    bool may_hide(const std::u16string& what) const {
        return moves_rows_ || what.find(u"filter") != what.npos || what.find(u"refresh") != what.npos ||
               what == u"other rows";
    }
    std::u16string any_other() {
        if (stored_.empty()) return u"";
        const auto found = std::next(stored_.begin(), static_cast<std::ptrdiff_t>(below(stored_.size())));
        return found->first == record_ ? u"" : found->first;
    }

    // What he sees.
    struct cell {
        std::u16string record;
        column of = code;
        draw::rectangle place;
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
            if (!place) continue;
            const bool is_seen = room.contains(each.place);
            found.push_back(
                {its_record, static_cast<column>(place - 1), is_seen ? each.place : draw::rectangle{}});
        }
        return found;
    }

    // His keys lead through the rows as he has seen them last: at a click, or at the first key behind a
    // pause.
    std::vector<std::u16string> order_now() const {
        std::vector<std::u16string> found;
        for (const cell& each : cells_in(gridlet_))
            if (each.of == name) found.push_back(each.record);
        return found;
    }
    bool sees_row() const {
        const std::vector<std::u16string> all = order_now();
        return std::ranges::count(all, column_ == code ? u"" : record_);
    }
    void look() {
        if (has_looked_) order_ = order_now();
    }
    void press(const char* key) {
        look();
        user_.press(key);
        has_looked_ = false;
    }
    void arrive(const std::u16string& at) {
        const bool is_other = std::exchange(record_, at) != at;
        const bool is_known = order_.empty() || std::ranges::count(order_, at);
        if (is_other && !is_known) order_ = order_now();
        has_looked_ = false;
    }
    // So many rows below. Empty for one that has gone, or that wants a code first, and where scripts of his
    // own may have moved the rows since.
    std::u16string next_record(const std::vector<std::u16string>& order, std::ptrdiff_t by) const {
        const auto now = std::ranges::find(order, record_);
        if (now == order.end() || (moves_rows_ && order != order_now())) return u"";
        const auto place = std::clamp<std::ptrdiff_t>(now - order.begin() + by, 0, std::ssize(order) - 1);
        const std::u16string& next = order[static_cast<std::size_t>(place)];
        return stored_.contains(next) ? next : u"";
    }

    static bool has_open_list() { return SendMessageW(GetFocus(), CB_GETDROPPEDSTATE, 0, 0); }
    // It may cover what he clicks on next.
    void close_list() {
        if (!record_.empty() && is_list(column_) && has_open_list()) user_.press("F4");
    }
    bool point() {
        close_list();
        const HWND before = gridlet_, next = at(static_cast<int>(list + below(3)));
        std::vector<cell> all = cells_in(next);
        // A second click would only set the caret.
        std::erase_if(all, [&](const cell& each) {
            const bool is_here = before == next && each.record == record_ && each.of == column_;
            return is_here || each.of == code || each.record.empty() || !each.place.width();
        });
        if (all.empty()) {
            if (is_list(column_)) record_.clear();  // the next Enter would lead on
            return false;
        }
        gridlet_ = next;
        const cell& chosen = all[below(all.size())];
        note(u"\n  click " + number(GetDlgCtrlID(gridlet_) - list) + u" " + chosen.record + u"." +
             number(chosen.of));
        let_pass(2000);
        if (chosen.of == ready) tick(chosen.record);
        if (before != next) record_.clear();
        column_ = chosen.of;
        is_editing_ = column_ != ready;
        // An editor may cover the upper edge of the next row.
        user_.click({draw::point{chosen.place.left + 5, chosen.place.bottom - 4}});
        has_opened_list_ = has_open_list();
        record_ = chosen.record;
        order_ = order_now();
        has_looked_ = false;
        return true;
    }
    void tick(const std::u16string& in) {
        std::u16string& item = stored_[in][ready];
        item = item == u"1" ? u"0" : u"1";
    }

    // By a key, without a look at what it brings.
    bool go_on() {
        look();
        if (!is_list(column_) && GetDlgCtrlID(gridlet_) != card && chance(3)) return step();
        if (column_ < owner && chance(5)) {
            note(u"Tab");
            column_ = static_cast<column>(column_ + 1);
            has_opened_list_ = false;
            press_tab();
            has_looked_ = false;
            return true;
        }
        if (is_list(column_) && moves_rows_) return false;  // by the first Enter, which takes the choice
        const std::u16string next = next_record(order_, 1);
        if (next.empty() || GetDlgCtrlID(gridlet_) == card) return false;
        note(u"Enter");
        // The first one closes it.
        user_.press(std::exchange(has_opened_list_, false) ? "Enter Enter" : "Enter");
        arrive(next);
        is_editing_ = false;
        return true;
    }

    void press_tab() {
        user_.press("Tab");
        if (moves_rows_ && order_ != order_now()) order_.clear();  // he looks where his keys lead then
        is_editing_ = false;
    }

    bool step() {
        struct key {
            const char* name;
            int rows, columns;
        };
        constexpr int all = 99;
        constexpr key keys[] = {{"Up", -1, 0},   {"Down", 1, 0},         {"Left", 0, -1},     {"Right", 0, 1},
                                {"End", 0, all}, {"Ctrl+Home", -all, 0}, {"Ctrl+End", all, 0}};
        const key& pressed = keys[below(is_editing_ ? 2 : std::size(keys))];
        const bool is_end = std::abs(pressed.rows) == all;  // that he sees
        const std::u16string next = next_record(is_end ? order_now() : order_, pressed.rows);
        const auto its_column = static_cast<column>(std::clamp<int>(column_ + pressed.columns, name, owner));
        if (next.empty() || (next == record_ && its_column == column_)) return false;  // he stays in his text
        column_ = its_column;
        note(win::from_utf8(pressed.name));
        user_.press(pressed.name);
        arrive(next);
        if (is_end) order_ = order_now();
        is_editing_ = false;
        return true;
    }

    void add_row() {
        note(u"\n  new");
        let_pass(2000);
        user_.press("F3");
        gridlet_ = at(list);
        const std::u16string its_code = u"n" + number(++last_);
        record_ = its_code;
        order_ = order_now();
        if (!order_.empty() && order_.back().empty()) order_.pop_back();  // else a filter has hidden it
        order_.push_back(its_code);
        column_ = code;
        has_opened_list_ = false;
        type(its_code);
        press_tab();
        column_ = name;
        stored_[record_] = {u"", u"", u"", u"", u"", u"", u"", u""};
    }

    // By the command of a menu, and maybe the one below as well.
    void remove_rows() {
        close_list();
        if (record_.empty()) {
            let_pass(2000);
            arrive(current_record());
        }
        while (!record_.empty()) {
            note(u"\n  remove " + record_);
            let_pass(150);
            user_.press("F8");
            stored_.erase(record_);
            record_ = current_record();
            order_ = order_now();
            if (chance(2)) something_happens();
            if (chance(5)) record_.clear();
        }
    }
    std::u16string current_record() const {
        const gui::accessible table = gui::ask_window(gridlet_);
        const std::size_t width = table.columns.size();
        const int row = gui::accessible_cell::of(table.current, width).row;
        return row ? gui::ask_window(gridlet_, gui::accessible_cell{row, 2}.part(width)).name : u"";
    }

    void write() {
        if (record_.empty()) return;
        std::u16string typed, item;
        switch (column_) {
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
            case ready:
                if (below(2)) return;
                tick(record_);
                return type(u" ");
            case owner:
                typed = below(2) ? u"Bea" : u"Bea Lee", item = typed.size() > 3 ? u"20" : u"19";
                break;
            default: return;
        }
        std::u16string& stored = stored_[record_][column_];
        if (!is_list(column_) && chance(1)) return empty(stored);
        const std::u16string before = std::exchange(stored, item);
        is_editing_ = true;
        type(typed);
        if (!is_list(column_) && chance(1)) give_up(before);
    }
    void empty(std::u16string& stored) {
        constexpr const char* keys[] = {"Delete", "Backspace", "Ctrl+X"};
        const char* const key = keys[below(std::size(keys))];
        note(win::from_utf8(key));
        press(key);
        is_editing_ |= key == std::string_view("Backspace");
        if (chance(2)) something_happens(is_editing_ && !stored.empty());
        if (chance(2)) {
            note(u"Ctrl+Z");
            press("Ctrl+Z");
        } else {
            stored.clear();
        }
    }
    void give_up(const std::u16string& before) {
        note(u"Escape");
        press("Escape");
        stored_[record_][column_] = before;
        is_editing_ = false;
    }
    void type(std::u16string_view text) {
        rest_ = text;
        while (!rest_.empty()) {
            const bool is_first = rest_.size() == text.size();
            if (chance(2)) something_happens(!is_first);
            // A search ends with a pause.
            type_next(chance(1) && !is_first && !is_list(column_) ? 2000 : 150);
        }
        note(u"");
        if (chance(2)) something_happens();
    }
    void type_next(std::uint32_t pause) {
        if (rest_.empty()) return;
        let_pass(pause);
        steps_ += rest_.front();
        look();
        user_.type(rest_.substr(0, 1));
        has_looked_ = false;
        rest_.remove_prefix(1);
    }
    // He has some letters in his fingers before he sees it.
    void answer_later() {
        user_.then([this] {
            for (std::size_t i = below(4); i; --i) type_next(150);
            let_pass(2000);
            note(u"[answers]");
            user_.press("Enter");
        });
    }

    tests::user& user_;
    const HWND window_;
    std::mt19937 random_;
    std::u16string steps_;
    std::map<std::u16string, record> stored_;
    bool moves_rows_ = false;  // a script, when he has done with an item
    int last_ = 0;
    HWND gridlet_ = nullptr;
    std::u16string record_;              // in which he means to be; empty: he has to look
    std::vector<std::u16string> order_;  // of the rows as he has seen them; empty: he has to look
    bool has_looked_ = false;            // since his latest key
    column column_ = code;
    bool has_opened_list_ = false;  // by his click, and not by a letter
    bool is_editing_ = false;       // its text, in which some keys lead
    std::u16string_view rest_;      // that he is about to type
};

}  // namespace

TEST(TypingRounds, StoreWhatWasTypedInEachRecord) {
    tests::user user;
    user.then([&] {
        clerk at(user, tests::seed());
        for (int turn = 0, wrong = 0; turn < tests::given("OV_ROUNDS", 100) && wrong < 5; ++turn)
            wrong += !at.work();
        gui::memory_screen::get()->pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/rounds"), 0);
}

// As when a colleague has deleted it. He writes on without a pause, before the window has shown it or later.
TEST(TypingRounds, ChangeNoOtherRowWhenHisIsDiscarded) {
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

// What letters have found in an open list counts before the script of the key leads on.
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

// A timer retrieves the rows anew while a question stands. What that does is for the row that he has seen.
TEST(TypingRounds, RemoveTheRowThatHeIsAskedAbout) {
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
        // Nor another one when that has gone.
        happens(u"begin");
        SetFocus(GetDlgItem(window, list));
        user.press("Ctrl+Home");
        user.then([&] {
            happens(u"a colleague deletes the first one");
            happens(u"refresh");
            user.press("Enter");
        });
        {
            const win::brought_about click(win::count_act());
            happens(u"ask deletes");
        }
        happens(u"tell");
        const std::u16string left = tests::text_of(GetDlgItem(window, log_text));
        EXPECT_TRUE(left.starts_with(u"a2|")) << win::to_utf8(left);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/rounds"), 0);
}

// He sees the rows as they were before, since nothing was painted yet.
TEST(TypingRounds, ChangeTheRowThatHeHasClicked) {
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

// Its key is that of a row which has gone, and which he has seen in another Gridlet.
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

// He has deleted the one above a new row that a timer has added. Another timer's filter leaves him there.
TEST(TypingRounds, RemoveTheRowThatHeSees) {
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
