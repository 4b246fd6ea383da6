// Where letters go while a program opens, closes, hides, disables and minimises windows.
#include <random>
#include <regex>

#include "gui/controls/edit/edit.h"
#include "gui/keys.h"
#include "gui/window.h"
#include "user.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

constexpr std::uint32_t rhythm = 5'000;  // a longer time between two letters is a pause

// Gives the tests windows side by side on the memory screen, a user, and a clock that only moves
// on when they say so. With it they can tell letters typed in one go from letters after a pause
// without ever sleeping.
struct TypingInWindows : testing::Test {
    TypingInWindows() {
        WNDCLASSW description{};
        description.lpfnWndProc = DefWindowProcW;
        description.lpszClassName = u"Typing";
        RegisterClassW(&description);
        manager.pause = rhythm;
    }
    ~TypingInWindows() override {
        // Tests destroy some windows themselves, so each one is asked for first. The messages of
        // the others are taken while the user still exists.
        for (HWND window : made)
            if (IsWindow(window)) DestroyWindow(window);
        user.wait();
        // The screen outlives the test, so the pause is set back for the tests that follow.
        manager.pause = 0;
    }

    // Beside each other.
    HWND open(const char16_t* title, int place) {
        // Even places are in the left column and odd ones in the right, and each two make a row:
        // place 3 is at 620, 200.
        made.push_back(CreateWindowExW(
            0, u"Typing", title, WS_CAPTION | WS_SYSMENU | WS_MINIMIZEBOX | WS_VISIBLE, 20 + place % 2 * 600,
            20 + place / 2 * 180, 560, 150, nullptr, nullptr, nullptr, nullptr));
        return made.back();
    }
    static HWND add(HWND to, const char16_t* kind, int top) {
        return CreateWindowExW(0, kind, u"", WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL, 10, top, 520, 24, to,
                               nullptr, nullptr, nullptr);
    }
    // Opens by itself, and has the focus.
    HWND appear(const char16_t* kind, int place) {
        const HWND window = open(u"Aside", place), inner = add(window, kind, 10);
        SetFocus(inner);
        user.wait();
        return window;
    }
    // Behind its text, and not twice.
    void click(HWND field) {
        is_left = !is_left;
        // The places are 20 apart in turn, so two quick clicks don't count as a double click,
        // which would select text that the next letter replaces. Both lie far to the right, which
        // puts the caret behind the last letter.
        user.click({field, draw::point{is_left ? 490 : 510, 12}});
    }
    // As its title or the task bar does.
    void choose(HWND window) {
        manager.focus(window);
        user.wait();
    }
    // Only sets the clock forward. No messages are taken, so the program learns of the time with
    // the next thing that happens.
    static void wait(std::uint32_t milliseconds) { win::set_tick_count(GetTickCount() + milliseconds); }

    // Has to stand before the manager: its constructor asks for the screen that the next member
    // then refers to.
    tests::user user;
    gui::memory_screen& manager = *gui::memory_screen::get();
    std::vector<HWND> made;
    bool is_left = false;
};

}  // namespace

// Letters follow the last field that the user chose, by a click or by its window, and not a window
// that opened by itself and took the focus. Each part lets such a window appear in the middle of a
// word or before it.
TEST_F(TypingInWindows, GoesOnWhereHeHasGone) {
    const HWND one = open(u"One", 0), other = open(u"Other", 1);
    const HWND name = add(one, u"edit", 10), town = add(one, u"edit", 40), note = add(other, u"edit", 10);
    click(note);
    click(name);
    user.type(u"Ann");
    choose(other);  // without a pause
    user.type(u"No");
    const HWND first = appear(u"edit", 2);
    // The new window has the focus now, but these letters belong to the word that was begun in the
    // other field.
    user.type(u"te");
    EXPECT_EQ(tests::text_of(name), u"Ann");
    EXPECT_EQ(tests::text_of(note), u"Note");
    click(town);
    const HWND second = appear(u"edit", 3);
    user.type(u"Rome");
    EXPECT_EQ(tests::text_of(town), u"Rome");
    choose(first);
    choose(one);
    const HWND third = appear(u"button", 4);
    HWND heard = nullptr;
    // Looks at each message before it is dispatched and returns false, so the key still goes its
    // usual way. Only the window that gets it is written down.
    user.takes_first = [&](const MSG& message) {
        if (message.message == WM_KEYDOWN && message.wParam == 'S') heard = message.hwnd;
        return false;
    };
    user.press("Ctrl+S");
    EXPECT_EQ(heard, town);
    for (HWND each : {first, second, third}) DestroyWindow(each);
}

