// Fields, buttons, menus, pages and windows: whatever people press ahead means what it means undisturbed.
#include <map>
#include <random>

#include "gui/keys.h"
#include "gui/user.h"
#include "run.h"
#include "win/sync.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

// Checks that keys, clicks, menus, clipboard and windows used ahead in windows/hands mean what
// they mean undisturbed. Steps are strings, which typist::press() takes apart and plays on the
// memory screen; happens() makes the program act through the order control, answer() closes a
// question if one is open, and stored() joins the log and the clipboard for comparison. The first
// test plays random steps twice, alone and disturbed; the others build single cases. What is to be
// done during a question is queued before the word that opens it, if both belong to one callback.
enum control_id { order = 1000, told, named, name, placed, town, add, other, urgent, offer, rows, book };

struct target {
    control_id control;
    // In client coordinates of the control, but it may lie outside: the menu is clicked 20 above
    // the order control.
    POINT place;
};
const std::map<std::string_view, target> targets{
    {"name", {name, {100, 5}}},    {"town", {town, {100, 5}}},  {"other", {other, {100, 5}}},
    {"add", {add, {20, 5}}},       {"item", {rows, {270, 52}}}, {"first", {book, {15, 8}}},
    {"second", {book, {60, 8}}},   {"page", {book, {30, 40}}},  {"menu", {order, {5, -20}}},
    {"urgent", {urgent, {5, 10}}}, {"offer", {offer, {20, 5}}}};
const std::map<std::string_view, std::uint16_t> keys_by_name{
    {"Tab", VK_TAB},      {"Enter", VK_RETURN}, {"Escape", VK_ESCAPE}, {"Alt", VK_MENU},
    {"Ctrl", VK_CONTROL}, {"Shift", VK_SHIFT},  {"Left", VK_LEFT},     {"Home", VK_HOME},
    {"Space", VK_SPACE},  {"Right", VK_RIGHT},  {"End", VK_END},       {"Back", VK_BACK},
    {"Insert", VK_INSERT}};

constexpr const char* text_kind = "text/plain;charset=utf-8";

// A single character is its own key code, which holds for digits and capitals only, hence Alt+N
// and not Alt+n. What is left is a function key: F10 gives VK_F1 - 1 + 10 = VK_F10. atoi() reads
// past the end of the view and stops at the brace or plus behind the name, so names must come from
// within a step.
std::uint16_t key_of(std::string_view name) {
    const auto found = keys_by_name.find(name);
    return static_cast<std::uint16_t>(found != keys_by_name.end() ? found->second
                                      : name.size() == 1          ? name.front()
                                                         : VK_F1 - 1 + std::atoi(name.substr(1).data()));
}

class typist {
  public:
    explicit typist(tests::user& user) : user_(user), window_(user.find(u"Desk")) {
        user.takes_first = app::take_shortcut;
    }

    HWND window() const { return window_; }
    HWND at(control_id control) const { return GetDlgItem(window_, control); }
    // Clearing the word lets it count again next time. There is no wait in here; who needs the
    // program at rest calls user.wait() afterwards.
    void happens(std::u16string_view what) const {
        SetWindowTextW(at(order), std::u16string(what).c_str());
        SetWindowTextW(at(order), u"");
    }
    // The focus leaves the fields for other before begin happens, and the clock passes the
    // double-click time, so that the click into name stands alone. The - gives the clipboard known
    // contents. The long pause comes last and so holds only for what the test presses.
    void begin() {
        gui::memory_screen::get()->pause = 0;
        win::set_tick_count(GetTickCount() + GetDoubleClickTime() + 1);
        SetFocus(at(other));
        happens(u"begin");
        copy("-");
        user_.click({at(name), draw::point{80, 5}});
        gui::memory_screen::get()->pause = 60'000;
    }
    // Behind the log comes what each {paste} has found and, last, the clipboard as it is now. If
    // nobody has copied since begin(), that is its -, so a log that ends in "add ab/," gives "add
    // ab/,-". exchange() empties pasted_ for the next round.
    std::u16string stored() const {
        happens(u"tell");
        paste();
        return tests::text_of(at(told)) + std::exchange(pasted_, {});
    }
    // When he has seen the question, if there is one.
    void answer() const {
        // A question keeps its window disabled. If it is enabled there is nothing to answer, and
        // an Enter would go into the text. look() has to come before the key, or that would count
        // as pressed before he could see the question.
        if (IsWindowEnabled(window_)) return;
        look();
        press("{Enter}");
    }
    // Twice the pause takes the clock clearly past it. It works only while the test has its pause
    // set, as with 0 the clock stays where it is.
    static void look() { win::set_tick_count(GetTickCount() + 2 * gui::memory_screen::get()->pause); }
    // Where he is on a page, another one shows.
    void turn_page() const {
        if (IsChild(at(book), GetFocus())) happens(u"turns");
    }

