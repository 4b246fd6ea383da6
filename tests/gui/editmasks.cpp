/*
 * Puts edits with a mask on a test form, lets a simulated user type, paste and click in them, and
 * compares what they then hold. Two readings of an edit matter: text_of gives what is shown, with
 * the signs of the mask, and edit_mask::value gives the plain value, which is empty when a shown
 * date does not exist. Table-driven tests make a new form for a case or write the starting text
 * again, so that no case depends on the one before. The last test compares a whole form with
 * stored pictures in two scales.
 */
#include "gui/controls/masks/editmask.h"

#include <gtest/gtest.h>

#include "form.h"
#include "gui/accessible.h"
#include "gui/clipboard.h"
#include "gui/controls/edit/edit.h"

namespace {

using namespace gui;
using namespace tests;

// The text is in the window before set_mask is called, so a caller's plain text must be brought
// into the mask by set_mask itself: "1234.5" is then shown as "1,234.50". A failed set_mask is
// reported, but the window is still returned.
HWND add_mask(form& form, draw::rectangle place, mask_kind kind, const char16_t* mask,
              const char16_t* text = u"", std::uint32_t style = 0) {
    const HWND made = form.add(u"editmask", ES_AUTOHSCROLL | style, text, place, WS_EX_CLIENTEDGE);
    EXPECT_TRUE(edit_mask::set_mask(made, kind, mask));
    return made;
}

TEST(EditMasks, TakeKeys) {
    form form;
    user user;
    const HWND phone = add_mask(form, {10, 10, 200, 32}, mask_kind::text, u"(###) ###-####");
    const HWND price = add_mask(form, {10, 40, 200, 62}, mask_kind::number, u"#,##0.00", u"1234.5");
    const HWND due = add_mask(form, {10, 70, 200, 92}, mask_kind::date, u"dd.mm.yyyy");
    EXPECT_EQ(text_of(price), u"1,234.50");
    EXPECT_EQ(text_of(phone), u"");
    EXPECT_EQ(ask_window(price).text, u"1,234.50") << "screen readers read it like any field";

    SetFocus(phone);
    form.told.clear();
    // X fits no # and is dropped. The fourth digit brings the bracket and the blank before it, so
    // 5551 is shown as "(555) 1".
    user.press("5 5 X 5 1");
    EXPECT_EQ(text_of(phone), u"(555) 1");
    EXPECT_EQ(edit_mask::value(phone), u"5551");
    // The second Backspace takes a digit and not just a sign of the mask, which leaves "(55". One
    // Ctrl+Z then brings back what both of them took.
    user.press("Backspace Backspace");
    EXPECT_EQ(text_of(phone), u"(55");
    user.press("Ctrl+Z");
    EXPECT_EQ(text_of(phone), u"(555) 1");
    user.press("Ctrl+A Delete");
    EXPECT_EQ(text_of(phone), u"");
    // In a text mask the digits keep their places: deleting the first of ten leaves a blank there
    // and does not pull the others to the left.
    user.press("1 2 3 4 5 6 7 8 9 0 Home Delete");
    EXPECT_EQ(text_of(phone), u"( 23) 456-7890");

    SetFocus(price);
    user.press("Ctrl+A X");
    EXPECT_EQ(text_of(price), u"1,234.50") << "no letter takes the place of a number";
    user.press("Ctrl+A");
    // The third decimal finds no place and is dropped, not rounded, which would have given
    // 9,999.26.
    user.type(u"9999.256");
    EXPECT_EQ(text_of(price), u"9,999.25");
    // Home and Delete leave 999.25, and the comma goes with the digit. The three Backspaces then
    // pass the decimals and the point but must not reach the last 9.
    user.press("Home Delete End Backspace Backspace Backspace");
    EXPECT_EQ(text_of(price), u"999.00") << "the point is one of the three";
    user.press("Ctrl+A");
    // Brackets around a number mean that it is negative, and the plain value has no closing zero:
    // "(12.50)" gives "-12.5".
    user.type(u"(12.50)");
    EXPECT_EQ(edit_mask::value(price), u"-12.5") << "as it is pasted";

    user.click({due, {120, 10}});  // right of the empty places
    user.press("3 1 2 2 0 2 6");
    // The focus leaves the date before it is read: the impossible 31.02.2026 must stay to be seen
    // and corrected, while the value is empty.
    SetFocus(phone);
    EXPECT_EQ(text_of(due), u"31.02.2026");
    EXPECT_EQ(edit_mask::value(due), u"") << "there is no such day";
    SetFocus(due);
    user.press("Ctrl+A");
    user.type(u"2026-12-31");
    EXPECT_EQ(text_of(due), u"31.12.2026") << "as plain texts have it";
    // Read by the mask, 20260317 would be day 20 of month 26, so the digits have to be taken with
    // the year first.
    user.press("Ctrl+A 2 0 2 6 0 3 1 7");
    EXPECT_EQ(edit_mask::value(due), u"2026-03-17") << "without signs, too";
    user.press("Ctrl+A");
    user.type(u"%01");
    EXPECT_EQ(text_of(due), u"01") << "what was chosen stays chosen";
}

// After a click into one field of a date the user may type that field alone, or a whole date.
TEST(EditMasks, TakeWholeDatesInAnyField) {
    using enum mask_kind;
    // Pairs of rows show where the line is drawn. At the year, "2031" changes the year alone,
    // while "31.12.2025" replaces the whole date. Eight digits typed at the month make a whole
    // date, even where the way there passes a day such as 31.04. that does not exist. "20272028"
    // is no date in either order, so its first four digits remain as the year, and a digit too
    // many, as in "052020271", is dropped.
    const struct {
        mask_kind kind;
        const char16_t *mask, *value;
        // Counts letters of the shown text from 0: in dd.mm.yyyy 0 is before the day, 3 before the
        // month and 6 before the year.
        int caret;
        const char16_t *typed, *text;
    } cases[]{
        {date, u"dd.mm.yyyy", u"2026-01-02", 6, u"31.12.2025", u"31.12.2025"},
        {date, u"dd.mm.yyyy", u"2026-01-02", 3, u"31.12.2025", u"31.12.2025"},
        {date, u"dd.mm.yyyy", u"2026-01-02", 6, u"2031", u"02.01.2031"},
        {date, u"dd.mm.yyyy", u"2026-01-02", 6, u"2031.", u"02.01.2031"},
        {date, u"dd.mm.yyyy", u"2026-01-02", 3, u"5.2031", u"02.05.2031"},
        {date, u"yyyy-mm-dd", u"2026-01-02", 8, u"2025-12-31", u"2025-12-31"},
        {time, u"hh:mm", u"08:30", 3, u"17:45", u"17:45"},
        {date, u"dd.mm.yyyy", u"2026-01-02", 3, u"05032027", u"05.03.2027"},
        {date, u"dd.mm.yyyy", u"2026-01-31", 3, u"04032027", u"04.03.2027"},
        {date, u"dd.mm.yyyy", u"2026-01-02", 6, u"17032027", u"17.03.2027"},
        {date, u"dd.mm.yyyy", u"2026-01-02", 0, u"20270317", u"17.03.2027"},
        {date, u"mm/dd/yyyy", u"2026-01-02", 3, u"052020271", u"05/20/2027"},
        {date, u"dd.mm.yy", u"2026-01-02", 3, u"05032027", u"05.03.27"},
        {date, u"dd.mm.yyyy", u"2026-01-02", 6, u"20272028", u"02.01.2027"},
        {datetime, u"dd.mm.yyyy hh:mm", u"2026-01-02 18:30", 3, u"0320271745", u"02.03.2027 17:45"},
        {datetime, u"dd.mm.yyyy hh:mm", u"2026-01-02 18:30", 3, u"050320271745", u"05.03.2027 17:45"},
    };
    for (const auto& each : cases) {
        form form;
        user user;
        const HWND edit = add_mask(form, {10, 10, 200, 32}, each.kind, each.mask, each.value);
        SetFocus(edit);
        // Equal ends give a caret without a selection. It is set after the focus, so that taking
        // the focus cannot move it away again.
        SendMessageW(edit, EM_SETSEL, static_cast<WPARAM>(each.caret), each.caret);
        user.type(each.typed);
        EXPECT_EQ(text_of(edit), each.text) << testing::PrintToString(each.typed);
    }
    form form;
    user user;
    const HWND edit = add_mask(form, {10, 10, 200, 32}, date, u"dd.mm.yyyy", u"2026-01-02");
    SetFocus(edit);
    SendMessageW(edit, EM_SETSEL, 3, 3);
    // With the day first this has month 32. With the year first it is 0532-05-20, whose year is
    // not accepted, so no value may come out.
    user.type(u"05320520");
    EXPECT_EQ(edit_mask::value(edit), u"") << "there is no date with such a year";
    // Pasting follows the same rules as typing: a whole date replaces everything wherever the
    // caret stands, and "5.2027" at the month keeps the day 02.
    const std::tuple<const char16_t*, int, const char16_t*> pasted[]{{u"05032027", 3, u"05.03.2027"},
                                                                     {u"31.12.2027", 6, u"31.12.2027"},
                                                                     {u"2027-12-31", 0, u"31.12.2027"},
                                                                     {u"5.2027", 3, u"02.05.2027"}};
    for (const auto& [text, caret, made] : pasted) {
        // Each round starts from the same date, because "5.2027" takes its day from what is
        // already there.
        SetWindowTextW(edit, u"2026-01-02");
        SendMessageW(edit, EM_SETSEL, static_cast<WPARAM>(caret), caret);
        put_text_on_clipboard(text);
        user.press("Ctrl+V");
        EXPECT_EQ(text_of(edit), made);
    }
}

// A double click marks one field of a date, and the whole of a number.
TEST(EditMasks, TakeWhatIsTypedAfterADoubleClick) {
    // `letter` is the index of the shown letter that is clicked: in dd.mm.yyyy 4 lies in the month
    // and 9 in the year. For the number the first and the eighth letter are tried, and both times
    // "99" must replace all of it.
    constexpr struct {
        mask_kind kind;
        const char16_t *mask, *value;
        std::size_t letter;
        const char16_t *typed, *made;
    } cases[]{{mask_kind::date, u"dd.mm.yyyy", u"2026-01-02", 4, u"05", u"2026-05-02"},
              {mask_kind::date, u"dd.mm.yyyy", u"2026-01-02", 4, u"31.12.2025", u"2025-12-31"},
              {mask_kind::date, u"dd.mm.yyyy", u"2026-01-02", 9, u"2027", u"2027-01-02"},
              {mask_kind::number, u"#,##0.00", u"1234.5", 0, u"99", u"99"},
              {mask_kind::number, u"#,##0.00", u"1234.5", 7, u"99", u"99"}};
    for (const auto& each : cases) {
        form form;
        user user;
        const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 200, 32});
        // The country is given here, and the text is assigned only after the mask. The value that
        // comes back is still written in the plain form, whatever signs the country shows.
        edit_mask::set_mask(edit, each.kind, each.mask, *shr::find_country("de-DE"));
        SetWindowTextW(edit, each.value);
        // The text begins 3 pixels from the edge. The width up to and including the letter, less
        // one pixel, puts the pointer just inside the right side of that letter. It is measured on
        // the shown text, so the value must be assigned first.
        const int x = 3 + theme::usual_font()->width(text_of(edit).substr(0, each.letter + 1)) - 1;
        user.double_click({edit, {x, 11}});
        user.type(each.typed);
        EXPECT_EQ(edit_mask::value(edit), each.made) << testing::PrintToString(each.typed);
    }
}

