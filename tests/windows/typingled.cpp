// Who is led elsewhere while he types: what he has typed before arrives where he meant it.
#include <array>
#include <map>
#include <random>

#include "gui/user.h"
#include "run.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

// Plays a person at the keyboard against small programs and checks in which field, window or page
// his keys arrive when a script moves the focus, turns a page or opens something meanwhile. A test
// queues its steps with user.then, and tests::run then starts the program, which ends when the
// steps close its window. Whether he has "seen" a change depends on two things all tests share:
// the pause of the memory screen and the tick count, which typist::look moves beyond that pause. A
// further user.then inside the steps is queued just before the action that opens a question, and
// runs while the question stands. The ids are consecutive, so customer + field reaches the text
// fields by index.
enum control_id { order = 1000, customer, address, remark, amount, code, town, pages };

// Wraps the window titled "Led", which must be open already when this is constructed, because the
// title is looked up there and the handle kept. So it is made inside the queued steps and not
// before tests::run.
class typist {
  public:
    explicit typist(tests::user& user) : user_(user), window_(user.find(u"Led")) {}

    HWND window() const { return window_; }
    HWND at(int id) const { return GetDlgItem(window_, id); }
    std::u16string text(int id) const { return tests::text_of(at(id)); }
    // As a timer would.
    void happens(std::u16string_view what) {
        // The text of this control is the order to the script. If it opens a question, the call
        // comes back after the answer, so whatever is to happen meanwhile must have been queued
        // with user.then before.
        SetWindowTextW(at(order), std::u16string(what).c_str());
        // Emptied again so that the same order can be given twice running and still changes the
        // text.
        SetWindowTextW(at(order), u"");
        user_.wait();
    }
    void begin() {
        // Looks first, so that nothing left over from an earlier turn counts as unseen when the
        // fields are emptied and clicked.
        look();
        for (const int each : {customer, address, remark, amount, code}) SetWindowTextW(at(each), u"");
        user_.click(at(customer));
    }
    // He reads for a while.
    static void look() { win::set_tick_count(GetTickCount() + 2 * gui::memory_screen::get()->pause); }

  private:
    tests::user& user_;
    HWND window_;
};

}  // namespace

