/*
 * Presses keys with xdotool and checks with which number, text and modifiers they reach a window.
 * Tables of cases go through `expect_keys`, which presses one key, compares its `key_down`, and
 * waits for the release before the next. Layouts are set with setxkbmap on the test's own X
 * server. A waiting accent or a lock lasts from one case to the next, so the order of cases
 * matters. The last test puts a reader in front of the window, whose answers decide which keys get
 * through.
 */
#include "gui/keys.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "desktop.h"
#include "patience.h"

using gui::input_kind;

namespace {

const HWND window = window_number(0x10001);

// A key to press and the `key_down` expected for it. All three values are compared exactly; an
// empty text means that the key must give none.
struct key_case {
    const char* pressed;  // as xdotool names it, or a keycode
    std::uint16_t key;
    std::u16string text;
    std::uint8_t modifiers;
};

void expect_keys(desktop& desk, std::initializer_list<key_case> cases) {
    for (const key_case& one : cases) {
        SCOPED_TRACE(one.pressed);
        run(std::string("xdotool key ") + one.pressed);
        // For "shift+a" the press of Shift arrives first, so presses of modifiers are skipped. No
        // window is named, so a key counts whichever window gets it.
        const gui::input got = desk.next("a key that is no modifier", [](const gui::input& what) {
            return what.kind == input_kind::key_down && what.key != VK_SHIFT && what.key != VK_CONTROL &&
                   what.key != VK_MENU;
        });
        EXPECT_EQ(got.key, one.key);
        EXPECT_EQ(got.text, one.text);
        EXPECT_EQ(got.modifiers, one.modifiers);
        desk.next("its release", [&](const gui::input& what) {
            return what.kind == input_kind::key_up && what.key == got.key;
        });
    }
}

}  // namespace

TEST(X11Keys, NumbersAndTexts) {
    desktop desk;
    run("setxkbmap us");
    const auto shown = desk.show(window, {100, 100, 400, 400});
    // With Ctrl, a letter gives the control character of its place in the alphabet: A is the
    // first, hence \x01. Alt leaves the text as it is.
    expect_keys(desk, {
                          {"a", 'A', u"a", 0},
                          {"shift+a", 'A', u"A", MK_SHIFT},
                          {"ctrl+a", 'A', u"\x01", MK_CONTROL},
                          {"alt+f", 'F', u"f", gui::modifier_alt},
                          {"7", '7', u"7", 0},
                          {"shift+7", '7', u"&", MK_SHIFT},
                          {"Return", VK_RETURN, u"\r", 0},
                          {"Tab", VK_TAB, u"\t", 0},
                          {"shift+Tab", VK_TAB, u"\t", MK_SHIFT},
                          {"BackSpace", VK_BACK, u"\b", 0},
                          {"Delete", VK_DELETE, u"", 0},
                          {"Escape", VK_ESCAPE, u"\x1B", 0},
                          {"F10", VK_F10, u"", 0},
                          {"space", VK_SPACE, u" ", 0},
                          {"semicolon", VK_OEM_1, u";", 0},
                          {"KP_Home", VK_HOME, u"", 0},
                      });
    const auto lock = [&](const char* name, std::uint16_t key) {
        run(std::string("xdotool key ") + name);
        // Waits for the release, so that the lock has changed before the next key is pressed.
        desk.next("a lock key",
                  [=](const gui::input& what) { return what.kind == input_kind::key_up && what.key == key; });
    };
    lock("Num_Lock", VK_NUMLOCK);
    expect_keys(desk, {{"79", VK_NUMPAD0 + 7, u"7", gui::modifier_num_lock}});
    // Num Lock goes off again because the modifiers are compared exactly, and the next case
    // expects Caps Lock alone.
    lock("Num_Lock", VK_NUMLOCK);
    lock("Caps_Lock", VK_CAPITAL);
    expect_keys(desk, {{"b", 'B', u"B", gui::modifier_caps_lock}});
}

TEST(X11Keys, HeldKeyRepeats) {
    // The argument "r" turns on the X server's key repeat.
    desktop desk({.server = {"r"}});
    const auto shown = desk.show(window, {100, 100, 400, 400});
    run("xdotool keydown x");
    EXPECT_FALSE(desk.next(input_kind::key_down, window).repeated);
    EXPECT_TRUE(desk.next(input_kind::key_down, window).repeated);
    // X usually reports a repeat as a release and a new press. Such releases must not reach the
    // window while the key is held.
    EXPECT_FALSE(desk.came(input_kind::key_up, window));
    run("xdotool keyup x");
    desk.next(input_kind::key_up, window);
}

