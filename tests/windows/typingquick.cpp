// Keys come from the screen's thread at any moment, several at a time, and scripts that get them first do
// different things. OV_ROUNDS=1000 does it for longer, OV_SEED=7 draws something else.
#include <random>
#include <set>
#include <thread>

#include "gui/user.h"
#include "run.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { order = 1000, told, list, card, plain, town, code, letter };
constexpr control_id fields[] = {plain, town, code, letter};

class form {
  public:
    explicit form(tests::user& user) : window_(user.find(u"Quick")) {}

    HWND window() const { return window_; }
    HWND at(control_id control) const { return GetDlgItem(window_, control); }
    void begin(const std::u16string& habit) const {
        SetFocus(at(order));
        happens(u"begin " + habit);
        for (const control_id each : fields) SetWindowTextW(at(each), u"");
        win::set_tick_count(GetTickCount() + 5000);
    }
    std::string stored() const {
        happens(u"tell");
        std::u16string all = tests::text_of(at(told));
        for (const control_id each : fields) all += u"|" + tests::text_of(at(each));
        return win::to_utf8(all);
    }

  private:
    void happens(const std::u16string& what) const {
        SetWindowTextW(at(order), what.c_str());
        SetWindowTextW(at(order), u"");
    }

    const HWND window_;
};

// A quick typist, who presses the next key before the last one is let go, and corrects wrong letters.
class typist {
  public:
    typist(const form& on, std::uint32_t seed) : on_(on), random_(seed) {}

    std::size_t below(std::size_t limit) { return random_() % limit; }
    // Types lines and fields, and returns what must be stored. `sees_records`: also clicks on records.
    std::string work(bool sees_records) {
        sees_ = sees_records;
        std::set<std::string> lines;
        steps.clear();
        for (std::size_t left = below(4); left; --left) lines.insert(add_line());
        std::string all;
        for (const std::string& each : lines) all += each;
        for (const control_id each : fields) {
            all += "|";
            if (below(2)) all += write_in(each, {20, 8});
        }
        let_go();
        return all;
    }

    std::string steps;
    std::atomic<int> pauses{0};  // how often the program had nothing to do, and has shown all

  private:
    // Waits until the program has shown all, as a user looks before a click.
    void look() const {
        for (const int before = pauses; sees_ && pauses < before + 2;)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    std::string add_line() {
        press(VK_F1 + 6, "\n{F7}");
        const std::string article = write(6, 'a', 26);
        press(VK_TAB, "{Tab}");
        std::string amount = write(1, '1', 9);
        amount += write(below(3), '0', 10);
        const std::string remark = sees_ && below(2) ? write_in(card, {150, 75}) : "";
        if (below(2)) press(VK_TAB, "{Tab}");
        return article + "|" + amount + "|" + remark + ";";
    }
    std::string write_in(control_id field, POINT place) {
        gui::memory_screen& screen = *gui::memory_screen::get();
        let_go();
        look();
        ClientToScreen(on_.at(field), &place);
        screen.move({place.x, place.y});
        screen.press(1);
        screen.release(1);
        steps += "{click " + std::to_string(field - order) + "}";
        return write(3 + below(15), 'a', 26);
    }
    std::string write(std::size_t count, char first, std::size_t letters) {
        std::string text;
        for (; count; --count) {
            const std::size_t wrong = below(6) ? 0 : 1 + below(3);
            for (std::size_t i = 0; i < wrong; ++i) press_letter(first, letters);
            if (wrong && below(3) == 0) wait(20'000);
            for (std::size_t i = 0; i < wrong; ++i) press(VK_BACK, "<");
            text += press_letter(first, letters);
        }
        return text;
    }
    char press_letter(char first, std::size_t letters) {
        const char drawn = static_cast<char>(static_cast<std::size_t>(first) + below(letters));
        press(static_cast<std::uint16_t>(std::toupper(drawn)), {&drawn, 1});
        return drawn;
    }
    void press(std::uint16_t key, std::string_view name) {
        gui::memory_screen& screen = *gui::memory_screen::get();
        steps += name;
        wait(1000);
        if (held_ == key) let_go();
        screen.press_key(key);
        const std::uint16_t last = std::exchange(held_, key);
        wait(500);
        if (last) screen.release_key(last);
        if (below(2)) let_go();
    }
    void let_go() {
        if (held_) gui::memory_screen::get()->release_key(std::exchange(held_, std::uint16_t{}));
    }
    void wait(std::size_t longest) {
        if (below(3)) std::this_thread::sleep_for(std::chrono::microseconds(below(longest)));
    }

    const form& on_;
    std::mt19937 random_;
    std::uint16_t held_ = 0;
    bool sees_ = false;
};

}  // namespace

TEST(TypingThreads, StoreEachLetterWhateverRunsMeanwhile) {
    constexpr const char16_t* habits[] = {u"",       u"saves", u"sorts", u"disables",
                                          u"yields", u"lends", u"posts"};
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        user.takes_first = app::take_shortcut;
        const form on(user);
        typist clerk(on, tests::seed());
        screen.pause = 500;
        for (int round = 0; round < tests::given("OV_ROUNDS", 40) && !testing::Test::HasFailure(); ++round) {
            const std::u16string habit = habits[clerk.below(std::size(habits))];
            on.begin(habit);
            std::string meant;
            std::atomic<bool> works{true};
            std::thread typing([&] {
                meant = clerk.work(true);
                works = false;
            });
            user.wait_for([&] {
                ++clerk.pauses;
                return !works;
            });
            typing.join();
            user.wait();
            EXPECT_EQ(on.stored(), meant) << win::to_utf8(habit) << clerk.steps;
        }
        screen.pause = 0;
        user.close(on.window());
    });
    EXPECT_EQ(tests::run("windows/quick"), 0);
}