// He has typed on before he sees the question, answers it, and mends his text where the script has led him.
TEST(TypingLed, GoesOnWhereAScriptLeadsBehindItsQuestion) {
    // The user must exist before the program runs and outlive it, since the queued steps hold
    // references to it and to the other locals here.
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    std::mt19937 random(tests::seed());
    user.then([&] {
        typist at(user);
        // A minute in ticks, far more than a few steps take, so that a slow machine doesn't pass
        // for a man who has looked. Time beyond the pause comes from look().
        pause = 60'000;
        for (int turn = 0; turn < 200; ++turn) {
            at.begin();
            // What each field must hold by now, by index from customer (0) to code (4). It starts
            // empty, as begin() has just emptied the fields.
            std::array<std::u16string, 5> stands;
            // The random way taken so far, shown when an expectation fails, as the turn can't be
            // read from the code.
            std::string steps;
            // Over what stands there.
            const auto type = [&](int field, const std::u16string& text) {
                steps += win::to_utf8(text) + ' ';
                user.type(text);
                // Typing replaces the text, as a field reached by Tab or Ctrl+A is selected as a
                // whole. Typing nothing replaces nothing, so an empty text must leave the
                // expectation as it was.
                if (!text.empty()) stands[static_cast<std::size_t>(field)] = text;
            };
            const auto expect_typed = [&] {
                for (int field = 0; field < 5; ++field)
                    EXPECT_EQ(at.text(customer + field), stands[static_cast<std::size_t>(field)]) << steps;
            };
            for (int field = 0; field < 4; ++field) {
                // Below 3 because the steps behind the question may reach field + 2, and 2 + 2 = 4
                // is the last index.
                if (field < 3 && random() % 2) {
                    const bool looks = random() % 2;
                    type(field, u"no");
                    // Runs inside the press of Tab below, while the question stands. That is why
                    // it may use field by reference, and why "Tab " is noted here and not after
                    // the press.
                    user.then([&] {
                        steps += "Tab ";
                        // Takes 0 to 4 letters of "Main". With 0 he has just gone through the
                        // field, which keeps what it had.
                        type(field + 1, std::u16string(u"Main").substr(0, random() % 5));
                        if (random() % 2) {
                            user.press("Tab");
                            type(field + 2, u"la");
                        }
                        // He must have looked before Enter, or the key would count as typed on in
                        // the form and not as his answer.
                        typist::look();
                        user.press("Enter");
                    });
                    user.press("Tab");
                    if (looks) typist::look();
                    steps += looks ? "Enter, looks, " : "Enter ";
                    // The answer brings him back to the field that asked, while the text he had
                    // typed ahead stays in the fields behind it.
                    EXPECT_EQ(GetFocus(), at.at(customer + field)) << steps;
                    expect_typed();
                    // Selects the "no" so that the next text replaces it, as type() expects.
                    user.press("Ctrl+A");
                }
                // One to five times the same letter from a to m, since random() % 13 is at most
                // 12. So it can never be "no", and leaving the field this time asks nothing.
                type(field, std::u16string(1 + random() % 5, static_cast<char16_t>(u'a' + random() % 13)));
                user.press("Tab");
            }
            expect_typed();
        }
        // The last letter of a code asks.
        for (const bool looks : {false, true}) {
            at.begin();
            user.click(at.at(code));
            user.type(u"X");
            // Queued after the X and before the Y, because the Y completes the code and opens the
            // question.
            user.then([&] {
                user.type(u"la");
                typist::look();
                user.press("Enter");
            });
            user.type(u"Y");
            if (looks) typist::look();
            user.type(u"te");
            // "la" was typed before he saw the question and so belongs to the code. "te" comes
            // after the answer and goes to the remark, where the script has led him, whether he
            // looks again or not.
            EXPECT_EQ(at.text(code), u"XYla") << looks;
            EXPECT_EQ(at.text(remark), u"te") << looks;
        }
        pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/led"), 0);
    // Set again outside the steps, so that later tests don't inherit the long pause if the steps
    // ended early.
    pause = 0;
}

TEST(TypingLed, GoesOnInThePageThatAProgramHasTurned) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        // The controls on the pages are reached by their order as children: search and limit are
        // the first two of the first page, found is the first of the second page. Reordering them
        // in the script's window would break this.
        const HWND page = GetWindow(at.at(pages), GW_CHILD), search = GetWindow(page, GW_CHILD),
                   limit = GetWindow(search, GW_HWNDNEXT),
                   found = GetWindow(GetWindow(page, GW_HWNDNEXT), GW_CHILD);
        pause = 60'000;
        user.click(search);
        user.type(u"some");
        // The script turns the page in the middle of a word. The next letter must turn it back,
        // and the word must come out whole as "something long".
        at.happens(u"other page");
        user.type(u"thing long");
        EXPECT_TRUE(IsWindowVisible(search));
        at.happens(u"other page");
        user.press("Tab");
        user.type(u"12");
        EXPECT_EQ(tests::text_of(search), u"something long");
        EXPECT_EQ(tests::text_of(limit), u"12");
        // Also when he has looked at his paper meanwhile.
        for (const std::string_view key : {"Shift+X", "Space", "Tab"}) {
            user.click(search);
            at.happens(u"other page");
            // Even after the pause these keys are for the page he left, as nothing on the other
            // page has been given to him. Tab then counts from search and ends in limit; the other
            // two stay in search.
            typist::look();
            user.press(key);
            EXPECT_TRUE(IsWindowVisible(search)) << key;
            EXPECT_EQ(GetFocus(), key == "Tab" ? limit : search) << key;
        }
        // What he types before he sees a question that has come with the other page.
        for (const bool looks : {false, true}) {
            for (const HWND field : {search, limit}) SetWindowTextW(field, u"");
            user.click(search);
            user.type(u"ab");
            // All of this is typed with the question open and unseen, and must take effect in the
            // first page: "cd" completes "abcd", Tab goes to limit, and "12" waits there for the 3
            // that follows the answer.
            user.then([&] {
                user.type(u"cd");
                user.press("Tab");
                user.type(u"12");
                typist::look();
                user.press("Enter");
            });
            at.happens(u"other page and question");
            if (looks) typist::look();
            user.type(u"3");
            EXPECT_EQ(tests::text_of(search), u"abcd") << looks;
            EXPECT_EQ(tests::text_of(limit), u"123") << looks;
        }
        // Or has answered a question that came with it, or before it.
        for (const char16_t* const what : {u"other page and question", u"question and other page"}) {
            SetWindowTextW(search, u"");
            user.click(search);
            user.type(u"ab");
            user.then([&] {
                typist::look();
                user.press("Enter");
            });
            // Closes off "ab" before the order, so here the question is not met by keys typed in
            // ignorance. Even so "cd" must find its way back to search.
            typist::look();
            at.happens(what);
            typist::look();
            user.type(u"cd");
            EXPECT_EQ(tests::text_of(search), u"abcd") << win::to_utf8(what);
        }
        // Who goes to the other page works there.
        for (const std::string_view way : {"click", "End", "Ctrl+Tab"}) {
            // Puts the first page in front again, as the turn before has ended on the other one.
            at.happens(u"first page");
            typist::look();
            user.click(search);
            // Ctrl+Tab turns the page by itself, so the script mustn't have done it before. The
            // click and End come after the script has turned it.
            if (way != "Ctrl+Tab") at.happens(u"other page");
            typist::look();
            SetWindowTextW(found, u"");
            way == "click" ? user.click(found) : user.press(way);
            typist::look();
            user.type(u"x");
            EXPECT_FALSE(IsWindowVisible(search)) << way;
            EXPECT_EQ(tests::text_of(found), u"x") << way;
        }
        // Or whom a script has led there, as soon as he has seen that.
        for (const char16_t* const what : {u"other page and its field", u"field of the other page",
                                           u"question and field of the other page"})
            for (const bool looks : {true, false}) {
                at.happens(u"first page");
                for (const HWND field : {search, found}) SetWindowTextW(field, u"");
                typist::look();
                user.click(search);
                user.type(u"a");
                // Picks out the third text, the one that begins with "question". For the others
                // nothing may be queued, as no question would come to use it up.
                const bool is_asked = what[0] == u'q';
                if (is_asked)
                    user.then([&] {
                        typist::look();
                        user.press("Enter");
                    });
                at.happens(what);
                // The steps behind the question look before they answer, so there is no unseen
                // case to check. This must stay below happens(), or the queued steps would be left
                // over for a later turn.
                if (is_asked && !looks) continue;
                if (looks) typist::look();
                user.type(u"x");
                // The same order with two results: seen, the x is for the other page's field;
                // unseen, it joins the "a" in search as "ax" and the first page must be back.
                EXPECT_EQ(tests::text_of(looks ? found : search), looks ? u"x" : u"ax") << win::to_utf8(what);
                EXPECT_EQ(IsWindowVisible(found), looks) << win::to_utf8(what);
            }
        // Also where nothing takes letters.
        at.happens(u"field of the other page");
        typist::look();
        // Leaves the other page by his own key. The letter that follows must not bring that page
        // back, even though a script had led him into it.
        user.press("Ctrl+Tab");
        typist::look();
        user.type(u"x");
        EXPECT_FALSE(IsWindowVisible(found));
        pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/led"), 0);
    pause = 0;
}

// He looks at his paper while his program leads him elsewhere, and types on just as something opens.
TEST(TypingLed, GoesOnAsIfNothingHadOpened) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        const HWND search = GetWindow(GetWindow(at.at(pages), GW_CHILD), GW_CHILD);
        // Where he begins, what happens before the window opens, what happens while it is open,
        // and the field that his text must reach. With "locks" he is expected in address, but if
        // "unlocks" follows, he is expected back in customer.
        const struct {
            HWND begins;
            const char16_t *before, *behind;
            HWND goes_on;
        } trials[] = {{search, u"other page", u"", search},
                      {search, u"other page", u"pages off and on", search},
                      {search, u"other page", u"page off and on", search},
                      {at.at(customer), u"leads on", u"", at.at(remark)},
                      {at.at(customer), u"locks", u"", at.at(address)},
                      {at.at(customer), u"locks", u"unlocks", at.at(customer)}};
        for (const std::u16string_view opens : {u"", u"note", u"window with a field", u"question"})
            for (const auto& [begins, before, behind, goes_on] : trials) {
                pause = 60'000;
                // Undoes the lock that an earlier trial may have left, since the fields are used
                // again for each thing that opens.
                at.happens(u"unlocks");
                for (const HWND field : {begins, goes_on}) SetWindowTextW(field, u"");
                user.click(begins);
                typist::look();
                at.happens(before);
                typist::look();
                // Copies behind by an initializer because a structured binding can't be captured
                // by its name before C++20.
                const auto types_on = [&, behind = behind] {
                    // Must be read before anything else happens, as typing may make another window
                    // the active one. If nothing has opened, this is the main window, which has to
                    // stay for the next trial.
                    const HWND opened = GetActiveWindow();
                    at.happens(behind);
                    user.type(u"ab");
                    typist::look();
                    if (opened != at.window()) user.close(opened);
                };
                // Tells the two that hold up their caller from the rest by length: "" and "note"
                // have at most 4 characters, "window with a field" and "question" more. For those
                // two the typing must be queued, as happens() returns only when they are closed.
                const bool is_asked = opens.size() > 4;
                if (is_asked) user.then(types_on);
                at.happens(opens);
                if (!is_asked) types_on();
                EXPECT_EQ(tests::text_of(goes_on), u"ab")
                    << win::to_utf8(before) << ", " << win::to_utf8(opens) << ", " << win::to_utf8(behind);
            }
        pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/led"), 0);
    pause = 0;
}