// A cell of a spreadsheet ends with a new line, and a word is copied with the blank beside it.
TEST(EditMasks, TakeWhatIsPastedWithoutTheBlanksAroundIt) {
    // The values also show what is completed: "9:05" gets its leading zero and seconds, and "gb12
    // 3456 7890" gets capitals and loses the blanks of the mask.
    constexpr struct {
        mask_kind kind;
        const char16_t *mask, *text, *value;
    } cases[]{{mask_kind::time, u"hh:mm", u"9:05", u"09:05:00"},
              {mask_kind::date, u"dd.mm.yyyy", u"5.3.2026", u"2026-03-05"},
              {mask_kind::number, u"#,##0.00", u"12.50", u"12.5"},
              {mask_kind::text, u"!!## #### ####", u"gb12 3456 7890", u"GB1234567890"}};
    for (const auto& [kind, mask, text, value] : cases)
        for (const char16_t* const blank : {u" ", u"\t", u"\n", u"\r\n", u"\u00A0"})
            for (const bool is_before : {false, true}) {
                form form;
                user user;
                const HWND edit = add_mask(form, {10, 10, 200, 32}, kind, mask);
                SetFocus(edit);
                put_text_on_clipboard(is_before ? blank + std::u16string(text)
                                                : text + std::u16string(blank));
                user.press("Ctrl+V");
                EXPECT_EQ(edit_mask::value(edit), value) << testing::PrintToString(blank) << is_before;
                user.press("Ctrl+A");
                // Everything is selected now, so a paste that took the blank for a text would
                // delete the value.
                put_text_on_clipboard(blank);
                user.press("Ctrl+V");
                EXPECT_EQ(edit_mask::value(edit), value) << "there is nothing to paste";
            }
}

