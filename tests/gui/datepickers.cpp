#include "gui/controls/dates/datepicker.h"

#include <gtest/gtest.h>

#include "dates.h"
#include "gui/accessible.h"
#include "gui/clipboard.h"

namespace {

using namespace gui;
using namespace tests;

TEST(DatePickers, Formats) {
    form form;
    struct row {
        std::uint32_t style;
        const char16_t *mask, *text;
    };
    const shr_datetime value = moment(2024, 3, 5, 14, 7);
    for (const row& row :
         {row{0, nullptr, u"2024-03-05"}, row{DTS_LONGDATEFORMAT, nullptr, u"Tuesday, March 5, 2024"},
          row{DTS_TIMEFORMAT, nullptr, u"14:07:00"}, row{0, u"d.m.yy h:mm am/pm", u"5.3.24 2:07 PM"},
          row{0, u"ddd 'at' hh\\h mm:ss", u"Tue at 14h 07:00"}, row{0, u"mmm yyyy", u"Mar 2024"}}) {
        const HWND picker = form.add(u"datepicker", row.style, u"", {10, 10, 200, 32});
        ask(picker, DTM_SETFORMATW, 0, row.mask);
        EXPECT_TRUE(ask(picker, DTM_SETSYSTEMTIME, 0, &value));
        EXPECT_EQ(text_of(picker), row.text);
        DestroyWindow(picker);
    }
}

TEST(DatePickers, TakeWholeDates) {
    form form;
    user user;
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 200, 32});
    const shr_datetime value = moment(2026, 1, 31);
    struct row {
        const char16_t *mask, *typed, *text;
    };
    for (const row& row :
         {row{u"dd.mm.yyyy", u"29022028", u"29.02.2028"},
          row{u"dd.mm.yyyy", u"31.2.2026", u"31.2.2026"},  // there is no such day
          row{u"dd.mm.yyyy", u"20260317", u"17.03.2026"},
          row{u"dd.mm.yyyy", u"2026031", u"2026031"},
          row{u"dd.mm.yyyy", u"2022031", u"2022031"},
          row{u"dd.mm.yyyy", u"5032027", u"05.03.2027"},
          row{u"dd.mm.yyyy", u"20269999", u"20269999"},
          row{u"dd.mm.yyyy", u"17132026", u"17132026"},
          row{u"dd.mm.yyyy", u"2026999917032026", u"17.03.2026"},
          row{u"dd.mm.yyyy", u"50320262027", u"05.03.2027"},
          row{u"dd.mm.yy", u"17032627", u"17.03.27"},
          row{u"dd.mm.yyyy", u"5/3/2026", u"05.03.2026"},
          row{u"dd.mm.yyyy", u"2026-12-31", u"31.12.2026"},
          row{u"mm/dd/yyyy", u"5.3.2026", u"03/05/2026"},
          row{nullptr, u"5.3.2026", u"2026-03-05"},
          row{nullptr, u"202603177", u"2026-03-17"},
          row{nullptr, u"9913991220260317", u"2026-03-17"},
          row{u"yyyy-mm-dd", u"2027-02-1516", u"2027-02-16"},  // the day was still marked
          row{u"dd.mm.yyyy", u"15.3.20272028", u"15.03.2028"},
          row{u"dd.mm.yyyy", u"15.3.20271", u"15.3.20271"},
          row{u"ddd dd.mm", u"05", u"Mon 05.01"}}) {  // a mask without a year takes no whole date
        ask(picker, DTM_SETFORMATW, 0, row.mask);
        ask(picker, DTM_SETSYSTEMTIME, 0, &value);
        SetFocus(picker);
        user.press("Home");
        user.type(row.typed);
        SetFocus(form.window);
        EXPECT_EQ(text_of(picker), row.text);
    }
}