// His field is locked as long as the question stands.
TEST(TypingLed, ComesBackToAFieldThatWasLockedBehindAQuestion) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        for (const char16_t* const what : {u"locks and asks", u"locks and opens"})
            for (const std::u16string_view within : {u"", u"b"})
                for (const std::u16string_view way : {u"", u"Tab"})
                    for (const bool looks : {false, true}) {
                        // Set inside the loops, though its value stays the same; begin() needs it
                        // in force for its look.
                        pause = 60'000;
                        at.begin();
                        user.type(u"a");
                        user.then([&] {
                            user.type(within);
                            typist::look();
                            // The two orders first differ at index 10: "locks and asks" has an a
                            // there and is answered with Enter, "locks and opens" has an o and its
                            // window is closed with Alt+F4.
                            user.press(what[10] == u'a' ? "Enter" : "Alt+F4");
                        });
                        at.happens(what);
                        if (looks) typist::look();
                        if (!way.empty()) user.press("Tab");
                        user.type(u"c");
                        // With "b" typed meanwhile and no Tab, customer must hold "abc" and
                        // address nothing. With Tab it is "ab" in customer and "c" in address.
                        // Looking must make no difference.
                        const std::u16string first =
                            u"a" + std::u16string(within) + (way.empty() ? u"c" : u"");
                        const std::string said = win::to_utf8(what) + " " + win::to_utf8(within) + " " +
                                                 win::to_utf8(way) + (looks ? " looks" : "");
                        EXPECT_EQ(at.text(customer), first) << said;
                        EXPECT_EQ(at.text(address), way.empty() ? u"" : u"c") << said;
                    }
        // Its neighbour has a field within.
        at.begin();
        user.click(at.at(code));
        user.type(u"a");
        // Queued after the "a", so that it answers the question that the next order opens while
        // the code is locked.
        user.then([&] {
            typist::look();
            user.press("Enter");
        });
        at.happens(u"locks the code and asks");
        user.type(u"b");
        EXPECT_EQ(at.text(code), u"ab");
        pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/led"), 0);
    pause = 0;
}