// When the program assigns another text and the caret was behind the last typed letter, it then stands behind
// the last letter of the new text.
TEST(EditMasks, KeepTheCaretAmongTheLettersOfAnotherText) {
    using enum mask_kind;
    // `typed` and then `keys` put the caret somewhere, `assigned` comes from the program, and
    // `then` is typed without moving the caret. In the row with "Left" the caret stands before the
    // 4 of 1234, so it must stand before the 4 of 01234, and the 9 takes the place of that 4:
    // 01239.
    constexpr struct {
        mask_kind kind;
        const char16_t *mask, *typed;
        const char* keys;
        const char16_t *assigned, *then, *text;
    } cases[]{{text, u"########", u"1234", "", u"", u"5678", u"5678"},
              {text, u"########", u"1234", "Left Left", u"", u"5678", u"5678"},
              {text, u"########", u"1234", "End", u"", u"5678", u"5678"},
              {text, u"########", u"1234", "", u"12", u"5678", u"125678"},
              {text, u"########", u"1234", "Left", u"01234", u"9", u"01239"},
              {text, u"(###) ###-####", u"030", "", u"", u"0305551234", u"(030) 555-1234"},
              {text, u"(###) ###-####", u"030", "", u"031", u"5551234", u"(031) 555-1234"},
              {date, u"dd.mm.yyyy", u"24.", "", u"", u"31.12.2026", u"31.12.2026"},
              {time, u"hh:mm", u"10:", "", u"", u"9:30", u"09:30"},
              {number, u"#,##0.00", u"1234", "", u"", u"56", u"56.00"},
              {number, u"#,##0.00", u"1234", "", u"12", u"56", u"1,256.00"}};
    for (const auto& each : cases) {
        form form;
        user user;
        const HWND edit = add_mask(form, {10, 10, 200, 32}, each.kind, each.mask);
        const HWND next = add_mask(form, {10, 40, 200, 62}, each.kind, each.mask);
        SetFocus(edit);
        user.type(each.typed);
        user.press(each.keys);
        SetWindowTextW(edit, each.assigned);
        user.type(each.then);
        // Leaving the edit comes before the comparison, so the text is checked in its finished
        // form, such as 56.00 for a typed 56.
        SetFocus(next);
        EXPECT_EQ(text_of(edit), each.text) << testing::PrintToString(each.typed) << ' ' << each.keys;
    }
}