// The field is disabled while a question with one button is open, and the letters for it wait.
// They arrive when it is enabled again: Ani loses its last letter and becomes Ann, then Ann W.
TEST_F(TypingInWindows, StaysWithHisFieldWhereAQuestionHasNoUseForIt) {
    const HWND one = open(u"One", 0), name = add(one, u"edit", 10);
    click(name);
    user.type(u"Ani");
    const HWND question = appear(u"button", 2);
    // The mark makes Y the only letter that the question can use. That is why n and W wait for the
    // field even after long pauses, and y does not.
    SetWindowTextW(GetWindow(question, GW_CHILD), u"&Yes");
    EnableWindow(one, false);
    wait(10 * rhythm);
    user.press("Backspace");
    user.type(u"n");
    wait(10 * rhythm);
    user.type(u" W");
    wait(10 * rhythm);
    user.type(u"y");  // goes into the question
    user.type(u" ");
    // Nothing has reached the disabled field yet. At the end the blank after y is missing from it
    // too, as it went to the question.
    EXPECT_EQ(tests::text_of(name), u"Ani");
    EnableWindow(one, true);
    DestroyWindow(question);
    user.wait();
    EXPECT_EQ(tests::text_of(name), u"Ann W");
}

// Two windows are in the way, and the upper one has nothing to answer. What is typed without a
// pause waits for the field; a key after a pause goes to the question below the notice.
TEST_F(TypingInWindows, AnswersAQuestionBehindANoticeWhenHeHasLooked) {
    const HWND one = open(u"One", 0), name = add(one, u"edit", 10);
    click(name);
    user.type(u"An");
    const HWND question = appear(u"button", 2), button = GetWindow(question, GW_CHILD);
    EnableWindow(one, false);
    gui::set_modal(question, true);
    const HWND notice = open(u"Notice", 3);
    SetFocus(notice);
    user.type(u"n ");
    EXPECT_EQ(GetFocus(), notice);
    // Longer than a pause, so Enter counts as an answer to what is on the screen and not as part
    // of the word.
    wait(10 * rhythm);
    user.press("Enter");
    EXPECT_EQ(GetFocus(), button);
    gui::set_modal(question, false);
    EnableWindow(one, true);
    for (HWND each : {notice, question}) DestroyWindow(each);
    user.wait();
    EXPECT_EQ(tests::text_of(name), u"Ann ");
}

namespace {

bool can_use(HWND field) {
    // IsWindowEnabled() tells only of the window itself, so a disabled parent is found by going
    // up. Being read-only matters for the field alone and is asked once at the end.
    for (HWND each = field; each; each = GetParent(each))
        if (!IsWindowVisible(each) || !IsWindowEnabled(each) || IsIconic(each)) return false;
    return !(GetWindowLongPtrW(field, GWL_STYLE) & ES_READONLY);
}

// Somebody who types, goes elsewhere and looks, each time at random, while a program does what it likes. The
// fields have all that he has typed for them.
class typist {
  public:
    explicit typist(TypingInWindows& on) : on_(on) {
        on.open(u"Always there", 0);  // or another program might get the keys
        for (const char16_t* title : {u"A", u"B", u"C"}) add_window(title);
        // Each of these windows has its own place behind those of A, B and C. The function keeps
        // the handle from the call that opens the window to the one that destroys it, so the two
        // have to alternate, as goes_on sees to.
        for (const char16_t* kind : {u"edit", u"button", u"edit"})
            deeds_.push_back({"window with " + win::to_utf8(kind),
                              [&on, kind, at = ++windows_, opened = HWND{}](bool begins) mutable {
                                  if (begins)
                                      opened = on.appear(kind, at);
                                  else
                                      DestroyWindow(opened);
                              }});
    }

    // One round: empties the fields, does thirty random steps, ends whatever still goes on, and
    // compares. The windows and the random numbers carry over, so each round is another one.
    void work() {
        for (field& each : fields_) {
            SetWindowTextW(each.window, u"");
            each.wanted.clear();
            each.sure = 0;
        }
        steps_.clear();
        // Nothing is hidden or disabled yet, so this click succeeds and gives type() a field to
        // write for.
        click(any(fields_));
        for (int step = 0; step < 30; ++step) {
            const auto what = random_() % 17;
            what < 8    ? type()
            : what < 12 ? happens()
            : what < 14 ? click(any(fields_))
            : what < 16 ? choose()
                        : look();
        }
        // All fields have to be usable again before the comparison, or letters that wait for them
        // could not arrive.
        for (deed& each : deeds_)
            if (std::exchange(each.goes_on, false)) each.happens(false);
        for (field& each : fields_) on_.click(each.window);  // where letters may still wait
        for (const field& each : fields_) {
            const std::string text = win::to_utf8(tests::text_of(each.window));
            // The whole text has to match. The pattern ab?c allows abc and ac, but neither a
            // changed order nor a letter of another field.
            EXPECT_TRUE(std::regex_match(text, std::regex(each.wanted)))
                << &each - fields_.data() << " has " << text << ", not " << each.wanted << ":" << steps_;
        }
    }

  private:
    struct deed {
        std::string name;
        std::function<void(bool begins)> happens;
        bool goes_on = false;
    };
    struct field {
        HWND window = nullptr;
        std::string wanted;    // a pattern
        std::size_t sure = 0;  // so much of it has arrived
    };