TEST(TypingLed, GoesOnInAFieldThatIsLockedForAMoment) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        for (const std::string_view way : {"Tab", "click", "looks"}) {
            const bool looks = way == "looks";
            pause = 60'000;
            at.begin();
            user.type(u"a");
            // Locks address while he is still in customer, so that the field he is about to enter
            // can't take his letters yet.
            at.happens(u"locks the next one");
            if (looks) typist::look();
            // Unseen, Tab means address although it is locked, just as the click does. If he has
            // looked, Tab passes over it to remark.
            way == "click" ? user.click(at.at(address)) : user.press("Tab");
            user.type(u"b");
            // The "b" typed during the lock must not be lost: once address is free, it and the "c"
            // stand there as "bc". Whoever has gone to remark knowingly stays there.
            at.happens(u"unlocks the next one");
            user.type(u"c");
            EXPECT_EQ(at.text(customer), u"a") << looks;
            EXPECT_EQ(at.text(looks ? remark : address), u"bc") << looks;
        }
        pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/led"), 0);
    pause = 0;
}

// He goes on to another window before he sees the question: each text arrives where he has typed it.
TEST(TypingLed, ArrivesInEachWindowBehindAQuestion) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        // Short here, because the steps measure time against it: the waits below are all shorter
        // than 500, while look() moves the clock by 1000.
        pause = 500;
        const auto wait = [](std::uint32_t time) { win::set_tick_count(GetTickCount() + time); };
        at.happens(u"note");
        const HWND opened = user.find(u"Noting"), note = GetWindow(opened, GW_CHILD);
        // Once from the note to the main window and once the other way, so that neither depends on
        // being the window that the script started with.
        for (const bool begins_there : {true, false}) {
            const HWND first = begins_there ? note : at.at(customer),
                       second = begins_there ? at.at(customer) : note;
            for (const HWND each : {first, second}) SetWindowTextW(each, u"");
            typist::look();
            user.click(first);
            user.type(u"12");
            user.then([&] {
                // The waits before the last letter add up to 640 (100, 80, 150, 150, 80, 80),
                // which is more than the pause, but none alone reaches it. So he types on without
                // having looked, although the question has stood longer than the pause.
                wait(100);
                user.type(u"3");
                wait(80);
                user.type(u"4");
                wait(150);
                // second is a field, so the window around it is what gets the focus, before the
                // click goes to the field.
                gui::memory_screen::get()->focus(GetAncestor(second, GA_ROOT));
                user.click(second);
                wait(150);
                user.press("End");
                wait(80);
                user.type(u"n");
                wait(80);
                user.type(u"a");
                typist::look();
                user.press("Enter");
            });
            at.happens(u"question");
            // Typed after the answer and meant for the window he went to last: "n" and "a" from
            // behind the question and "me" from here make "name".
            user.type(u"me");
            EXPECT_EQ(tests::text_of(first), u"1234") << begins_there;
            EXPECT_EQ(tests::text_of(second), u"name") << begins_there;
        }
        user.close(opened);
        pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/led"), 0);
    pause = 0;
}