TEST(DatePickers, TakeWholeDatesInAnyField) {
    form form;
    user user;
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 300, 32});
    const shr_datetime value = moment(2026, 1, 31);
    struct row {
        const char16_t *mask, *typed, *in_second, *in_third;
    };
    for (const row& row :
         {row{u"dd.mm.yyyy", u"05.03.1930", u"05.03.1930", u"05.03.1930"},
          row{u"mm/dd/yyyy", u"3/5/2027", u"03/05/2027", u"03/05/2027"},
          row{u"yyyy-mm-dd", u"2028-5-17", u"2028-05-17", u"2028-05-17"},
          row{u"dd.mm.yyyy hh:mm", u"5.3.2027 7:08", u"05.03.2027 07:08", u"05.03.2027 07:08"},
          row{u"yyyy-mm-dd hh:mm", u"2028-05-17 12:13", u"2028-05-17 12:13", u"2028-05-17 12:13"},
          row{u"dd.mm.yyyy", u"02.2027", u"28.02.2027", u"31.01.2027"}}) {  // typed from that field on
        for (const bool third : {false, true}) {
            ask(picker, DTM_SETFORMATW, 0, row.mask);
            ask(picker, DTM_SETSYSTEMTIME, 0, &value);
            SetFocus(picker);
            user.press(third ? "Home Right Right" : "Home Right");
            user.type(row.typed);
            SetFocus(form.window);
            EXPECT_EQ(text_of(picker), third ? row.in_third : row.in_second) << third;
        }
    }
}

// Dates may have names of months, and be pasted. Other texts stay visible, and the date stays as it was.
TEST(DatePickers, TakeDatesAsPeopleWriteThem) {
    form form;
    user user;
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 200, 32});
    const HWND next = form.add(u"edit", 0, u"", {10, 60, 200, 32});
    const shr_datetime value = moment(2026, 1, 31);
    ask(picker, DTM_SETFORMATW, 0, u"dd.mm.yyyy");
    const std::pair<const char16_t*, const char16_t*> rows[]{{u"5 May 2026", u"05.05.2026"},
                                                             {u"8 Dec 2027", u"08.12.2027"},
                                                             {u"5. december 2027", u"05.12.2027"},
                                                             {u"May 5, 2026", u"05.05.2026"},
                                                             {u"5 May", u"05.05.2026"},
                                                             {u"Tue 5.5.2026", u"05.05.2026"},
                                                             {u"2026-03-05 14:30", u"05.03.2026"},
                                                             {u"29.2.2026", nullptr},
                                                             {u"3/31/2026", nullptr},
                                                             {u"5 Maybe 2026", nullptr},
                                                             {u"March", u"31.03.2026"},
                                                             {u"Never", nullptr},
                                                             {u"991399123", nullptr},
                                                             {u"0", nullptr}};
    for (const auto& [text, expected] : rows)
        for (const bool is_pasted : {false, true}) {
            ask(picker, DTM_SETFORMATW, 0, u"dd/mm/yyyy");
            ask(picker, DTM_SETFORMATW, 0, u"dd.mm.yyyy");
            ask(picker, DTM_SETSYSTEMTIME, 0, &value);
            SetFocus(picker);
            user.press("Home");
            if (is_pasted)
                put_text_on_clipboard(text), user.press("Ctrl+V");
            else
                user.type(text);
            SetFocus(next);
            user.wait();
            EXPECT_EQ(text_of(picker), expected ? expected : text);
            SetFocus(picker);
            user.press("Ctrl+C");
            SetFocus(next);
            EXPECT_EQ(text_on_clipboard(), expected ? expected : text) << "copied as the user sees it";
            const shr_datetime limits[]{moment(1990, 1, 1), moment(2040, 1, 1)};
            ask(picker, DTM_SETRANGE, GDTR_MIN | GDTR_MAX, limits);
            EXPECT_EQ(ask_window(picker).text, expected ? expected : text) << "limits leave it";
            ask(picker, DTM_SETSYSTEMTIME, 0, &value);
            EXPECT_EQ(ask_window(picker).text, u"31.01.2026") << "a program has set a date";
        }
    ask(picker, DTM_SETFORMATW, 0, u"dddd");
    SetFocus(picker);
    user.press("Ctrl+V 5");
    EXPECT_EQ(text_of(picker), u"Saturday") << "nothing can be typed there";
}