TEST(EditMasks, HaveButtons) {
    form form;
    user user;
    const HWND count = add_mask(form, {10, 10, 200, 32}, mask_kind::number, u"0", u"5");
    const HWND due = add_mask(form, {10, 40, 200, 62}, mask_kind::date, u"dd.mm.yyyy", u"2026-03-05");
    // A step is 2, so the click near the upper edge makes 7 of 5, and two presses of Down make 3
    // of that.
    edit_mask::set_steps(count, 2);
    edit_mask::set_calendar(due, edit_mask::calendar_colours{});
    user.click({count, {180, 4}});
    EXPECT_EQ(text_of(count), u"7");
    user.press("Down Down");
    EXPECT_EQ(text_of(count), u"3");
    const HWND begin = add_mask(form, {10, 70, 200, 92}, mask_kind::time, u"hh:mm");
    edit_mask::set_steps(begin, 1);
    SetFocus(begin);
    user.type(u"9");
    user.press("Up");
    EXPECT_EQ(text_of(begin), u"09:01") << "from the hour that was typed";
    // The click opens the calendar at the day in the edit, 5 March. Right goes to the next day and
    // Enter takes it, while Escape below closes the calendar and changes nothing.
    user.click({due, {180, 10}});
    user.press("Right Enter");
    EXPECT_EQ(text_of(due), u"06.03.2026");
    user.press("Alt+Down Escape");
    EXPECT_EQ(text_of(due), u"06.03.2026");
    const HWND seen = add_mask(form, {10, 100, 200, 122}, mask_kind::datetime, u"dd.mm.yyyy hh:mm");
    edit_mask::set_calendar(seen, edit_mask::calendar_colours{});
    for (const char16_t* const before : {u"2026-03-05 10:30:00", u""}) {
        SetWindowTextW(seen, before);
        SetFocus(seen);
        // The date has ten letters and a blank follows, so 11 is where the time begins, even when
        // no date is there yet.
        SendMessageW(seen, EM_SETSEL, 11, 11);
        user.type(u"11:45");
        user.press("F4 Right Enter");
        // Only what follows the ten letters of the date is compared, as the second round begins
        // without a date and the test does not say which one the calendar gives.
        EXPECT_EQ(text_of(seen).substr(10), u" 11:45") << "the time stays, also without a date";
    }
    SetFocus(due);
    // The calendar is opened while the date consists of a single 2. What is typed next must still
    // reach the edit, behind that 2.
    user.press("Ctrl+A 2 F4");
    user.type(u"4.12.2027");
    user.press("Enter");
    EXPECT_EQ(text_of(due), u"24.12.2027") << "the typed digits complete the day that was begun";
    user.press("F4");
    // The edit goes away while its calendar is open. Nothing is compared afterwards: the test only
    // has to get through the messages that are still waiting.
    DestroyWindow(due);
    user.wait();
}

