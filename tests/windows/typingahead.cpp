// A key counts when all that the earlier keys and presses have begun has ended, or waits for people.
#include <random>

#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { rows = 1000, order, log_text, line, halt };

// All keys of a step are pressed at once, as a scanner or a practised hand does.
struct step {
    const char16_t* typed;  // F3 to F5 stand for themselves, and what a window asks follows them
    bool asks = false;
};
constexpr step steps[] = {{u"ab"},  {u"7"},      {u"\t"},     {u"\t"},
                          {u"x\t"}, {u"\xF004"}, {u"\xF005"}, {u"\xF003\x63\r", true}};

class typist {
  public:
    explicit typist(tests::user& user) : user_(user), window_(user.find(u"Ahead")) {
        user.takes_first = app::take_shortcut;
    }

    HWND at(int id) const { return GetDlgItem(window_, id); }
    HWND window() const { return window_; }
    void happens(std::u16string_view what) {
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
    }
    void begin() {
        gui::memory_screen::get()->pause = 0;
        SetFocus(at(line));
        happens(u"begin");
        SetFocus(at(rows));
        user_.press("Ctrl+Home Home");
        gui::memory_screen::get()->pause = 60'000;
    }
    static void press(std::u16string_view keys) {
        gui::memory_screen& screen = *gui::memory_screen::get();
        for (const char16_t each : keys) {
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

std::string said(std::u16string_view keys) {
    std::string all;
    for (const char16_t each : keys)
        all += each > 0xF000   ? " F" + std::to_string(each - 0xF000) + " "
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
    std::mt19937 random(1);
    constexpr const char16_t* happenings[] = {u"work", u"work", u"accept", u"sort", u"others"};
    user.then([&] { at.emplace(user); });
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
        user.then([&, taken, turn] { EXPECT_EQ(at->stored(), undisturbed) << turn << ": " << taken; });
    }
    user.then([&] {
        gui::memory_screen::get()->pause = 0;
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
    ends_by(
        [&] {
            RECT place{};
            GetWindowRect(at->at(halt), &place);
            screen.move({place.left + 5, place.top + 5});
            screen.press(1);
            screen.release(1);
        },
        u"click ");
    user.then([&] {
        screen.pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/ahead"), 0);
}