    // Letters, and in braces a key, several that are held together, or what is clicked.
    void press(std::string_view steps) const {
        // A letter has end 0 and takes one character. For "{Tab}7" end is 4, the step is Tab, and
        // five characters are dropped, which leaves the 7. Each opening brace needs its closing
        // one, as npos + 1 is 0 and the loop would not move on.
        while (!steps.empty()) {
            const std::size_t end = steps.front() == '{' ? steps.find('}') : 0;
            // For a letter end - 1 wraps round, and step is simply the rest, which is not used.
            // Position 1 is allowed even if the letter is the last one.
            const std::string_view step = steps.substr(1, end - 1);
            if (!end)
                gui::memory_screen::get()->type_letter(static_cast<char16_t>(steps.front()));
            else if (step.starts_with("click "))
                click(targets.at(step.substr(6)));
            else if (step.starts_with("double "))
                click(targets.at(step.substr(7)), 2);
            else if (step.starts_with("right "))
                click(targets.at(step.substr(6)), 1, 2);
            else if (step.starts_with("drag "))
                hold(targets.at(step.substr(5))), pull();
            else if (step.starts_with("hold "))
                hold(targets.at(step.substr(5)));
            else if (step == "pull")
                pull();
            else if (step.starts_with("wheel "))
                turn_wheel(targets.at(step.substr(6)));
            else if (step.starts_with("copy "))
                copy(step.substr(5));
            else if (step == "paste")
                paste();
            else if (step == "leave")
                gui::memory_screen::get()->focus(nullptr);
            else if (step == "return")
                gui::memory_screen::get()->focus(window_);
            else
                press_together(step);
            steps.remove_prefix(end + 1);
        }
    }

  private:
    // Each key is held while the rest is played: Ctrl+V presses Ctrl, calls itself for V, which
    // goes down and up, and lets go of Ctrl last.
    static void press_together(std::string_view names) {
        gui::memory_screen& screen = *gui::memory_screen::get();
        const std::size_t plus = names.find('+');
        const std::uint16_t first = key_of(names.substr(0, plus));
        screen.press_key(first);
        if (plus != names.npos) press_together(names.substr(plus + 1));
        screen.release_key(first);
    }
    // In another program.
    void paste() const {
        user_.wait();
        const auto there = gui::memory_screen::get()->fetch(text_kind).value_or(std::vector<std::byte>());
        pasted_ += win::from_utf8({reinterpret_cast<const char*>(there.data()), there.size()});
    }
    void copy(std::string_view text) const {
        const auto* const first = reinterpret_cast<const std::byte*>(text.data());
        gui::memory_screen::get()->put_on_clipboard(text_kind, {first, first + text.size()});
    }
    gui::memory_screen& point_at(const target& on) const {
        POINT place = on.place;
        ClientToScreen(at(on.control), &place);
        gui::memory_screen& screen = *gui::memory_screen::get();
        // A target at 100 that is clicked three times running is met at 100, 104 and 100 again,
        // since only the last place is compared.
        if (screen.pointer_place().x == place.x) place.x += 4;  // no double click
        screen.move({place.x, place.y});
        return screen;
    }
    void click(const target& on, int times = 1, int button = 1) const {
        gui::memory_screen& screen = point_at(on);
        // The pointer is placed once, so with 2 times both presses fall on one point and make the
        // double click that point_at() avoids between steps.
        for (; times; --times) screen.press(button), screen.release(button);
    }
    // Where he has clicked nowhere else, or that would be a double click.
    void hold(const target& on) const {
        // The first drag in name starts at 100 + 25 = 125, the next one at 115, and so on by
        // turns.
        beside_ = beside_ == 15 ? 25 : 15;
        point_at({on.control, {on.place.x + beside_, on.place.y}}).press(1);
    }
    // To the left, and lets go.
    static void pull() {
        // Five moves of 30 make 150: from 125 the pointer comes to -25, beyond the left edge, so
        // the mark reaches the beginning of the text. The button goes up only after the last move.
        gui::memory_screen& screen = *gui::memory_screen::get();
        for (int step = 0; step < 5; ++step) {
            const draw::point now = screen.pointer_place();
            screen.move({now.x - 30, now.y});
        }
        screen.release(1);
    }
    void turn_wheel(const target& on) const { point_at(on).turn_wheel(-360); }