TEST(EditMasks, Page) {
    user user;
    form form({420, 130});
    add_mask(form, {10, 10, 200, 32}, mask_kind::text, u"(###) ###-####");
    add_mask(form, {10, 40, 200, 62}, mask_kind::text, u"(###) ###-####", u"5551");
    add_mask(form, {10, 70, 200, 92}, mask_kind::number, u"$#,##0.00", u"-1234.5", ES_RIGHT);
    add_mask(form, {10, 100, 200, 122}, mask_kind::date, u"", u"2026-03-05", WS_DISABLED);
    const HWND steps = add_mask(form, {210, 10, 410, 32}, mask_kind::number, u"0 \"pieces\"", u"12");
    const HWND drops = add_mask(form, {210, 40, 410, 62}, mask_kind::date, u"dd.mm.yyyy", u"2026-03-05");
    const HWND off = add_mask(form, {210, 70, 410, 92}, mask_kind::time, u"hh:mm", u"09:30", WS_DISABLED);
    edit_mask::set_steps(steps, 1);
    edit_mask::set_steps(off, 1);
    edit_mask::set_calendar(drops, edit_mask::calendar_colours{});
    // One edit has the focus in the picture, and the wait lets the windows settle before they are
    // drawn.
    SetFocus(steps);
    user.wait();
    expect_picture(form.picture(1), "editmasks");
    expect_picture(form.picture(1.5), "editmasks-fine");
}

}  // namespace