// A busy computer: the keys were pressed without a pause, and the program gets to each of them much later.
TEST(TypingAhead, StandsStillBetweenKeysAndStoresEachLetter) {
    constexpr const char16_t* habits[] = {u"",       u"saves", u"sorts", u"disables",
                                          u"yields", u"lends", u"posts"};
    constexpr std::uint32_t stall = 1500;
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    std::mt19937 random(tests::seed());
    bool is_busy = false;
    user.then([&] {
        user.takes_first = [&](const MSG& message) {
            if (is_busy && random() % 8 == 0) win::set_tick_count(GetTickCount() + stall);
            return app::take_shortcut(message);
        };
        const form on(user);
        typist clerk(on, tests::seed());
        screen.pause = 500;
        for (int round = 0; round < tests::given("OV_ROUNDS", 20) && !testing::Test::HasFailure(); ++round) {
            const std::u16string habit = habits[clerk.below(std::size(habits))];
            on.begin(habit);
            const std::string meant = clerk.work(false);
            is_busy = true;
            user.wait();
            is_busy = false;
            EXPECT_EQ(on.stored(), meant) << win::to_utf8(habit) << clerk.steps;
        }
        screen.pause = 0;
        user.close(on.window());
    });
    EXPECT_EQ(tests::run("windows/quick"), 0);
}

// The event `key` comes before the letter.
TEST(TypingInGridlets, LettersFollowWhereAScriptOfTheirKeyLeads) {
    struct trial {
        const char16_t *habit, *typed;
        const char* stored;
    };
    constexpr trial trials[] = {{u"", u"abcx\b1", "abc1|1|;||||"},
                                {u"leads", u"abc12", "abc|12|;||||"},
                                {u"leads and yields", u"abc12", "abc|12|;||||"},
                                {u"keeps", u"xaxbcx\b1", "abc1|1|;||||"}};
    tests::user user;
    user.then([&] {
        user.takes_first = app::take_shortcut;
        const form on(user);
        for (const auto& [habit, typed, stored] : trials) {
            on.begin(habit);
            user.press("F7");
            user.type(typed);
            EXPECT_EQ(on.stored(), stored) << win::to_utf8(habit);
        }
        user.close(on.window());
    });
    EXPECT_EQ(tests::run("windows/quick"), 0);
}
