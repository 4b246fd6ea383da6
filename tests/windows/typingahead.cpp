// A key counts when all that the earlier keys and presses have begun has ended, or waits for people.
#include <random>

#include "gui/typing.h"
#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

// Checks that keys and clicks pressed ahead give what they give when each has its turn. Tests
// queue callbacks with user.then(), and tests::run() then runs windows/ahead, whose window they
// work through a typist: it presses keys on the memory screen, makes things happen by words
// written into the order control, and reads the log. The random tests play their steps singly to
// get a model, then again in groups beside scripts, and compare; the others expect fixed results.
// The last callback of a test sets the pause to 0 and closes the window.
enum control_id { rows = 1000, order, log_text, line, halt, told };

// Clicks stand for themselves, too: on an item of the Gridlet, or on another control.
constexpr char16_t first_click = 0xE000;
// Packs a click into one character, so that it can stand among keys: click_on(1, 3) is 0xE000 +
// 0x10 + 3 = 0xE013. Rows must start at 1, as click() takes row 0 for a control, and columns must
// stay below 16.
constexpr char16_t click_on(int row, int column) {
    return static_cast<char16_t>(first_click + 0x10 * row + column);
}
// The distance from rows takes the column's place: line is 1003 and gives 0xE003. An id must lie
// less than 16 above rows.
constexpr char16_t click_on(control_id control) {
    return static_cast<char16_t>(first_click + control - rows);
}

// All keys of a step are pressed at once, as a scanner or a practised hand does.
struct step {
    const char16_t* typed;  // F3 to F5 stand for themselves, and what a window asks follows them
    bool asks = false;
};
// Tab stands twice and is drawn twice as often. The c behind F3 is written \x63 because c is a hex
// digit, and \xF003c would be read as a single escape.
constexpr step steps[] = {{u"ab"},  {u"7"},      {u"\t"},     {u"\t"},
                          {u"x\t"}, {u"\xF004"}, {u"\xF005"}, {u"\xF003\x63\r", true}};

class typist {
  public:
    explicit typist(tests::user& user) : user_(user), window_(user.find(u"Ahead")) {
        user.takes_first = app::take_shortcut;
    }

    HWND at(int id) const { return GetDlgItem(window_, id); }
    HWND window() const { return window_; }
    // The text is cleared again so that the same word is a change when it comes twice running, as
    // work may.
    void happens(std::u16string_view what) {
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
    }
    // Gives each round the same start. The clock jumps past the double-click time, so that the
    // next click can't pair with one of the round before. The focus goes to line first, so that
    // the Gridlet has been left when begin happens and is entered anew. The long pause is set
    // last, so that it holds for the test's own keys and not for these.
    void begin() {
        gui::memory_screen::get()->pause = 0;
        win::set_tick_count(GetTickCount() + GetDoubleClickTime() + 1);
        SetFocus(at(line));
        happens(u"begin");
        SetFocus(at(rows));
        user_.press("Ctrl+Home Home");
        gui::memory_screen::get()->pause = 60'000;
    }
    // Undoes click_on(). 0xE013 has row 1 and column 3, which gives the point (270, 30) in the
    // Gridlet; 0xE003 has row 0, so control 1000 + 3, line, is clicked near its corner. The column
    // may be taken from the whole code because first_click is a multiple of 16.
    void click(char16_t on) const {
        const int row = (on - first_click) / 0x10, column = on % 0x10;
        const HWND control = at(row ? rows : rows + column);
        POINT place = row ? POINT{column * 100 - 30, row * 22 + 8} : POINT{5, 5};
        ClientToScreen(control, &place);
        gui::memory_screen& screen = *gui::memory_screen::get();
        screen.move({place.x, place.y});
        screen.press(1);
        screen.release(1);
    }
    void press(std::u16string_view keys) const {
        gui::memory_screen& screen = *gui::memory_screen::get();
        for (const char16_t each : keys) {
            if (each >= first_click && each < 0xF000) {
                click(each);
                continue;
            }
            // 0xF004 becomes VK_F1 + 3 = VK_F4. Tab, Enter, Back and Escape need no such step, as
            // these control characters have the same values as their virtual keys.
            const bool is_function = each > 0xF000 && each < 0xF010;
            const auto key = static_cast<std::uint16_t>(is_function ? VK_F1 + each - 0xF001 : each);
            if (!is_function && each >= u' ') {
                screen.type_letter(each);
            } else {
                screen.press_key(key);
                screen.release_key(key);
            }
        }
    }
    std::u16string stored() {
        happens(u"tell");
        return tests::text_of(at(log_text));
    }

