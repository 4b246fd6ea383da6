#include <gtest/gtest.h>

#include "dates.h"
#include "gui/accessible.h"

namespace {

using namespace gui;
using namespace tests;

std::string text_of(const shr_datetime& date) {
    char16_t text[shr_datetime_text_size];
    const std::uint32_t length = shr_datetime_format(text, &date, shr_kind_date);
    return {text, text + length};
}

std::string chosen(HWND window) {
    shr_datetime both[2];
    EXPECT_TRUE(ask(window, MCM_GETSELRANGE, 0, both));
    const std::string start = text_of(both[0]), end = text_of(both[1]);
    return start == end ? start : start + " to " + end;
}

bool choose(HWND window, const shr_datetime& start, const shr_datetime& end) {
    const shr_datetime both[]{start, end};
    return ask(window, MCM_SETSELRANGE, 0, both) != 0;
}

constexpr std::uint32_t usual = MCS_DAYSTATE | MCS_MULTISELECT;

TEST(Calendars, SelectionAndLimits) {
    form form;
    const HWND window = form.add(u"calendar", usual, u"", {10, 10, 230, 190});
    EXPECT_TRUE(choose(window, moment(2024, 2, 29), moment(2024, 2, 29)));
    EXPECT_EQ(chosen(window), "2024-02-29");
    EXPECT_TRUE(choose(window, moment(2024, 3, 6), moment(2024, 2, 29)));
    EXPECT_EQ(chosen(window), "2024-02-29 to 2024-03-06");
    EXPECT_FALSE(choose(window, moment(2024, 2, 1), moment(2024, 2, 8))) << "7 days at the most";
    EXPECT_TRUE(ask(window, MCM_SETMAXSELCOUNT, 360));
    EXPECT_TRUE(choose(window, moment(2024, 2, 1), moment(2024, 12, 8)));
    const shr_datetime limits[]{moment(2024, 3, 10), moment(2024, 5, 20)},
        wrong[]{moment(2024, 6, 10), moment(2024, 5, 20)};
    shr_datetime found[2];
    EXPECT_EQ(ask(window, MCM_GETRANGE, 0, found), 0);
    EXPECT_TRUE(ask(window, MCM_SETRANGE, GDTR_MIN | GDTR_MAX, limits));
    EXPECT_FALSE(ask(window, MCM_SETRANGE, GDTR_MIN | GDTR_MAX, wrong));
    EXPECT_EQ(chosen(window), "2024-03-10 to 2024-05-20");
    EXPECT_FALSE(choose(window, moment(2024, 3, 9), moment(2024, 3, 9)));
    EXPECT_EQ(ask(window, MCM_GETRANGE, 0, found), GDTR_MIN | GDTR_MAX);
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
    choose(window, moment(2024, 1, 31), moment(2024, 1, 31));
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
    EXPECT_EQ(ask(window, MCM_GETMONTHRANGE, GMR_VISIBLE, ends), 1);
    EXPECT_EQ(text_of(ends[1]), "2025-01-31");
    const std::uint32_t bold[3]{};
    EXPECT_FALSE(ask(window, MCM_SETDAYSTATE, 1, bold));
    EXPECT_TRUE(ask(window, MCM_SETDAYSTATE, 3, bold));
}

TEST(Calendars, DestroyedInTheMiddle) {
    use_while_it_ends(u"calendar", usual, {10, 10, 230, 190}, 10, [](user& user) {
        user.click(draw::point{130, 120});
        user.press("PageDown Shift+PageDown Enter");
        user.click(draw::point{40, 40});
    });
}

TEST(Calendars, DroppedDown) {
    form form;
    user user;
    for (const std::string_view how : {"pick", "escape", "outside"}) {
        std::string answer = "none";
        const HWND window = calendar::drop_down(
            form.window, false, moment(2024, 5, 15), nullptr,
            [&](std::optional<shr_datetime> day) { answer = day ? text_of(*day) : "given up"; });
        ASSERT_TRUE(window);
        user.wait();
        EXPECT_EQ(answer, "none");
        SendMessageW(window, WM_KEYDOWN, VK_RIGHT, 0);
        const accessible day = ask_window(window, ask_window(window).current);
        EXPECT_TRUE(day.name == u"Thursday, 16 May 2024" && day.focused) << "what a screen reader says";
        if (how == "pick") user.click({window, {110, 100}});
        if (how == "escape") SendMessageW(window, WM_KEYDOWN, VK_ESCAPE, 0);
        if (how == "outside") user.click({form.window, {290, 5}});
        EXPECT_EQ(answer.substr(0, 8), how == "escape" ? "given up" : "2024-05-");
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
        const shr_datetime now = moment(2024, 5, 22);
        ask(window, MCM_SETTODAY, 0, &now);
        choose(window, moment(2024, 5, 14), moment(2024, 5, 16));
        ask(window, MCM_SETDAYSTATE, 3, bold);
        // Programs may set the background of the months. A disabled calendar has one background everywhere.
        ask(window, MCM_SETCOLOR, MCSC_MONTHBK, reinterpret_cast<void*>(std::intptr_t{0xFFFFFF}));
        if (x == 10) SetFocus(window);
        x += 245;
    }
    const HWND wide = form.add(u"calendar", usual, u"", {10, 200, 745, 390}, WS_EX_CLIENTEDGE);
    const shr_datetime now = moment(2024, 5, 22), limits[]{moment(2024, 4, 10), moment(2024, 7, 5)};
    ask(wide, MCM_SETTODAY, 0, &now);
    choose(wide, now, now);
    ask(wide, MCM_SETRANGE, GDTR_MIN | GDTR_MAX, limits);
    ask(wide, MCM_SETCOLOR, MCSC_TITLEBK, reinterpret_cast<void*>(std::intptr_t{0xC86828}));
    ask(wide, MCM_SETCOLOR, MCSC_TITLETEXT, reinterpret_cast<void*>(std::intptr_t{0xFFFFFF}));
    user.wait();
    expect_picture(form.picture(1), "calendars");
    expect_picture(form.picture(1.5), "calendars-fine");
}

}  // namespace