// The layout may change at any time.
TEST(X11Keys, Layouts) {
    desktop desk;
    const auto shown = desk.show(window, {100, 100, 400, 400});
    // The keys are given by keycodes: for a letter, xdotool would look for the key that gives it.
    run("setxkbmap us -variant intl");
    // The accent's key gives no text of its own. E after it gives the letter with the accent, and
    // the space bar gives the accent's sign alone.
    expect_keys(desk, {{"48", VK_OEM_7, u"", 0},
                       {"26", 'E', u"é", 0},
                       {"48", VK_OEM_7, u"", 0},
                       {"65", VK_SPACE, u"'", 0}});
    // After the key of an accent, BackSpace and Escape remove the accent alone, and shortcuts ignore it.
    for (const char* const key : {"BackSpace", "Escape"}) {
        expect_keys(desk, {{"48", VK_OEM_7, u"", 0}});
        // Must not arrive as a `key_down` itself: the next one expected is E, with a plain "e".
        run(std::string("xdotool key ") + key);
        expect_keys(desk, {{"26", 'E', u"e", 0}});
    }
    // E is the fifth letter, hence \x05. The plain "e" afterwards shows that the shortcut has also
    // ended the accent.
    expect_keys(desk,
                {{"48", VK_OEM_7, u"", 0}, {"ctrl+26", 'E', u"\x05", MK_CONTROL}, {"26", 'E', u"e", 0}});
    run("setxkbmap de");
    // A Latin letter's key takes its number from the letter, so 29 is Z here. The key of "ö" keeps
    // the number that the semicolon has in the layout "us".
    expect_keys(desk, {{"29", 'Z', u"z", 0}, {"47", VK_OEM_1, u"ö", 0}});
    run("setxkbmap fr");
    // The key 10 counts as the digit 1, though it gives "&" without Shift.
    expect_keys(desk, {{"10", '1', u"&", 0}, {"24", 'A', u"a", 0}});
    // In a layout without Latin letters, shortcuts are those of the first other layout that has them.
    run("setxkbmap ru,fr");
    // The text comes from the Russian layout, but the number comes from the French one, where this
    // key is A.
    expect_keys(desk, {{"24", 'A', u"й", 0}, {"ctrl+24", 'A', u"\x01", MK_CONTROL}});
    // The left Alt key may be set to change the layout.
    run("setxkbmap de,ru -option grp:lalt_toggle; xdotool key 64 24");
    // The first `key_down` has to be Q already, so the press of Alt that changes the layout must
    // not be reported as a key.
    EXPECT_EQ(desk.next(input_kind::key_down, window).key, 'Q');
    // setxkbmap adds to the options that are set, so without this the left Alt key would go on
    // changing layouts below.
    run("setxkbmap -option");
    // Without any Latin layout, shortcuts go by the keys' places, also where a letter's key gives a sign.
    run("setxkbmap ru");
    expect_keys(desk, {{"24", 'Q', u"й", 0},
                       {"ctrl+38", 'A', u"\x01", MK_CONTROL},
                       {"ctrl+54", 'C', u"\x03", MK_CONTROL},
                       {"ctrl+48", VK_OEM_7, u"", MK_CONTROL}});
    for (const char* layout : {"gr", "ara", "il"}) {
        run(std::string("setxkbmap ") + layout);
        expect_keys(desk, {{"ctrl+24", 'Q', u"\x11", MK_CONTROL}, {"ctrl+38", 'A', u"\x01", MK_CONTROL}});
    }
}

TEST(X11Keys, AccentsWaitForTheirLetterWhileAWindowOpens) {
    desktop desk;
    run("setxkbmap us -variant intl");
    const auto shown = desk.show(window, {100, 100, 400, 400});
    expect_keys(desk, {{"48", VK_OEM_7, u"", 0}});
    // Opens between the accent and its letter. The accent has to outlast whatever the new window
    // changes, such as the focus.
    const auto question = desk.show(window_number(0x10002), {200, 200, 100, 100});
    expect_keys(desk, {{"26", 'E', u"é", 0}});
}

// The screen reader answers late at first, and later not at all.
TEST(X11Keys, GoToAScreenReaderFirst) {
    // Declared before `desk`, whose thread adds to them until it ends.
    std::vector<std::thread> answers;
    // Atomic because the test changes it while the desktop's thread reads it in `reader`.
    std::atomic<bool> is_there{true};
    std::string heard;
    desktop desk;
    // An answer of true keeps the key from the window, and false lets it through. When `is_there`
    // is false, the answer is dropped without ever being called.
    desk.reader = [&](const gui::display_key& key, gui::key_answer answer) {
        if (key.is_press) heard += key.name + (key.is_text ? "! " : " ");
        if (!is_there) return;
        // Answers from a thread of its own, so that the caller of `reader` isn't held up for the
        // 50 ms. `key` is only a reference, so what is needed of it is worked out now, not in the
        // thread.
        answers.emplace_back([is_command = key.name == "KP_Enter", answer = std::move(answer)] {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            answer(is_command);
        });
    };
    const auto shown = desk.show(window, {100, 100, 400, 400});
    const auto got = [&](std::size_t count) {
        std::u16string all;
        while (count--) all += desk.next(input_kind::key_down, window).text;
        return all;
    };
    run("setxkbmap us; xdotool key a KP_Enter b space");
    // Four keys are pressed but three arrive, because the reader keeps KP_Enter. Their order has
    // to survive the late answers.
    EXPECT_EQ(got(3), u"ab ");
    is_there = false;
    tests::patience patience;
    run("xdotool key c d e f g h i j k l m n o p q r s t u v");
    EXPECT_EQ(got(20), u"cdefghijklmnopqrstuv");
    // If each of the 20 keys waited for its own answer to time out, the waits would add up.
    EXPECT_FALSE(patience.has_ended(std::chrono::seconds(15))) << "only the first waits";
    EXPECT_EQ(heard, "a! KP_Enter b! space! c! d! e! f! g! h! i! j! k! l! m! n! o! p! q! r! s! t! u! v! ");
    // A thread that is still joinable when it is destroyed ends the whole program.
    for (std::thread& each : answers) each.join();
}