  private:
    tests::user& user_;
    HWND window_;
};

// Makes a failed random turn readable: a click on row 2, column 4 becomes " click 2.4 ", and one
// on line " click 0.3 ". Function keys are tested first, since their codes lie above first_click
// too.
std::string said(std::u16string_view keys) {
    std::string all;
    for (const char16_t each : keys)
        all += each > 0xF000        ? " F" + std::to_string(each - 0xF000) + " "
               : each > first_click ? " click " + std::to_string((each - first_click) / 0x10) + "." +
                                          std::to_string(each % 0x10) + " "
               : each == 0x1B  ? " Escape "
               : each == u'\b' ? " Back "
               : each == u'\t' ? " Tab "
               : each == u'\r' ? " Enter "
                               : std::string(1, static_cast<char>(each));
    return all;
}

}  // namespace

// What undisturbed typing gives is the model. Each step comes when the program has nothing to do.
TEST(TypingAhead, CountsWhenAllThatCameBeforeHasEnded) {
    tests::user user;
    std::optional<typist> at;
    std::u16string undisturbed;
    std::mt19937 random(tests::seed(243));
    constexpr const char16_t* happenings[] = {u"work", u"work", u"accept", u"sort", u"others"};
    user.then([&] { at.emplace(user); });
    // The callback runs only within tests::run(), when the strings of the loop are gone, so it
    // keeps its own copy of the keys. A view will do for while_, which looks at literals.
    const auto press = [&](std::u16string keys, std::u16string_view while_ = {}) {
        user.then([&at, keys, while_] {
            at->press(keys);
            if (!while_.empty()) at->happens(while_);
        });
    };
    for (int turn = 0; turn < 300; ++turn) {
        std::vector<step> typed;
        for (auto count = 3 + random() % 6; count; --count)
            typed.push_back(steps[random() % std::size(steps)]);
        user.then([&] { at->begin(); });
        for (const step& each : typed) press(each.typed);
        press(u"\t");
        user.then([&] { undisturbed = at->stored(); });

        user.then([&] { at->begin(); });
        std::string taken;
        // Cuts the same steps into groups: a further one joins with one chance in two, unless it
        // asks. So ab, 7 and Tab may be told as "ab7[work], Tab ,". A step that asks always begins
        // its group, which lets its F3 be split off as the first character.
        for (std::size_t i = 0; i < typed.size(); ++i) {
            const std::u16string_view what = happenings[random() % std::size(happenings)];
            std::u16string keys = typed[i].typed;
            // A timer's script may lie above the one that has asked.
            const bool lies_above = typed[i].asks && random() % 2;
            if (lies_above) press(keys.substr(0, 1));
            if (lies_above) keys.erase(0, 1);
            for (; i + 1 < typed.size() && !typed[i + 1].asks && random() % 2; ++i)
                keys += typed[i + 1].typed;
            const bool is_disturbed = lies_above || random() % 2;
            press(keys, lies_above ? u"work" : is_disturbed ? what : u"");
            taken += (lies_above ? " F3 above:" : "") + said(keys) +
                     (is_disturbed ? "[" + win::to_utf8(lies_above ? u"work" : what) + "]" : "") + ",";
        }
        press(u"\t");
        // taken and turn are copied, as the loop has long gone on when this runs. undisturbed is
        // shared, and right only because callbacks run in the order in which they are queued.
        user.then([&, taken, turn] { EXPECT_EQ(at->stored(), undisturbed) << turn << ": " << taken; });
    }
    user.then([&] {
        gui::memory_screen::get()->pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/ahead"), 0);
}

// Nothing here moves the clock past the long pause of begin(). The answer, c and Enter, has to be
// enough for 7 and 8 to be taken.
TEST(TypingAhead, GoesOnAtOnceWhenSomebodyHasAnsweredAWindow) {
    tests::user user;
    std::optional<typist> at;
    user.then([&] {
        at.emplace(user);
        at->begin();
    });
    for (const char16_t* const keys : {u"\xF003", u"c\r", u"7\t", u"8\t"})
        user.then([&, keys] { at->press(keys); });
    user.then([&] {
        // A bar ends each item and a blank each row: c is in the first item, 7 in the third, 8 in
        // the fourth, and five empty rows follow.
        EXPECT_EQ(at->stored(), u"c||7|8|| ||||| ||||| ||||| ||||| ||||| ");
        gui::memory_screen::get()->pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/ahead"), 0);
}

// The button is let go, and the next item clicked, while a script still works for the last one.
TEST(TypingAhead, StepsMeanTheSameWhateverScriptsWork) {
    constexpr std::u16string_view texts[] = {u"ab", u"7", u"\b"}, ways[] = {u"\t", u"\r", u"\x1B", u"\x1B"};
    constexpr char16_t clicks[] = {click_on(1, 1), click_on(1, 3), click_on(2, 2), click_on(2, 4),
                                   click_on(3, 1), click_on(line), click_on(told)};
    tests::user user;
    std::optional<typist> at;
    std::u16string undisturbed;
    std::mt19937 random(tests::seed());
    user.then([&] { at.emplace(user); });
    for (int turn = 0; turn < 400; ++turn) {
        std::vector<std::u16string> steps;
        for (auto count = 3 + random() % 8; count; --count)
            steps.push_back(random() % 2   ? std::u16string(texts[random() % std::size(texts)])
                            : random() % 2 ? std::u16string(ways[random() % std::size(ways)])
                                           : std::u16string(1, clicks[random() % std::size(clicks)]));
        // Both rounds end outside the Gridlet, so that no item is still being written in when the
        // log is read.
        steps.push_back({click_on(line)});
        user.then([&] {
            at->begin();
            at->happens(u"rests");
        });
        for (const std::u16string& each : steps) user.then([&at, each] { at->press(each); });
        user.then([&] {
            undisturbed = at->stored();
            at->begin();
            at->happens(u"works");
        });
        std::string taken;
        for (std::size_t i = 0; i < steps.size(); ++i) {
            std::u16string together = steps[i];
            while (i + 1 < steps.size() && random() % 4) together += steps[++i];
            user.then([&at, together] { at->press(together); });
            taken += said(together) + ",";
        }
        user.then([&, taken, turn] { EXPECT_EQ(at->stored(), undisturbed) << turn << ": " << taken; });
    }
    user.then([&] {
        gui::memory_screen::get()->pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/ahead"), 0);
}

// The button is let go while a script has asked something, and the question is answered by a key.
TEST(TypingAhead, ClicksMeanTheSameBehindAMessage) {
    tests::user user;
    std::optional<typist> at;
    const auto then = [&](const std::u16string& keys) { user.then([&, keys] { at->press(keys); }); };
    user.then([&] {
        at.emplace(user);
        at->begin();
        at->happens(u"rests");
        gui::memory_screen::get()->pause = 0;
    });
    // The old text shows later whether the click behind the message has chosen the item as usual:
    // 7 has to replace it.
    then(std::u16string(1, click_on(2, 3)) + u"old\t");
    then({click_on(1, 1)});
    then(u"ab");
    user.then([&] { at->happens(u"asks"); });
    // Runs while the message is open. The click comes first, Enter answers, and the 7 must then
    // land in row 2, column 3, as ||7||| in the second row tells.
    then({click_on(2, 3)});
    then(u"\r");
    then(u"7\t");
    user.then([&] {
        EXPECT_EQ(at->stored(), u"ab||||| ||7||| ||||| ||||| ||||| ||||| |");
        // A field holds the pointer no more, and no text is marked by it.
        at->begin();
        at->happens(u"rests");
        at->happens(u"asks");
        SetWindowTextW(at->at(line), u"first words");
    });
    then({click_on(line)});
    then(u"\r");
    user.then([&] {
        EXPECT_FALSE(GetCapture());
        gui::memory_screen::get()->pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/ahead"), 0);
}

// It may be what ends that script, so it waits no longer than somebody can wait for it.
TEST(TypingAhead, EscapeGivesUpWhatWaitsForASlowScript) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    std::optional<typist> at;
    user.then([&] {
        at.emplace(user);
        at->begin();
        at->happens(u"works");
        screen.pause = 20;
        at->press(u"ab\txy\x1B\t");
        // Fifty times the pause of 20, and added when all keys have been pressed. ab, which Tab
        // has ended, is kept; xy still waits and is given up by Escape.
        constexpr std::uint32_t slow = 1000;
        win::set_tick_count(GetTickCount() + slow);
    });
    user.then([&] {
        EXPECT_EQ(at->stored(), u"ab||||| ||||| ||||| ||||| ||||| ||||| |");
        screen.pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/ahead"), 0);
}

// Such as the main loop of a program, or work that somebody may stop.
TEST(TypingAhead, GoesOnBesideAScriptThatDoesNotEnd) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    std::optional<typist> at;
    user.then([&] { at.emplace(user); });
    // Tries one way to end the script that F6 starts; the log must then name it. Both arguments
    // are temporaries, so the callbacks copy them. In here told is the expected text and hides the
    // control of that name.
    const auto ends_by = [&](const std::function<void()>& act, const std::u16string& told) {
        user.then([&, act] {
            at->begin();
            user.click(at->at(line));
            // Keys are numbered by their time, and no hand is as fast as the test above.
            win::set_tick_count(win::latest_act() + 1);
            screen.pause = 20;
            at->press(u"\xF006");
            act();
        });
        user.then([&, told] {
            at->happens(u"ended");
            EXPECT_EQ(tests::text_of(at->at(log_text)), told);
        });
    };
    ends_by([&] { at->press(u"x"); }, u"x ");
    ends_by([&] { at->press(u"\x1B"); }, u"Escape ");
    ends_by([&] { at->click(click_on(halt)); }, u"click ");
    user.then([&] {
        screen.pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/ahead"), 0);
}

// Where it may have waited for the field whose script that is.
TEST(TypingAhead, StopsAtOnceWhatHasRunForLong) {
    tests::user user;
    // Static, because the timer needs a plain function, and only a lambda without captures
    // converts to one.
    static std::optional<typist> at;
    user.then([&] {
        at.emplace(user);
        at->begin();
        at->happens(u"stays");
        at->press(u"7\t");
        // Comes in while the script works. A timer repeats until it is killed, so that is done
        // first; then the clock is put just past longest_letter() before halt is clicked.
        SetTimer(nullptr, 0, 1, [](HWND, std::uint32_t, std::uintptr_t timer, std::uint32_t) {
            KillTimer(nullptr, timer);
            win::set_tick_count(GetTickCount() + gui::longest_letter() + 1);
            at->click(click_on(halt));
        });
    });
    user.then([&] {
        at->happens(u"ended");
        EXPECT_EQ(tests::text_of(at->at(log_text)), u"click ");
        gui::memory_screen::get()->pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/ahead"), 0);
}

// He looks at what he writes, and not at what is asked about the item or the field that he has left.
TEST(TypingAhead, GoesOnBehindAQuestionWhicheverWayHeHasGoneOn) {
    // He types 9 at from and goes on by to while the question opens; stored must occur in the log.
    // With F4, |9||a b|| has 9 in the second item and a b in the fourth; the click on (2, 2) puts
    // a b into the next row.
    constexpr struct {
        char16_t from, to;
        const char16_t* stored;
    } ways[] = {{click_on(1, 2), u'\t', u"|9|a b|||"},
                {click_on(1, 2), click_on(1, 3), u"|9|a b|||"},
                {click_on(1, 2), click_on(2, 2), u"|9|||| |a b|||"},
                {click_on(1, 2), click_on(line), u"a b"},
                {click_on(1, 2), 0xF004, u"|9||a b||"},
                {click_on(line), click_on(1, 2), u"|a b||||"}};
    tests::user user;
    std::optional<typist> at;
    user.then([&] { at.emplace(user); });
    for (const auto& [from, to, stored] : ways) {
        user.then([&, from = from] {
            at->begin();
            at->happens(u"rests");
            at->press({&from, 1});
        });
        user.then([&] { at->press(u"9"); });
        user.then([&, to = to] {
            at->happens(u"doubts");
            at->press({&to, 1});
        });
        for (const char16_t* const each : {u"a", u" ", u"b"}) user.then([&, each] { at->press(each); });
        user.then([&] {
            // The letters have passed the open question by under the long pause. With a pause of 0
            // the Enter counts as its answer.
            EXPECT_TRUE(user.sees(u"So much?"));
            gui::memory_screen::get()->pause = 0;
            at->press(u"\r");
        });
        user.then([&] { at->press(u"\t"); });
        user.then([&, from = from, to = to, stored = stored] {
            const std::u16string all = at->stored();
            EXPECT_NE(all.find(stored), all.npos) << said({&from, 1}) << said({&to, 1}) << win::to_utf8(all);
        });
    }
    user.then([&] { user.close(at->window()); });
    EXPECT_EQ(tests::run("windows/ahead"), 0);
}