TEST(DatePickers, FieldsAreTypedAndStepped) {
    form form;
    user user;
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 200, 32});
    const shr_datetime value = moment(2024, 1, 31, 10, 30), wrong = moment(2030, 1, 1);
    ask(picker, DTM_SETSYSTEMTIME, 0, &value);
    int changes = 0;
    listener listener(form.window);
    listener.answers = [&](const NMHDR& what) { return changes += what.code == DTN_DATETIMECHANGE, 0; };
    SetFocus(picker);
    user.press("Right Up");
    EXPECT_EQ(text_of(picker), u"2024-02-29") << "there is no 31st";
    user.press("Right Up Down Down");
    EXPECT_EQ(text_of(picker), u"2024-02-28");
    user.press("Home");
    user.type(u"20251");
    EXPECT_EQ(text_of(picker), u"2025-02-28");
    user.press("Right");
    EXPECT_EQ(text_of(picker), u"2025-01-28");
    user.type(u"9");
    EXPECT_EQ(text_of(picker), u"2025-01-09");
    EXPECT_EQ(changes, 7);
    const shr_datetime limits[]{moment(2025, 1, 5), moment(2025, 1, 20)};
    ask(picker, DTM_SETRANGE, GDTR_MIN | GDTR_MAX, limits);
    user.press("Home Down");
    EXPECT_EQ(text_of(picker), u"2025-01-05") << "the nearest one";
    EXPECT_FALSE(ask(picker, DTM_SETSYSTEMTIME, 0, &wrong));
    shr_datetime found{};
    EXPECT_EQ(ask(picker, DTM_GETSYSTEMTIME, 0, &found), 0);
    EXPECT_EQ(found.hour, 10) << "the time stays";
}

TEST(DatePickers, CalendarAndText) {
    form form;
    user user;
    const HWND picker = form.add(u"datepicker", DTS_APPCANPARSE, u"", {10, 10, 200, 32});
    const shr_datetime value = moment(2024, 5, 15);
    ask(picker, DTM_SETSYSTEMTIME, 0, &value);
    user.click({picker, {182, 10}});
    const auto calendar = reinterpret_cast<HWND>(ask(picker, DTM_GETMONTHCAL));
    ASSERT_TRUE(IsWindow(calendar));
    user.press("Down Enter");
    EXPECT_EQ(text_of(picker), u"2024-05-22");
    EXPECT_FALSE(IsWindow(calendar));
    EXPECT_EQ(ask(picker, DTM_GETMONTHCAL), 0);
    user.press("F4 Down Escape F2");
    user.type(u"Dec 24, 2026");
    user.press("Enter");
    EXPECT_EQ(text_of(picker), u"2026-12-24");
    user.press("F2");
    user.type(u"31 February");
    user.press("Enter");
    EXPECT_EQ(text_of(picker), u"31 February") << "the wrong date stays visible";
    user.press("F2");
    user.type(u"31");
    user.press("Escape");
    EXPECT_EQ(ask_window(picker).text, u"2026-12-24");
}

TEST(DatePickers, DestroyedInTheMiddle) {
    use_while_it_ends(u"datepicker", DTS_APPCANPARSE, {10, 10, 200, 32}, 12, [](user& user) {
        user.click(draw::point{20 + 10 + 182, 20 + 20});
        user.press("Down Enter Up F4 Escape F2 5 Enter Right 3 1 Down F4");
    });
}

TEST(DatePickers, Page) {
    user user;
    form form({420, 110});
    const shr_datetime value = moment(2024, 3, 5, 14, 7);
    int at = 0;
    for (const std::uint32_t style :
         {0U, DTS_LONGDATEFORMAT, DTS_TIMEFORMAT, WS_DISABLED, DTS_UPDOWN | WS_DISABLED}) {
        const int x = 10 + at % 2 * 205, y = 10 + at / 2 * 32;
        const HWND picker = form.add(u"datepicker", style, u"", {x, y, x + 195, y + 24}, WS_EX_CLIENTEDGE);
        ask(picker, DTM_SETSYSTEMTIME, 0, &value);
        if (!at++) SetFocus(picker);
    }
    user.wait();
    expect_picture(form.picture(1), "datepickers");
    expect_picture(form.picture(1.5), "datepickers-fine");
}

}  // namespace
