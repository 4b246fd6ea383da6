// Somebody walks through the rows of a Gridlet and types, while timers refresh, sort and filter them. What he
// types is for the item that his latest key or click led to.
#include <cstring>
#include <map>
#include <random>

#include "gui/user.h"
#include "run.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { rows = 1000, order, told, others };

class walker {
  public:
    explicit walker(tests::user& user) : user_(user), window_(user.find(u"Walking")) {
        user.takes_first = app::take_shortcut;
    }

    HWND window() const { return window_; }
    HWND at(int id) const { return GetDlgItem(window_, id); }
    // As a timer would.
    void happens(std::u16string_view what) {
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
        user_.wait();
    }
    std::u16string tell(std::u16string_view what) {
        happens(what);
        return tests::text_of(at(told));
    }
    // Into the third row, whose record is 3.
    void begin(std::string_view keys = "Home Right") {
        SetFocus(at(order));
        happens(u"begin");
        SetFocus(at(rows));
        user_.press("Ctrl+Home Down Down");
        user_.press(keys);
    }
    // The record whose price is 77 then; 0 for none.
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
        std::uint32_t looks;  // so many milliseconds
        int record;
    } cases[] = {{u"retrieve", 0, 3},
                 {u"retrieve", 60'000, 3},
                 {u"refresh", 60'000, 3},
                 {u"others add", 60'000, 3},
                 {u"by price", 60'000, 3},
                 {u"without 3", 1000, 3},
                 {u"without 3", 5000, 1},
                 {u"others few", 1000, 3},
                 {u"others delete", 1000, 0},
                 {u"others delete", 5000, 1},
                 {u"delete 3", 1000, 0},
                 {u"delete 3", 5000, 4},
                 {u"first", 0, 1}};
    tests::user user;
    user.then([&] {
        walker at(user);
        for (const auto& [what, looks, record] : cases) {
            at.begin();
            at.happens(what);
            win::set_tick_count(GetTickCount() + looks);
            EXPECT_EQ(at.type_price(), record) << win::to_utf8(what) << " " << looks;
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

TEST(Walking, FollowsHisOwnCommands) {
    constexpr struct {
        const char *steps, *command;
        int record;
    } cases[] = {{"Home Right", "F5", 3}, {"Home Right", "Ctrl+F", 1}, {"Ctrl+Home Home Right", "Ctrl+N", 0}};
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

// A timer leads nobody away who goes on without a pause.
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

TEST(Walking, ChoosesFromAListForTheRowThatWasClicked) {
    tests::user user;
    user.then([&] {
        walker at(user);
        for (const char16_t* const what :
             {u"retrieve", u"refresh", u"others add", u"by note", u"without 3"}) {
            at.begin("End");
            user.press("F4");
            at.happens(what);
            user.type(u"late");
            user.press("Enter");
            EXPECT_NE(at.tell(u"stored").find(u"3 3.00 note 2026-01-05 l"), std::u16string::npos)
                << win::to_utf8(what);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}

TEST(Walking, StoresWhatIsTypedOnTheWay) {
    constexpr struct {
        int column;
        const char16_t *typed, *stored;
    } texts[] = {{2, u"12.50", u"12.50"},
                 {2, u"7", u"7.00"},
                 {3, u"a long note", u"a long note"},
                 {3, u"x", u"x"},
                 {4, u"05/03/2027", u"2027-03-05"},
                 {5, u"late", u"l"}};
    constexpr const char* steps[] = {"Tab",  "Shift+Tab", "Enter", "Up", "Down",
                                     "Left", "Right",     "Home",  "End"};
    constexpr const char16_t* happenings[] = {u"retrieve", u"refresh", u"others add", u"by price",
                                              u"by note",  u"few",     u"others few", u"without 3",
                                              u"all",      u"insert"};
    std::mt19937 random(1);
    const auto any = [&](const auto& of) { return of[random() % std::size(of)]; };
    tests::user user;
    user.then([&] {
        walker at(user);
        for (int walk = 0; walk < 40; ++walk) {
            at.begin();
            std::map<std::pair<int, int>, std::u16string> model;
            for (int id = 1; id <= 6; ++id) {
                model[{id, 1}] = std::u16string(1, static_cast<char16_t>(u'0' + id));
                model[{id, 2}] = model[{id, 1}] + u".00";
                model[{id, 3}] = u"note";
                model[{id, 4}] = u"2026-01-05";
                model[{id, 5}] = u"o";
            }
            std::u16string told;
            const auto interrupt = [&] {
                for (auto count = random() % 3; count; --count) {
                    const std::u16string_view what = any(happenings);
                    told.append(u" [").append(what).append(u"] ");
                    at.happens(what);
                }
            };
            for (int step = 0; step < 20; ++step) {
                const char* const key = any(steps);
                told += u" " + std::u16string(key, key + std::strlen(key)) + u" ";
                user.press(key);
                const std::u16string here = at.tell(u"here");
                const int column = here.empty() ? 0 : here.back() - u'0',
                          id = here.size() == 3 ? here[0] - u'0' : 0;
                const auto& text = any(texts);
                interrupt();
                if (id < 1 || text.column != column) continue;
                told += here + u": ";
                for (const char16_t letter : std::u16string_view(text.typed)) {
                    told += letter;
                    user.type({&letter, 1});
                    interrupt();
                }
                model[{id, column}] = text.stored;
                user.press("Tab");
            }
            std::u16string expected;
            for (const auto& [item, text] : model) expected += text + u" ";
            ASSERT_EQ(at.tell(u"stored"), expected) << win::to_utf8(told);
        }
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/walking"), 0);
}