// Wherever he was, what he presses as a page is turned is for the one that he saw.
TEST(TypingLed, MeansThePageThatHeSaw) {
    struct trial {
        std::string_view steps;  // keys, places, and in small letters what happens
        const char16_t* told;
    };
    // Steps are parted by exactly one blank, since the loop below reads the first character of
    // each. The told text grows by one word and a blank for each thing that was reached, so it
    // shows the order too.
    constexpr trial trials[] = {
        {"turns Alt+M X", u"model "},
        {"turns Alt+P", u"paid "},
        {"turns Alt+C X", u"customer "},
        {"turns Alt+S Alt+D X", u"customer "},
        {"turns Tab Tab X", u"model "},
        {"turns Enter", u"save "},
        {"turns Ctrl+Tab Tab Tab X", u"supplier "},
        {"Car turns Right Tab X", u"supplier "},
        {"turns Model X", u"model "},
        {"turns Paid", u"paid "},
        {"Save turns Save Save", u"save save save "},
        {"turns Tyre X", u"tyre "},
        {"turns_all Tyre X", u"tyre "},
        {"turns_inner_first Tyre X", u"tyre "},
        {"turns_inner_first Alt+W X", u"tyre "},
        {"Model X turns X", u"model model "},
        {"Model X turns looks turns_back X Tab Space", u"model model paid "},
        // Which doesn't come back.
        {"turns_for_good Save Ground Alt+P Enter Model X", u"customer "},
        // He has seen the other one, or chosen it himself.
        {"turns looks Ground Model X", u"delivery supplier "},
        {"turns looks Alt+S X", u"supplier "},
        {"turns Delivery Model X", u"supplier "},
        {"turns Alt+E X", u"supplier "},
        {"turns Notes Model X", u"note "},
        {"Delivery Paid", u"returned "},
        {"closes Save Ground Alt+P Enter Model X looks Model X", u"customer supplier "},
    };
    // Points to click, measured within the book of pages and not the window. Places are looked up
    // before keys, so none may bear the name of a key that a trial needs.
    const std::map<std::string_view, draw::point> places{
        {"Car", {20, 12}},  {"Delivery", {72, 12}}, {"Notes", {130, 12}}, {"Model", {180, 48}},
        {"Paid", {20, 77}}, {"Save", {156, 79}},    {"Tyre", {110, 150}}, {"Ground", {300, 48}}};
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        const HWND window = user.find(u"Turned"), book = GetDlgItem(window, 1004);
        const auto happens = [&](std::string_view what) {
            SetWindowTextW(GetDlgItem(window, order), win::from_utf8(what).c_str());
            user.wait();
        };
        pause = 60'000;
        for (const auto& [steps, told] : trials) {
            happens("begin");
            // Lets him see the fresh start, so that the first page counts as the one he saw when
            // it is turned.
            typist::look();
            user.click(GetDlgItem(window, 1003));
            for (std::string_view left = steps; !left.empty();) {
                const std::string_view step = left.substr(0, left.find(' '));
                // The last step has no blank behind it, so the length is capped: for "X" it
                // removes 1 and not 2.
                left.remove_prefix(std::min(left.size(), step.size() + 1));
                if (const auto place = places.find(step); place != places.end())
                    user.click({book, place->second});
                else if (step == "looks")
                    typist::look();
                else
                    step.front() >= 'a' ? happens(step) : user.press(step);
            }
            EXPECT_EQ(tests::text_of(GetDlgItem(window, 1001)), told) << steps;
        }
        pause = 0;
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/turned"), 0);
    pause = 0;
}