    tests::user& user_;
    HWND window_;
    mutable std::u16string pasted_;  // in another program
    mutable int beside_ = 15;
};

// What stands twice is drawn twice as often. Keys that need each other form one step, such as
// {F7}f{Alt+F4}, so that a window opened by F7 is closed again in the same step.
constexpr std::string_view steps[] = {"ab",
                                      "7",
                                      " ",
                                      " ",
                                      "c",
                                      "{Tab}",
                                      "{Tab}",
                                      "{Enter}",
                                      "{Alt+N}",
                                      "{Alt+O}",
                                      "{Alt+A}",
                                      "{Alt+S}",
                                      "{Alt+I}",
                                      "{Ctrl+T}",
                                      "{F10}gt",
                                      "{Alt+G}t",
                                      "{F10}glu{Enter}",
                                      "{F3}d{Enter}",
                                      "{Back}",
                                      "{Shift+Left}",
                                      "{Shift+Home}",
                                      "{Ctrl+A}",
                                      "{Ctrl+C}",
                                      "{Ctrl+X}",
                                      "{Ctrl+V}",
                                      "{Ctrl+V}",
                                      "{Shift+Insert}",
                                      "ab{Ctrl+Z}",
                                      "{copy p}",
                                      "{copy q}",
                                      "{drag name}",
                                      "{drag town}",
                                      "{double name}",
                                      "{right name}p",
                                      "{Home}{Shift+Right}",
                                      "{F4}",
                                      "{F5}",
                                      "{F6}",
                                      "{F7}e{Escape}",
                                      "{F7}f{Alt+F4}",
                                      "{click name}",
                                      "{click town}",
                                      "{click other}",
                                      "{click add}",
                                      "{click urgent}",
                                      "{click offer}",
                                      "{click item}",
                                      "{click first}",
                                      "{click second}",
                                      "{click page}"};

// A click behind such a key would be for what has opened.
bool opens(std::string_view step) {
    // Only the beginning counts: {F10}gt and {Alt+N} do, {drag name} and {Ctrl+V} don't.
    return step.starts_with("{F") || step.starts_with("{Alt") || step == "{Ctrl+T}";
}
// Which brings back his page.
bool writes(std::string_view step) { return step.front() != '{' || step == "{Tab}"; }
bool has(std::string_view steps, std::string_view step) { return steps.find(step) != steps.npos; }

// What a timer does while he presses all that at once. Who only copies elsewhere sees where it leads him.
std::u16string_view drawn(std::mt19937& random, std::string_view pressed) {
    // Three of the seven are empty, so often nothing happens. Where a word would rightly change
    // the result, work takes its place: for leads if the group is a single copy elsewhere, for
    // asks if Enter comes three times running.
    constexpr std::u16string_view happenings[] = {u"", u"", u"", u"work", u"opens", u"leads", u"asks"};
    const std::u16string_view what = happenings[random() % std::size(happenings)];
    const bool is_seen = what == u"leads" && (pressed == "{copy p}" || pressed == "{copy q}");
    // Who presses Enter again and again answers the question.
    const bool insists = what == u"asks" && has(pressed, "{Enter}{Enter}{Enter}");
    return is_seen || insists ? u"work" : what;
}

}  // namespace

