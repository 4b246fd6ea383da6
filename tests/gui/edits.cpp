/*
 * Drives the edit control as a user and as a program would: by keys, pointer, clipboard and menu
 * on one side, and by the edit messages of Windows on the other. The tests put edits on a form and
 * then compare text, selection, clipboard or the notifications that the form has collected in
 * `told`. A bar in a text of the key tables marks the caret, and brackets mark a selection. Other
 * tests hold an edit against a second one that got its text at once, destroy it in the middle of
 * its work, measure its time, or compare a whole form with stored pictures.
 */
#include "gui/controls/edit/edit.h"

#include <gtest/gtest.h>

#include <ctime>

#include "gui/clipboard.h"
#include "keysintexts.h"
#include "win/utf8.h"

namespace {

using namespace gui;
using namespace tests;

// ES_AUTOHSCROLL lets a line grow beyond the width of the edit. Without it an edit of one line
// refuses what does not fit, and one of several lines wraps, so tests that need wrapped lines
// leave it out.
constexpr std::uint32_t one_line = ES_AUTOHSCROLL, several = ES_MULTILINE | ES_AUTOVSCROLL | ES_AUTOHSCROLL;

// The third button inserts the text that was selected last, at the pointer and not at the caret,
// and without a copy command.
TEST(Edits, TheMiddleButtonPastesWhatIsChosen) {
    form form;
    user user;
    const HWND from = form.add(u"edit", one_line, u"one two", {10, 10, 200, 32}),
               to = form.add(u"edit", one_line, u"|", {10, 40, 200, 62}),
               secret = form.add(u"edit", one_line | ES_PASSWORD, u"secret", {10, 70, 200, 92}),
               fixed = form.add(u"edit", one_line | ES_READONLY, u"fixed", {10, 100, 200, 122});
    user.double_click({from, {10, 10}});
    user.click({to, {150, 10}}, 3);
    EXPECT_EQ(text_of(to), u"|one");
    SetFocus(from);
    // Selects the last letter of "one two", an o. The password is selected after it but must not
    // take its place, or the last click would insert "secret".
    user.press("End Shift+Left");
    SetFocus(secret);
    user.press("Ctrl+A");
    // A read-only edit takes nothing from the middle button, and the click must not use up what
    // was chosen: the next one still inserts the o.
    user.click({fixed, {5, 10}}, 3);
    user.click({to, {1, 10}}, 3);
    EXPECT_EQ(text_of(to), u"o|one");
    EXPECT_EQ(text_of(fixed), u"fixed");
}

TEST(Edits, Keys) {
    press_keys(u"edit", one_line, keys_in_texts);
    // Keys that mean something only to a dialog or to several lines leave the text and the caret
    // of a single line as they were.
    press_keys(u"edit", one_line, std::to_array<key_case>({{u"a|b", "Enter Tab Escape Up Down", u"a|b"}}));
}

TEST(Edits, KeysInSeveralLines) {
    press_keys(u"edit", several, keys_in_texts);
    press_keys(u"edit", several, keys_in_lines);
    // One Ctrl+Z takes back the new line together with the letter typed behind it, but not the
    // letter before it.
    press_keys(u"edit", several, std::to_array<key_case>({{u"|", "A Enter B Ctrl+Z", u"a|"}}));
}

TEST(Edits, ADoubleClickMarksTheWordUnderThePointer) {
    mark_words(u"edit", one_line);
    mark_words(u"edit", several);
}

TEST(Edits, LeaveTheCaretAmongItsLettersWhenAProgramWrites) {
    form form;
    user user;
    const HWND edit = form.add(u"edit", one_line, u"", {10, 10, 200, 32}),
               other = form.add(u"edit", one_line, u"", {10, 40, 200, 62});
    // Each row has a text, the caret in it, the text that replaces it, and where the caret must
    // then be. The caret follows its letters and not its number: in "1,234" it moves from 2 to 3
    // because of the comma, and in "STRASSE 5" from 7 to 8 because ß became two letters. At the
    // end it stays at the end, even if the texts have nothing in common, and at the beginning it
    // stays at 0.
    const std::tuple<const char16_t*, std::size_t, const char16_t*, std::size_t> cases[]{
        {u"muller", 3, u"MULLER", 3},      {u"030", 3, u"030-", 4},
        {u"Mul", 2, u"Mul GmbH", 2},       {u"1234", 4, u"1,234", 5},
        {u"1234", 2, u"1,234", 3},         {u"ab ", 3, u"ab", 2},
        {u"straße 5", 7, u"STRASSE 5", 8}, {u"12", 0, u"+12", 0},
        {u"Tom", 3, u"London", 6},         {u"Tom", 2, u"", 0}};
    for (const auto& [before, caret, after, wanted] : cases) {
        // The first text is written while another edit has the focus, so that only the second
        // writing, with the caret set, is put to the test.
        SetFocus(other);
        SetWindowTextW(edit, before);
        SetFocus(edit);
        edit::select(edit, {caret, caret});
        SetWindowTextW(edit, after);
        EXPECT_EQ(edit::selected(edit).end, wanted) << win::to_utf8(before) << " -> " << win::to_utf8(after);
        EXPECT_EQ(edit::selected(edit).begin, wanted);
    }
    // A text that arrives in an empty edit with the focus is selected as a whole, so the x
    // replaces it instead of joining it.
    SetWindowTextW(edit, u"");
    SetWindowTextW(edit, u"loaded late");
    user.type(u"x");
    EXPECT_EQ(text_of(edit), u"x");
    SetFocus(other);
    SetWindowTextW(edit, u"anew");
    EXPECT_EQ(edit::selected(edit).end, 0u) << "the edit has no focus";
}

TEST(Edits, KeysInWrappedLines) {
    form form;
    user user;
    const HWND edit = form.add(u"edit", ES_MULTILINE | ES_AUTOVSCROLL,
                               u"one two three four five six seven eight", {10, 10, 130, 132});
    // Where the lines break depends on the font, so the index is asked for and not written down.
    // The steps only need the break to come right after a blank, which the next line makes sure
    // of.
    const auto second = static_cast<std::size_t>(SendMessageW(edit, EM_LINEINDEX, 1, 0));
    ASSERT_EQ(text_of(edit)[second - 1], u' ');
    SetFocus(edit);
    // Each key starts where the one before has left the caret, so the order matters. End stops
    // before the blank, since the place behind it is already the beginning of the second line.
    const std::pair<const char*, std::size_t> steps[]{{"End", second - 1}, {"Right", second},
                                                      {"Home", second},    {"Up", 0},
                                                      {"Down", second},    {"Left", second - 1}};
    for (const auto& [key, expected] : steps) {
        user.press(key);
        EXPECT_EQ(selected(edit), places(expected, expected)) << key;
    }
}

TEST(Edits, Pointer) {
    form form;
    user user;
    const HWND edit = form.add(u"edit", one_line, u"one two three", {10, 10, 200, 32});
    const auto font = theme::usual_font();
    // The pointer stands behind "one t", which is place 5, inside the word "two". The text begins
    // 3 pixels from the left side.
    const int left = 3, two = left + font->width(u"one t"), y = 11;
    user.click({edit, {two, y}});
    EXPECT_EQ(GetFocus(), edit);
    EXPECT_EQ(selected(edit), places(5, 5));
    user.drag({edit, {left, y}}, {edit, {two, y}});
    EXPECT_EQ(selected(edit), places(0, 5));
    // The drag has left its fixed end at 0. A click with Shift far right of the text moves only
    // the other end, to 13, the length of the text.
    user.hold_key("Shift");
    user.click({edit, {180, y}});
    user.let_go_key("Shift");
    EXPECT_EQ(selected(edit), places(0, 13));
    user.double_click({edit, {two, y}});
    EXPECT_EQ(selected(edit), places(4, 7));
    // It must follow the double click directly, as it counts as the third press only then.
    user.click({edit, {two, y}});
    EXPECT_EQ(selected(edit), places(0, 13)) << "a third press takes the line";

    std::u16string text(6000, u'x');
    // A different letter far in front of the clicked place: places behind it must still be found
    // exactly.
    text[600] = u'€';
    SetWindowTextW(edit, text.c_str());
    user.press("End");
    // After End the text is scrolled to its right end. The edit is 190 wide, so ten widths of x
    // before its right margin is place 6000 - 10 = 5990.
    user.click({edit, {190 - left - 10 * font->width(u"x"), y}});
    EXPECT_EQ(selected(edit), places(5990, 5990)) << "far behind a sign in a long line";
}

TEST(Edits, Clipboard) {
    form form;
    user user;
    const HWND from = form.add(u"edit", several, u"one\r\ntwo", {10, 10, 200, 62});
    const HWND to = form.add(u"edit", one_line, u"", {10, 70, 200, 92});
    const HWND secret = form.add(u"edit", one_line | ES_PASSWORD, u"secret", {10, 100, 200, 122});
    SetFocus(from);
    user.press("Ctrl+A Ctrl+C End Ctrl+V");
    EXPECT_EQ(text_of(from), u"one\r\ntwoone\r\ntwo");
    SetFocus(to);
    user.press("Ctrl+V");
    EXPECT_EQ(text_of(to), u"one two") << "an edit of one line joins them";
    // Shift+Delete cuts and Shift+Insert pastes. The text is on the clipboard once and comes back
    // twice.
    user.press("Ctrl+A Shift+Delete Shift+Insert Shift+Insert");
    EXPECT_EQ(text_of(to), u"one twoone two");
    SetFocus(secret);
    // Neither copying nor cutting may give away a password: the clipboard keeps what was cut
    // before, and the edit keeps its text.
    user.press("Ctrl+A Ctrl+C Ctrl+X");
    EXPECT_EQ(text_on_clipboard(), u"one two");
    EXPECT_EQ(text_of(secret), u"secret");
}

TEST(Edits, Menu) {
    form form;
    user user;
    const HWND edit = form.add(u"edit", one_line, u"one two", {10, 10, 200, 32});
    const HWND fixed = form.add(u"edit", one_line | ES_READONLY, u"fixed", {10, 70, 200, 92});
    const auto choose = [&](HWND in, const char* keys) {
        // The keys are handed over before the click, because they must be pressed while the menu
        // that the click opens is showing.
        user.then([&user, keys] { user.press(keys); });
        user.right_click(in);
        return text_of(in);
    };
    choose(edit, "A");
    EXPECT_EQ(GetFocus(), edit);
    EXPECT_EQ(with_marks(edit), u"[one two]");
    // These four build on each other: T cuts the whole text, U brings it back selected, D can
    // therefore delete it, and P pastes what T had put on the clipboard.
    EXPECT_EQ(choose(edit, "T"), u"");
    EXPECT_EQ(choose(edit, "U"), u"one two");
    EXPECT_EQ(choose(edit, "D"), u"") << "what came back is selected";
    EXPECT_EQ(choose(edit, "P"), u"one two");
    EXPECT_EQ(choose(fixed, "A"), u"fixed");
    // Cutting is not to be had in a read-only edit, so the menu stays open after T and needs the
    // Escape.
    EXPECT_EQ(choose(fixed, "T Escape"), u"fixed");
    choose(fixed, "C");
    EXPECT_EQ(text_on_clipboard(), u"fixed");
}

TEST(Edits, WhatIsTold) {
    form form;
    user user;
    const HWND edit = form.add(u"edit", one_line, u"", {10, 10, 200, 32}),
               lines = form.add(u"edit", several, u"", {10, 40, 200, 132});
    // Gives what was told since the last call and empties it, so that each check sees only its own
    // step. An entry is the number of the edit and the code of the notification: 1024 is
    // EN_UPDATE, 768 EN_CHANGE, 256 EN_SETFOCUS, 512 EN_KILLFOCUS and 1281 EN_MAXTEXT.
    const auto told = [&form] { return std::exchange(form.told, {}); };
    told();
    SetWindowTextW(edit, u"a");
    EXPECT_EQ(told(), "1:1024 1:768 ");
    // A program that sets the whole text of an edit with several lines causes no notification,
    // unlike one with a single line. Replacing the selection does, as the next message shows.
    SetWindowTextW(lines, u"a");
    EXPECT_EQ(told(), "");
    SendMessageW(lines, EM_REPLACESEL, 0, reinterpret_cast<LPARAM>(u"b"));
    EXPECT_EQ(told(), "2:1024 2:768 ");
    SetFocus(edit);
    EXPECT_EQ(told(), "1:256 ");
    user.press("X");
    EXPECT_EQ(told(), "1:1024 1:768 ");
    EXPECT_TRUE(SendMessageW(edit, EM_GETMODIFY, 0, 0));
    SetFocus(lines);
    EXPECT_EQ(told(), "1:512 2:256 ");
    // The text is "ba" with the caret behind the b. X makes it three letters long, and Y is
    // refused with EN_MAXTEXT and without a change.
    SendMessageW(lines, EM_LIMITTEXT, 3, 0);
    user.press("X Y");
    EXPECT_EQ(text_of(lines), u"bxa");
    EXPECT_EQ(told(), "2:1024 2:768 2:1281 ");
}

TEST(Edits, UndoAndWhatItBringsAgain) {
    form form;
    user user;
    const HWND edit = form.add(u"edit", one_line, u"abc", {10, 10, 200, 32});
    EXPECT_FALSE(SendMessageW(edit, EM_CANUNDO, 0, 0));
    edit::select(edit, {1, 2});
    SetFocus(edit);
    user.type(u"xyz");
    EXPECT_EQ(text_of(edit), u"axyzc");
    // There is a single step of undo, and undoing it again brings the typed text back. The three
    // letters typed in a row count as one change.
    for (const char16_t* expected : {u"abc", u"axyzc", u"abc"}) {
        EXPECT_TRUE(SendMessageW(edit, EM_CANUNDO, 0, 0));
        SendMessageW(edit, EM_UNDO, 0, 0);
        EXPECT_EQ(text_of(edit), expected);
    }
    // With 0 as its first parameter the message makes a change that cannot be undone, and the
    // older change cannot be undone any more either.
    SendMessageW(edit, EM_REPLACESEL, 0, reinterpret_cast<LPARAM>(u"-"));
    EXPECT_FALSE(SendMessageW(edit, EM_CANUNDO, 0, 0));
}

TEST(Edits, LinesByMessage) {
    form form;
    // Both parts of a line end count as letters: the lines begin at 0, 5 and 7, and the whole text
    // has 12 letters.
    const HWND edit = form.add(u"edit", several, u"one\r\n\r\nthree", {10, 10, 200, 132});
    const auto ask = [edit](std::uint32_t message, std::intptr_t first) {
        return SendMessageW(edit, message, static_cast<WPARAM>(first), 0);
    };
    EXPECT_EQ(ask(EM_GETLINECOUNT, 0), 3);
    EXPECT_EQ(ask(EM_LINEINDEX, 2), 7);
    EXPECT_EQ(ask(EM_LINEINDEX, 3), -1);
    EXPECT_EQ(ask(EM_LINEFROMCHAR, 6), 1);
    EXPECT_EQ(ask(EM_LINEFROMCHAR, 1000), 2);
    // EM_LINELENGTH takes the index of a letter, not the number of a line. 8 lies in "three",
    // which has 5 letters.
    EXPECT_EQ(ask(EM_LINELENGTH, 8), 5);
    EXPECT_EQ(ask(EM_LINELENGTH, 1000), 0);
    edit::select(edit, {8, 8});
    EXPECT_EQ(ask(EM_LINEFROMCHAR, -1), 2);
    EXPECT_EQ(ask(EM_LINELENGTH, -1), 5);
    // With -1 and a selection over several lines, the letters beside the selection are counted:
    // the o in front of it and the last three of "three", together 4.
    edit::select(edit, {1, 9});
    EXPECT_EQ(ask(EM_LINELENGTH, -1), 4);
    SendMessageW(edit, EM_SETSEL, 0, -1);
    EXPECT_EQ(selected(edit), places(0, 12));
    // The first element tells the edit how many letters fit. Only three are written, with no zero
    // behind them, so the fourth element must stay as it was.
    char16_t buffer[4] = {3, u'-', u'-', u'-'};
    EXPECT_EQ(SendMessageW(edit, EM_GETLINE, 2, reinterpret_cast<LPARAM>(buffer)), 3);
    EXPECT_EQ(std::u16string_view(buffer, 4), u"thr-");
}

TEST(Edits, StylesThatChangeWhatIsTyped) {
    struct row {
        std::uint32_t style;
        const char16_t *typed, *expected;
    };
    form form;
    user user;
    // The last two rows are about room. Without ES_AUTOHSCROLL only three m fit the width of 40,
    // and without ES_AUTOVSCROLL only two lines fit the height, so the second Enter is refused and
    // the c lands behind the b. The ß stays, as its capital form would be two letters.
    for (const row& row :
         {row{ES_UPPERCASE | one_line, u"straße", u"STRAßE"}, row{ES_LOWERCASE | one_line, u"ABC", u"abc"},
          row{ES_READONLY | one_line, u"abc", u""}, row{0, u"mmmmmmmmmm", u"mmm"},
          row{ES_MULTILINE | ES_AUTOHSCROLL, u"a\rb\rc", u"a\r\nbc"}}) {
        const HWND edit = form.add(u"edit", row.style, u"", {10, 10, 10 + 6 + 34, 10 + 34});
        SetFocus(edit);
        user.type(row.typed);
        EXPECT_EQ(text_of(edit), row.expected) << row.style;
        DestroyWindow(edit);
    }
}

// Text that an input method has not finished is shown, but is not yet part of the edit's text.
TEST(Edits, UnfinishedText) {
    form form;
    user user;
    const HWND edit = form.add(u"edit", one_line, u"ab", {10, 10, 200, 32});
    SetFocus(edit);
    edit::select(edit, {1, 1});
    user.wait();
    // Waits for the edit to settle and copies its pixels, so that two states can be compared as
    // plain vectors.
    const auto seen = [&] {
        user.wait();
        const draw::picture picture = user.picture(edit);
        return std::vector(picture.pixels().begin(), picture.pixels().end());
    };
    const auto before = seen();
    memory_screen::get()->compose(u"ni");
    EXPECT_NE(seen(), before);
    EXPECT_EQ(text_of(edit), u"ab");
    // An empty composition takes the unfinished letters away again, and the picture must be the
    // same to the last pixel.
    memory_screen::get()->compose(u"");
    EXPECT_EQ(seen(), before);
    user.type(u"\u4F60");
    EXPECT_EQ(text_of(edit), u"a\u4F60b");
}

// After random changes, lines are the same as in an edit that gets the whole text at once.
TEST(Edits, LinesAfterRandomChanges) {
    // Once with lines that end only at line ends, and once with wrapped ones, where a change can
    // move the breaks in the lines behind it.
    for (const std::uint32_t style : {several, several & ~ES_AUTOHSCROLL}) {
        form form;
        const HWND edit = form.add(u"edit", style, u"", {10, 10, 90, 132}),
                   fresh = form.add(u"edit", style, u"", {100, 10, 180, 132});
        // A fixed seed gives the same changes in each run, so a step that fails can be reached
        // again.
        std::uint32_t seed = 7;
        const auto random = [&seed](std::uint32_t below) {
            seed = seed * 1664525 + 1013904223;
            // The lowest bits of such a generator repeat after a few numbers, so they are shifted
            // out.
            return (seed >> 8) % below;
        };
        // The halves of a line end are pieces of their own, so that changes can split a pair or
        // join one. The empty piece makes a change that only deletes.
        constexpr const char16_t* pieces[]{
            u"", u"\r", u"\n", u"\r\n", u"word ", u"a", u"a long line of words\r\nx", u" "};
        std::u16string text;
        for (int step = 0; step < 3000; ++step) {
            // One more than the length, so that the end of the text can be chosen too and the
            // limit is not 0 for an empty text.
            const std::size_t from = random(static_cast<std::uint32_t>(text.size()) + 1);
            const std::size_t to = std::min(text.size(), from + random(6));
            const char16_t* const piece = pieces[random(std::size(pieces))];
            SendMessageW(edit, EM_SETSEL, from, static_cast<LPARAM>(to));
            SendMessageW(edit, EM_REPLACESEL, 0, reinterpret_cast<LPARAM>(piece));
            // The same change is made to a plain string, which says what the edit must contain and
            // what the fresh edit gets.
            text.replace(from, to - from, piece);
            ASSERT_EQ(text_of(edit), text);
            SetWindowTextW(fresh, text.c_str());
            const auto count = SendMessageW(fresh, EM_GETLINECOUNT, 0, 0);
            ASSERT_EQ(SendMessageW(edit, EM_GETLINECOUNT, 0, 0), count) << step;
            for (std::intptr_t line = 0; line < count; ++line)
                ASSERT_EQ(SendMessageW(edit, EM_LINEINDEX, static_cast<WPARAM>(line), 0),
                          SendMessageW(fresh, EM_LINEINDEX, static_cast<WPARAM>(line), 0))
                    << step;
            // Starting over keeps the texts short. The string and the edit must be emptied
            // together.
            if (text.size() > 300) text.clear(), SetWindowTextW(edit, u"");
        }
    }
}

TEST(Edits, DestroyedInTheMiddle) {
    // Each round destroys the edit one event later than the round before, so that its code is
    // interrupted at many different places.
    for (int step = 1; step < 40; ++step) {
        form form;
        user user;
        message_log log;
        const HWND edit = form.add(u"edit", several | WS_VSCROLL, u"one two", {10, 10, 200, 92});
        log.watch(edit, "e");
        int count = 0;
        const auto destroy = [&](HWND, int) {
            // Counting comes before the comparison and only one number matches, so messages that
            // DestroyWindow itself causes cannot call it a second time.
            if (++count == step) DestroyWindow(edit);
        };
        // What the edit receives and what it tells the form go into the same count.
        log.also = [&](HWND window, std::uint32_t) { destroy(window, 0); };
        form.also = destroy;
        // Clicks at a place and not in a window, since the edit may be gone by then.
        user.click(draw::point{60, 40});
        user.press("A Enter Ctrl+A Ctrl+C Ctrl+V Ctrl+Z Backspace");
    }
}

TEST(Edits, ShowTheBeginningWhenThereIsRoom) {
    form form;
    user user;
    const HWND edit = form.add(u"edit", one_line, u"A proposed name.pdf", {10, 10, 30, 32});
    // In an edit only 20 wide, the caret behind the 15 letters of the name scrolls the beginning
    // out of sight. When the edit gets wider, the text must come back, so that a click at its left
    // side finds place 0.
    edit::select(edit, {0, 15});
    MoveWindow(edit, 10, 10, 300, 22, true);
    user.click({edit, {4, 10}});
    EXPECT_EQ(edit::selected(edit).end, 0U);
}

TEST(Edits, AMillionLettersStayFast) {
    form form;
    user user;
    std::u16string text;
    while (text.size() < 1'000'000) text += u"A line of a text that is long.\r\n";
    const HWND edit = form.add(u"edit", several | WS_VSCROLL, text.c_str(), {10, 10, 400, 232});
    const HWND line =
        form.add(u"edit", one_line, std::u16string(1'000'000, u'x').c_str(), {10, 235, 400, 257});
    std::u16string words;
    while (words.size() < 1'000'000) words += u"word ";
    const HWND wrapped = form.add(u"edit", ES_MULTILINE | ES_AUTOVSCROLL, words.c_str(), {10, 10, 400, 232});
    // Making this edit is timed as well, because a single word of a million letters has to be
    // broken at the width of the edit.
    const std::clock_t begin = std::clock();
    const HWND unbroken = form.add(u"edit", ES_MULTILINE | ES_AUTOVSCROLL,
                                   std::u16string(1'000'000, u'x').c_str(), {10, 10, 400, 232});
    EXPECT_LT(std::clock() - begin, 8 * CLOCKS_PER_SEC);
    for (const HWND each : {edit, line, wrapped, unbroken}) {
        SetFocus(each);
        // In the middle there is as much text before the caret as behind it, so work that runs to
        // either end of the text shows in the time.
        edit::select(each, {500'000, 500'000});
        const std::clock_t start = std::clock();
        for (int i = 0; i < 20; ++i) {
            user.press("A");
            // Makes the edit draw after each letter, so the time includes drawing and not only the
            // change of the text.
            UpdateWindow(each);
        }
        EXPECT_LT(std::clock() - start, 8 * CLOCKS_PER_SEC);
    }
}

void fill_page(form& form, user& user) {
    constexpr std::uint32_t framed = WS_EX_CLIENTEDGE;
    form.add(u"edit", one_line, u"Plain text", {10, 10, 200, 32}, framed);
    const HWND focus = form.add(u"edit", one_line, u"With the focus", {10, 40, 200, 62}, framed);
    form.add(u"edit", one_line | WS_DISABLED, u"Disabled", {10, 70, 200, 92}, framed);
    form.add(u"edit", one_line | ES_PASSWORD, u"secret", {10, 100, 200, 122}, framed);
    const HWND cue = form.add(u"edit", one_line, u"", {10, 130, 200, 152}, framed);
    SendMessageW(cue, EM_SETCUEBANNER, 0, reinterpret_cast<LPARAM>(u"Search customers"));
    form.add(u"edit", one_line | ES_RIGHT, u"1,234.50", {10, 160, 200, 182}, framed);
    form.add(u"edit", one_line | ES_CENTER | WS_BORDER, u"Centred", {10, 190, 200, 212});
    form.add(u"edit", one_line, u"שלום world", {10, 220, 200, 242}, framed | WS_EX_RTLREADING);
    // Without ES_AUTOHSCROLL the lines wrap, and ES_NOHIDESEL keeps the selection in the picture
    // though another edit has the focus.
    const HWND lines =
        form.add(u"edit", (several | WS_VSCROLL | ES_NOHIDESEL) & ~ES_AUTOHSCROLL,
                 u"A text of several lines that are wrapped where the edit ends.\r\n\r\nTabs\tstand\tin "
                 u"columns\r\none\ttwo\tthree\r\nlast",
                 {210, 10, 410, 132}, framed);
    edit::select(lines, {7, 30});
    form.add(u"edit", several | WS_VSCROLL | WS_HSCROLL,
             u"A line that is longer than the edit is wide\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7",
             {210, 140, 410, 242}, framed);
    // The edit gets the focus and loses it again before the picture, so it is shown as it looks
    // after it was left.
    SetFocus(lines);
    user.wait();
    SetFocus(focus);
    // Set after the focus, so that taking the focus cannot change it. Letters 5 to 8 are the word
    // "the".
    edit::select(focus, {5, 8});
    user.wait();
}

TEST(Edits, Page) {
    user user;
    form form({420, 260});
    fill_page(form, user);
    expect_picture(form.picture(1), "edits");
    expect_picture(form.picture(1.5), "edits-fine");
}

}  // namespace
