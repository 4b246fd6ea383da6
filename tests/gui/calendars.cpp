#include <gtest/gtest.h>

#include "form.h"
#include "gui/controls/calendar.h"
#include "listener.h"

namespace {

using namespace gui;
using namespace tests;

std::intptr_t send(HWND window, std::uint32_t message, std::intptr_t first = 0,
                   const void* second = nullptr) {
    return SendMessageW(window, message, static_cast<WPARAM>(first), reinterpret_cast<LPARAM>(second));
}

shr_datetime date(int year, int month, int day) {
    shr_datetime made{};
    shr_datetime_set(&made, year, month, day, 0, 0, 0, 0);
    return made;
}

std::string text_of(const shr_datetime& date) {
    char16_t text[shr_datetime_text_size];
    const std::uint32_t length = shr_datetime_format(text, &date, shr_kind_date);
    return {text, text + length};
}

std::string chosen(HWND window) {
    shr_datetime both[2];
    EXPECT_TRUE(send(window, MCM_GETSELRANGE, 0, both));
    const std::string start = text_of(both[0]), end = text_of(both[1]);
    return start == end ? start : start + " to " + end;
}

bool choose(HWND window, const shr_datetime& start, const shr_datetime& end) {
    const shr_datetime both[]{start, end};
    return send(window, MCM_SETSELRANGE, 0, both) != 0;
}

constexpr std::uint32_t usual = MCS_DAYSTATE | MCS_MULTISELECT;

TEST(Calendars, SelectionAndLimits) {
    form form;
    const HWND window = form.add(u"calendar", usual, u"", {10, 10, 230, 190});
    EXPECT_TRUE(choose(window, date(2024, 2, 29), date(2024, 2, 29)));
    EXPECT_EQ(chosen(window), "2024-02-29");
    EXPECT_TRUE(choose(window, date(2024, 3, 6), date(2024, 2, 29)));
    EXPECT_EQ(chosen(window), "2024-02-29 to 2024-03-06");
    EXPECT_FALSE(choose(window, date(2024, 2, 1), date(2024, 2, 8))) << "7 days at the most";
    EXPECT_TRUE(send(window, MCM_SETMAXSELCOUNT, 360));
    EXPECT_TRUE(choose(window, date(2024, 2, 1), date(2024, 12, 8)));
    const shr_datetime limits[]{date(2024, 3, 10), date(2024, 5, 20)},
        wrong[]{date(2024, 6, 10), date(2024, 5, 20)};
    shr_datetime found[2];
    EXPECT_EQ(send(window, MCM_GETRANGE, 0, found), 0);
    EXPECT_TRUE(send(window, MCM_SETRANGE, GDTR_MIN | GDTR_MAX, limits));
    EXPECT_FALSE(send(window, MCM_SETRANGE, GDTR_MIN | GDTR_MAX, wrong));
    EXPECT_EQ(chosen(window), "2024-03-10 to 2024-05-20");
    EXPECT_FALSE(choose(window, date(2024, 3, 9), date(2024, 3, 9)));
    EXPECT_EQ(send(window, MCM_GETRANGE, 0, found), GDTR_MIN | GDTR_MAX);
    EXPECT_EQ(text_of(found[1]), "2024-05-20");
}

TEST(Calendars, KeysPointerAndBoldDays) {
    form form;
    user user;
    const HWND window = form.add(u"calendar", usual, u"", {10, 10, 230, 190});
    std::string told;
    listener listener(form.window);
    listener.answers = [&](const NMHDR& what) -> LRESULT {
        const auto& change = reinterpret_cast<const NMSELCHANGE&>(what);
        const auto& days = reinterpret_cast<const NMDAYSTATE&>(what);
        if (what.code == MCN_SELCHANGE) told += "=" + text_of(change.end) + ' ';
        if (what.code == MCN_SELECT) told += "! ";
        if (what.code == MCN_GETDAYSTATE) {
            told += "?" + text_of(days.start) + '+' + std::to_string(days.count) + ' ';
            days.months[1] = 1;
        }
        return 0;
    };
    user.wait();
    choose(window, date(2024, 1, 31), date(2024, 1, 31));
    EXPECT_EQ(told.substr(told.rfind('?')), "?2023-12-01+3 ");
    told.clear();
    SetFocus(window);
    user.press("PageDown");
    EXPECT_EQ(std::exchange(told, ""), "?2024-01-01+3 =2024-02-29 ");
    user.press("Ctrl+PageDown Home Up Enter");
    EXPECT_EQ(std::exchange(told, ""), "?2025-01-01+3 =2025-02-28 =2025-02-01 ?2024-12-01+3 =2025-01-25 ! ");
    user.press("Shift+Right Shift+Right");
    EXPECT_EQ(chosen(window), "2025-01-25 to 2025-01-27");
    told.clear();
    user.click({window, {110, 100}});
    EXPECT_EQ(told.substr(told.size() - 2), "! ");
    const std::string before = chosen(window);
    EXPECT_EQ(before.substr(0, 8), "2025-01-");
    shr_datetime ends[2];
    EXPECT_EQ(send(window, MCM_GETMONTHRANGE, GMR_VISIBLE, ends), 1);
    EXPECT_EQ(text_of(ends[1]), "2025-01-31");
    const std::uint32_t bold[3]{};
    EXPECT_FALSE(send(window, MCM_SETDAYSTATE, 1, bold));
    EXPECT_TRUE(send(window, MCM_SETDAYSTATE, 3, bold));
}

TEST(Calendars, DestroyedInTheMiddle) {
    for (int step = 1; step < 10; ++step) {
        form form;
        user user;
        const HWND window = form.add(u"calendar", usual, u"", {10, 10, 230, 190});
        int told = 0;
        listener listener(form.window);
        listener.answers = [&](const NMHDR&) {
            if (++told == step) DestroyWindow(step % 2 ? window : form.window);
            return 0;
        };
        user.click(draw::point{130, 120});
        user.press("PageDown Shift+PageDown Enter");
        user.click(draw::point{40, 40});
    }
}

TEST(Calendars, DroppedDown) {
    form form;
    user user;
    for (const std::string_view how : {"pick", "escape", "outside"}) {
        std::string answer = "none";
        const HWND window = calendar::drop_down(
            form.window, {30, 30, 130, 50}, false, date(2024, 5, 15), nullptr,
            [&](std::optional<shr_datetime> day) { answer = day ? text_of(*day) : "given up"; });
        ASSERT_TRUE(window);
        user.wait();
        EXPECT_EQ(answer, "none");
        if (how == "pick") user.click({window, {110, 100}});
        if (how == "escape") SendMessageW(window, WM_KEYDOWN, VK_ESCAPE, 0);
        if (how == "outside") user.click({form.window, {290, 5}});
        EXPECT_EQ(answer.substr(0, 8), how == "pick" ? "2024-05-" : "given up");
        EXPECT_FALSE(IsWindow(window));
    }
}

TEST(Calendars, Page) {
    user user;
    form form({760, 400});
    int x = 10;
    const std::uint32_t bold[3]{0, 1 << 9 | 1 << 23, 0};
    for (const std::uint32_t style : {usual, usual | MCS_WEEKNUMBERS | MCS_NOTODAY, usual | WS_DISABLED}) {
        const HWND window = form.add(u"calendar", style, u"", {x, 10, x + 235, 185}, WS_EX_CLIENTEDGE);
        const shr_datetime now = date(2024, 5, 22);
        send(window, MCM_SETTODAY, 0, &now);
        choose(window, date(2024, 5, 14), date(2024, 5, 16));
        send(window, MCM_SETDAYSTATE, 3, bold);
        if (x == 10) SetFocus(window);
        x += 245;
    }
    const HWND wide = form.add(u"calendar", usual, u"", {10, 200, 745, 390}, WS_EX_CLIENTEDGE);
    const shr_datetime now = date(2024, 5, 22), limits[]{date(2024, 4, 10), date(2024, 7, 5)};
    send(wide, MCM_SETTODAY, 0, &now);
    choose(wide, now, now);
    send(wide, MCM_SETRANGE, GDTR_MIN | GDTR_MAX, limits);
    send(wide, MCM_SETCOLOR, MCSC_TITLEBK, reinterpret_cast<void*>(std::intptr_t{0xC86828}));
    send(wide, MCM_SETCOLOR, MCSC_TITLETEXT, reinterpret_cast<void*>(std::intptr_t{0xFFFFFF}));
    user.wait();
    expect_picture(form.picture(1), "calendars");
    expect_picture(form.picture(1.5), "calendars-fine");
}

}  // namespace