TEST(TypingLed, StaysBehindAQuestionWhateverHappensToItsWindow) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        typist at(user);
        pause = 60'000;
        at.begin();
        user.type(u"An");
        user.then([&] {
            user.type(u"n");
            const HWND question = GetActiveWindow();
            // Takes the window that the question belongs to away and back while he types. The
            // question must stay in front, and "n" and "e" must still reach customer to make
            // "Anne".
            at.happens(u"window off and on");
            user.type(u"e");
            EXPECT_EQ(GetActiveWindow(), question);
            typist::look();
            user.press("Enter");
            // Checked right behind the key, so the answer must have destroyed the question before
            // press returns.
            EXPECT_FALSE(IsWindow(question));
        });
        at.happens(u"question");
        EXPECT_EQ(at.text(customer), u"Anne");
        pause = 0;
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/led"), 0);
    pause = 0;
}

// He looks at his paper while a sheet comes and goes again.
TEST(TypingLed, ComesBackFromASheetThatCloses) {
    tests::user user;
    std::atomic<std::uint32_t>& pause = gui::memory_screen::get()->pause;
    user.then([&] {
        const HWND desk = user.find(u"Desk"), note = user.find(u"Note"), command = GetDlgItem(desk, order);
        // Looks after every order, so here he has always had time to see the sheet, and coming
        // back to the field can't rest on keys typed in ignorance.
        const auto happens = [&](const char16_t* what) {
            SetWindowTextW(command, what);
            user.wait();
            typist::look();
        };
        pause = 60'000;
        // One field in the desk and two in the note, so that coming back is tried in both windows
        // and not just for the first field of one.
        for (const HWND field :
             {GetDlgItem(desk, order + 1), GetDlgItem(note, order), GetDlgItem(note, order + 1)}) {
            user.click(field);
            user.type(u"12");
            happens(u"comes");
            // Makes sure that the sheet has really taken the focus; otherwise the check for "1234"
            // would prove nothing.
            EXPECT_NE(GetFocus(), field);
            happens(u"goes");
            user.type(u"34");
            EXPECT_EQ(tests::text_of(field), u"1234");
        }
        pause = 0;
        user.close(desk);
    });
    EXPECT_EQ(tests::run("windows/passing"), 0);
    pause = 0;
}

TEST(TypingLed, GoesOnBehindALineThatHeHasRemoved) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Lines");
        gui::memory_screen::get()->pause = 60'000;
        // What the field must say that Tab reaches after each removal. The clicks build on one
        // another, so the order of this list matters.
        for (const char16_t* next : {u"2", u"3", u"first"}) {
            user.click(u"Remove");
            // Pressed without a look, while the button he has just clicked may be gone with its
            // line. The key must go on from where that line was and not from the start of the
            // window.
            user.press("Tab");
            EXPECT_EQ(tests::text_of(GetFocus()), next);
        }
        gui::memory_screen::get()->pause = 0;
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/removed"), 0);
}