    void add_deeds(const std::string& name, HWND window) {
        deeds_.push_back(
            {name + " hidden", [=](bool begins) { ShowWindow(window, begins ? SW_HIDE : SW_SHOW); }});
        deeds_.push_back({name + " disabled", [=](bool begins) { EnableWindow(window, !begins); }});
    }
    void add_window(const char16_t* title) {
        const HWND window = on_.open(title, ++windows_);
        const std::string name = win::to_utf8(title);
        add_deeds(name, window);
        deeds_.push_back({name + " minimised",
                          [=](bool begins) { ShowWindow(window, begins ? SW_MINIMIZE : SW_RESTORE); }});
        for (const int top : {10, 40}) {
            const HWND inner = TypingInWindows::add(window, u"edit", top);
            const std::string number = std::to_string(fields_.size());
            fields_.push_back({inner});
            add_deeds(number, inner);
            deeds_.push_back(
                {number + " locked", [=](bool begins) { SendMessageW(inner, EM_SETREADONLY, begins, 0); }});
            // Sets the focus at its beginning and at its end alike, as programs do without being
            // asked.
            deeds_.push_back({"focus to " + number, [=](bool) { can_use(inner) && SetFocus(inner); }});
        }
    }

    template <class One>
    One& any(std::vector<One>& list) {
        return list[random_() % list.size()];
    }
    // Less than a pause since he has done something.
    void wait() {
        const std::uint32_t time = random_() % (rhythm / 2);
        // Keeps the time without a key or click below a pause. After 4400 a further 200 would pass
        // the limit of 4500 and is left out, so only look() makes a real pause.
        if (silence_ + time > rhythm - 500) return;  // steps take some time, too
        TypingInWindows::wait(time);
        silence_ += time;
    }
    // Some follow each other before the program takes them.
    bool let_run() {
        // In one case of three the messages stay in the queue, and the next step comes before the
        // program has seen this one.
        const bool runs = random_() % 3;
        if (runs) on_.user.wait();
        return runs;
    }

    void type() {
        wait();
        const char letter = static_cast<char>('a' + random_() % 26);
        steps_ += letter;
        his_->wanted += letter;
        on_.manager.type_letter(static_cast<char16_t>(letter));
        silence_ = 0;
        // A letter is sure only if the program has taken it while the field could be used. All
        // letters before it have then arrived as well.
        if (let_run() && can_use(his_->window)) his_->sure = his_->wanted.size();
    }
    void happens() {
        wait();
        deed& it = any(deeds_);
        it.goes_on = !it.goes_on;
        steps_ += (it.goes_on ? " [" : " [no ") + it.name + "] ";
        it.happens(it.goes_on);
        let_run();
    }

    // Letters that have not arrived by then may be lost.
    void go_on(field& next, const char* how) {
        steps_ += how + std::to_string(&next - fields_.data()) + ") ";
        silence_ = 0;
        field* const before = std::exchange(his_, &next);
        if (!before || before == his_) return;
        // Puts a question mark behind each letter that is not sure. With abc and one sure letter
        // it goes in at 2 and at 4, which gives ab?c?; the step of 2 jumps over a letter and its
        // mark.
        for (std::size_t place = before->sure + 1; place <= before->wanted.size(); place += 2)
            before->wanted.insert(place, "?");
        // Covers the marked letters too, so a later change of fields doesn't mark them twice.
        before->sure = before->wanted.size();
    }
    void click(field& next) {
        on_.user.wait();
        if (!can_use(next.window)) return;
        go_on(next, " (click ");
        on_.click(next.window);
    }
    // Where he sees the caret, or else by a click.
    void go_on_in(field& wanted, const char* how) {
        // The window may give the focus to another field than the wanted one. He then types where
        // the caret is, and the expectation follows him there.
        const auto shown = std::ranges::find(fields_, GetFocus(), &field::window);
        shown != fields_.end() && can_use(shown->window) ? go_on(*shown, how) : click(wanted);
    }
    void choose() {
        on_.user.wait();
        field& wanted = any(fields_);
        const HWND window = GetParent(wanted.window);
        if (!can_use(wanted.window) || window == on_.manager.focused()) return;
        on_.choose(window);
        EXPECT_EQ(GetActiveWindow(), window) << steps_;
        go_on_in(wanted, " (choose ");
    }
    void look() {
        on_.user.wait();
        field& wanted = any(fields_);
        if (!can_use(wanted.window)) return;
        // After so long a time he is taken to have looked at the screen, so the next letter has to
        // go to the field that has the focus and not to the one he typed in before.
        TypingInWindows::wait(10 * rhythm);
        go_on_in(wanted, " (sees ");
        type();
        on_.user.wait();
    }

    TypingInWindows& on_;
    int windows_ = 0;
    std::vector<field> fields_;
    std::vector<deed> deeds_;
    // The seed can be given from outside, so a failure can be played again together with the steps
    // that its message lists.
    std::mt19937 random_{tests::seed()};
    std::string steps_;
    // Points into the list of fields, which therefore must not grow once the constructor is done.
    field* his_ = nullptr;
    std::uint32_t silence_ = 0;
};

}  // namespace

TEST_F(TypingInWindows, GoesOnWhateverHappens) {
    typist at(*this);
    for (int turn = 0; turn < 1000 && !HasFailure(); ++turn) at.work();
}