TEST(TypingAhead, MeansTheSameWhateverKeysAndClicksBegin) {
    tests::user user;
    std::optional<typist> at;
    std::u16string undisturbed;
    std::mt19937 random(tests::seed());
    user.then([&] { at.emplace(user); });
    for (int turn = 0; turn < 300; ++turn) {
        // The views look at literals and outlive the turn, but typed itself doesn't, so the
        // callbacks below copy the views and never refer to its elements.
        std::vector<std::string_view> typed;
        for (auto count = 3 + random() % 6; count; --count)
            typed.push_back(steps[random() % std::size(steps)]);
        typed.push_back("{click name}");
        // Every third turn, beginning with the first, is played with reads, the others with
        // writes. The word comes once, before both rounds, so that they are played alike.
        user.then([&, turn] {
            at->happens(turn % 3 ? u"writes" : u"reads");
            at->begin();
        });
        for (const std::string_view each : typed) user.then([&at, each] { at->press(each); });
        user.then([&] {
            undisturbed = at->stored();
            at->begin();
        });
        std::string taken;
        for (std::size_t i = 0; i < typed.size(); ++i) {
            std::string together(typed[i]);
            // Reads typed[i + 1] without a check, so it must be asked after the size has been
            // compared. As i moves on with each step that joins, the last one of the group
            // decides: after {F4} may come ab, but not {click town}.
            const auto can_follow = [&] { return !opens(typed[i]) || !typed[i + 1].starts_with("{click"); };
            while (i + 1 < typed.size() && random() % 3 && can_follow()) together += typed[++i];
            const std::u16string_view what = drawn(random, together);
            user.then([&at, together, what] {
                at->press(together);
                if (!what.empty()) at->happens(what);
            });
            // In a callback of its own, so that it can run while the one before is held up by a
            // question.
            user.then([&at] { at->answer(); });
            taken += together + " [" + win::to_utf8(what) + "], ";
            // The page may turn only before letters or Tab, which bring his own back. A click
            // would meet another page than in the first round.
            if (i + 1 < typed.size() && writes(typed[i + 1]) && random() % 2) {
                user.then([&] { at->turn_page(); });
                taken += "[turns], ";
            }
        }
        user.then([&, taken, turn] { EXPECT_EQ(at->stored(), undisturbed) << turn << ": " << taken; });
    }
    user.then([&] {
        gui::memory_screen::get()->pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/hands"), 0);
}

// He does it as a question opens, sooner than he can see that.
TEST(TypingAhead, MeansTheSameAsAQuestionOpens) {
    tests::user user;
    // Each is done with ab just typed in name. Where p or q is copied elsewhere in between, a copy
    // or paste that is carried out too early or too late gives another text than the model.
    constexpr std::string_view deeds[] = {"{Ctrl+V}{leave}{copy p}{return}{Tab}{Ctrl+V}",
                                          "{Shift+Insert}{Tab}{copy p}{copy q}{Ctrl+V}",
                                          "{Shift+Home}{Ctrl+C}{leave}{paste}{copy p}{return}{Tab}{Ctrl+V}",
                                          "{Ctrl+A}{Ctrl+C}{Tab}{Ctrl+V}{copy p}",
                                          "{Shift+Left}{Ctrl+X}{Tab}{Ctrl+V}{copy p}{Ctrl+V}",
                                          "{Shift+Left}{Back}{Ctrl+Z}",
                                          "{Ctrl+Z}{Tab}{Ctrl+V}",
                                          "{Enter}",
                                          "x{Enter}y{Tab}",
                                          "{drag name}x",
                                          "{double name}x",
                                          "{drag name}{Ctrl+C}{Tab}{Ctrl+V}",
                                          "{right name}p",
                                          "{right name}p{leave}{copy p}{return}",
                                          "{Ctrl+A}{right name}t{Tab}{Ctrl+V}",
                                          "{wheel item}{click item}5",
                                          "{wheel item}",
                                          "{click item}{wheel item}5",
                                          "{Shift+Home}{Back}{Ctrl+Z}{Shift+Left}x",
                                          "{Home}{Shift+Right}{Ctrl+X}{End}{Ctrl+V}",
                                          "{click urgent}{Space}{Tab}x",
                                          "{Alt+O}x{Shift+Tab}",
                                          "{click town}",
                                          "{click other}",
                                          "{click add}",
                                          "{click item}",
                                          "{click item}{click item}",
                                          "{click second}",
                                          "{click page}",
                                          "{click menu}t",
                                          "{click town}x{click add}",
                                          "{click item}5{click other}y",
                                          "{Enter}{click town}ab{click name}"};
    user.then([&] {
        typist at(user);
        const auto press = [&](std::string_view steps) {
            at.press(steps);
            user.wait();
        };
        for (const std::string_view each : deeds) {
            at.begin();
            for (const std::string_view steps : {std::string_view("ab"), each, std::string_view("cd7{Tab}")})
                press(steps);
            const std::u16string undisturbed = at.stored();
            for (const std::u16string_view opens : {u"asks", u"calls"}) {
                at.begin();
                press("ab");
                // Queued first, since happens() comes back only when the question is closed, and
                // until then a callback alone can act. With 7 and Tab behind it the keys are the
                // model's: ab, the deed, cd, 7, Tab.
                user.then([&] {
                    press(each);
                    press("cd");
                    at.answer();
                });
                at.happens(opens);
                press("7{Tab}");
                EXPECT_EQ(at.stored(), undisturbed) << each << win::to_utf8(opens);
            }
        }
        // The editor that he clicks has gone on to the next item by then.
        at.begin();
        press("{click item}");
        user.then([&] {
            press("{Tab}{click item}7");
            at.answer();
        });
        at.happens(u"asks");
        press("{Tab}");
        // The item at (270, 52) is the third of the second row: the blank ends the first row, and
        // two empty items come before the 7.
        EXPECT_NE(at.stored().find(u" ||7|||"), std::u16string::npos);
        // He has pressed a button, and lets it go as the question opens.
        at.begin();
        press("ab");
        // Pressed before the question and let go as it opens. The log must still end with the
        // entry for ab, followed by the - of the clipboard.
        user.hold(at.at(add));
        user.then([&] {
            user.let_go();
            at.answer();
        });
        at.happens(u"asks");
        user.wait();
        EXPECT_TRUE(at.stored().ends_with(u"add ab/,-")) << "once";
        // He has begun to mark his text.
        at.begin();
        press("ab{hold name}");
        // A drag in two halves: {hold name} has pressed the button behind ab, and {pull} moves and
        // lets go as the question opens. ab must be marked all the same, so that x replaces it.
        user.then([&] {
            press("{pull}x");
            at.answer();
        });
        at.happens(u"asks");
        user.wait();
        EXPECT_EQ(tests::text_of(at.at(name)), u"x");
        // A timer has led him away, and he clicks on his text again: he has not done with it.
        at.begin();
        press("ab");
        at.happens(u"leads");
        user.then([&] {
            press("{click name}");
            at.answer();
        });
        at.happens(u"asks");
        user.wait();
        EXPECT_EQ(at.stored().find(u"name ab"), std::u16string::npos);
        // What he has seen he answers, or clicks beside it in vain.
        at.begin();
        user.then([&] {
            user.click(u"OK");
            EXPECT_TRUE(IsWindowEnabled(at.window()));
        });
        at.happens(u"asks");
        // After look() the question counts as seen, so the click on town beside it is lost and
        // must not be made up for later: x still goes to name.
        user.then([&] {
            typist::look();
            press("{click town}");
            at.answer();
        });
        at.happens(u"asks");
        press("x");
        EXPECT_EQ(tests::text_of(at.at(name)), u"x");
        gui::memory_screen::get()->pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/hands"), 0);
}

// A question that he answers there doesn't lead him back to the page that he has left.
TEST(TypingAhead, StaysOnThePageThatHeHasTurnedTo) {
    tests::user user;
    user.then([&] {
        typist at(user);
        for (const std::string_view turns : {"{click second}", "{Alt+S}"}) {
            at.begin();
            at.press("{click page}ab");
            user.wait();
            at.press(turns);
            user.wait();
            user.then([&] { at.answer(); });
            at.happens(u"asks");
            at.press("{click page}cd");
            user.wait();
            // The fields of the two pages follow each other in the log, ab from the first and cd
            // from the second. Had the answer led him back, cd would have joined ab.
            EXPECT_NE(at.stored().find(u"|ab|cd|"), std::u16string::npos) << turns;
        }
        // Nor does what he has typed before he turned it.
        at.begin();
        at.press("{Alt+S}");
        user.wait();
        // Looks at the focus, so it must follow the wait, when Alt+S has been carried out.
        at.turn_page();
        at.press("ab{click first}cd");
        user.then([&] { at.answer(); });
        at.happens(u"asks");
        user.wait();
        // The other way round: ab was typed on the second page, cd on the first after the click.
        EXPECT_NE(at.stored().find(u"|cd|ab|"), std::u16string::npos);
        // What he types there comes before a click, also when he has just closed another window.
        at.begin();
        at.press("{click page}{F7}f{Alt+F4}");
        user.wait();
        at.turn_page();
        at.press("ab{click name}");
        at.happens(u"opens");
        user.wait();
        EXPECT_NE(at.stored().find(u"|ab||"), std::u16string::npos);
        gui::memory_screen::get()->pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/hands"), 0);
}

// Which a timer's window has kept him from seeing.
TEST(TypingAhead, GoesOnWhereHeWasBeforeHeOpenedAWindow) {
    tests::user user;
    user.then([&] {
        typist at(user);
        const auto press = [&](std::string_view steps) {
            at.press(steps);
            user.wait();
        };
        // Eight cases: two ways to close his window, the notice opening before or after it, with
        // and without a look. e belongs to his window and cd to name again, so abcd shows that
        // neither went astray.
        for (const std::string_view closes : {"{Escape}", "{Alt+F4}"})
            for (const bool is_first : {false, true})
                for (const bool looks : {false, true}) {
                    at.begin();
                    press("ab");
                    if (is_first) at.happens(u"stays");
                    press("{F7}");
                    if (!is_first) at.happens(u"stays");
                    press("e");
                    if (looks) typist::look();
                    press(closes);
                    press("cd");
                    EXPECT_EQ(tests::text_of(at.at(name)), u"abcd") << closes << is_first << looks;
                    // The notice is still open after the comparison and has to go before the next
                    // case begins.
                    user.close(u"Notice");
                }
        gui::memory_screen::get()->pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/hands"), 0);
}

// A question that another window asks then keeps him from it, until he has seen that.
TEST(TypingAhead, GoesOnInTheWindowThatHeHasChosenAsAQuestionOpens) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    user.then([&] {
        typist at(user);
        const auto press = [&](std::string_view steps) {
            at.press(steps);
            user.wait();
        };
        for (const bool is_left_first : {false, true})
            for (const bool types : {false, true}) {
                at.begin();
                press("ab{F7}e");
                // Kept now, while the window opened by F7 is the active one; later the active
                // window is another.
                const HWND aside = GetActiveWindow();
                typist::look();
                user.then([&] {
                    if (is_left_first) screen.focus(nullptr), user.wait();
                    screen.focus(at.window());
                    user.wait();
                    EXPECT_NE(screen.focused(), at.window()) << "the question is in front";
                    if (types) press("c d");
                    at.answer();
                });
                at.happens(u"asks");
                EXPECT_EQ(GetActiveWindow(), at.window()) << is_left_first << types;
                // ab with c d during the question and e after it, or with c de after it, makes abc
                // de both times. The blank matters, as it would press a button of the question if
                // it got there.
                press(types ? "e" : "c de");
                EXPECT_EQ(tests::text_of(at.at(name)), u"abc de") << is_left_first << types;
                EXPECT_EQ(tests::text_of(GetWindow(aside, GW_CHILD)), u"e") << is_left_first << types;
                user.close(aside);
            }
        // Who has seen it answers it when he comes back to his program.
        at.begin();
        // Here look() comes before he leaves for the other program, so on his return the Enter is
        // for the question and closes it.
        user.then([&] {
            typist::look();
            screen.focus(nullptr);
            user.wait();
            screen.focus(at.window());
            user.wait();
            press("{Enter}");
            EXPECT_TRUE(IsWindowEnabled(at.window()));
        });
        at.happens(u"asks");
        screen.pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/hands"), 0);
}

// The display tells late that his own window is in front again, as a script of the text that he leaves works.
TEST(TypingAhead, ClosesTheWindowThatHeHasJustOpened) {
    tests::user user;
    user.then([&] {
        typist at(user);
        // The second way also types a blank into the item, so that there is something to store
        // when F7 leads away from it.
        for (const std::string_view before : {"{click item}", "{click item} "}) {
            at.begin();
            at.press(std::string(before) + "{F7}f{Alt+F4}");
            user.then([&] { at.answer(); });
            at.happens(u"asks");
            user.wait();
            EXPECT_FALSE(user.sees(u"Aside")) << before;
            // Alt+F4 is meant for the window Aside. If it had closed the main window the next turn
            // would have nothing to work on, so ASSERT leaves the callback.
            ASSERT_TRUE(IsWindow(at.window())) << before;
        }
        gui::memory_screen::get()->pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/hands"), 0);
}

// He looks into another program while a script of his works, or as a timer leads away from his field.
TEST(TypingAhead, GoesOnWhereHeWasWhenHeComesBack) {
    tests::user user;
    std::optional<typist> at;
    user.then([&] { at.emplace(user); });
    // F6 leads to the next field, so c stands there, as ab|c tells. In the last case only the
    // timer has led him away, and c must join ab.
    const struct {
        std::string_view steps;
        std::u16string_view happens, stored;
    } cases[]{{"ab{F6}{leave}{return}c", u"", u"ab|c|||"},
              {"ab{F6}{leave}{return}c", u"work", u"ab|c|||"},
              {"ab{leave}{return}c", u"leads", u"abc||||"}};
    for (const auto& each : cases) {
        // each is an element of cases, which lasts until tests::run() is back, so the callbacks
        // may hold it by reference after the loop has ended.
        user.then([&] {
            at->begin();
            at->press(each.steps);
            if (!each.happens.empty()) at->happens(each.happens);
        });
        user.then([&] { EXPECT_NE(at->stored().find(each.stored), std::u16string::npos) << each.steps; });
    }
    user.then([&] {
        gui::memory_screen::get()->pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/hands"), 0);
}

// Where a script has led him in the Gridlet counts no more when he has left it, though a timer has led him
// away before.
TEST(TypingAhead, BeginsAtTheFirstItemWhenHeComesBackByTab) {
    tests::user user;
    std::optional<typist> at;
    user.then([&] {
        at.emplace(user);
        at->begin();
        at->press("{F5}");
    });
    // Every stage has its own callback, so that the program is done with F5 before offer is
    // clicked, and with leads before he comes back by Tab.
    user.then([&] {
        at->press("{click offer}");
        at->happens(u"leads");
    });
    user.then([&] { at->press("{Tab}7{click name}"); });
    user.then([&] {
        // The log begins with the first item of the first row, so the 7 must be its first
        // character, wherever F5 had led before.
        EXPECT_TRUE(at->stored().starts_with(u"7|||||"));
        gui::memory_screen::get()->pause = 0;
        user.close(at->window());
    });
    EXPECT_EQ(tests::run("windows/hands"), 0);
}
