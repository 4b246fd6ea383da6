// Scroll bars, track bars, calendars, shapes and places, as programs and people use them.
#include "gui/controls/button/button.h"
#include "gui/user.h"
#include "run.h"

namespace {

constexpr int first_number = 1000;  // the number of a window's first control

void show(tests::user& user, const char* name, HWND window) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/" + name + ".png", window);
}

// The edges of ovals and lines differ a little where only a part of them was painted.
bool look_alike(std::uint32_t a, std::uint32_t b) {
    for (int shift = 0; shift < 32; shift += 8)
        if (std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255)) > 24)
            return false;
    return true;
}

}  // namespace

TEST(Ranges, TellWhereTheUserHasMovedThem) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Places"), result = GetDlgItem(window, first_number);
        show(user, "places", window);
        EXPECT_EQ(tests::text_of(result), u"Wrong:");
        const HWND track = GetDlgItem(window, first_number + 2),
                   scroll = GetDlgItem(window, first_number + 3);
        user.click(track);
        user.press("End");
        EXPECT_EQ(tests::text_of(result), u"End 100");
        user.drag({track, {192, 15}}, {track, {100, 15}});
        EXPECT_EQ(tests::text_of(result).substr(0, 8), u"Track 50");
        user.drag({scroll, {174, 8}}, {scroll, {20, 8}});
        EXPECT_EQ(tests::text_of(result), u"Thumb 0 0");
        user.click({scroll, {192, 8}});
        EXPECT_EQ(tests::text_of(result), u"Line 0");

        user.point_at(GetDlgItem(window, first_number + 4));
        user.wait_for([&] { return user.sees(u"A clip"); });

        RECT before{}, after{};
        GetWindowRect(result, &before);
        user.wheel({window, {400, 200}}, -1);
        GetWindowRect(result, &after);
        EXPECT_EQ(before.top - after.top, 30) << "three lines";
        user.wheel({window, {400, 200}}, 5);
        GetWindowRect(result, &after);
        EXPECT_EQ(before.top, after.top);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/places"), 0);
}

TEST(Ranges, KeepDatesInTheirAttributes) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Dates"), result = GetDlgItem(window, first_number);
        show(user, "dates", window);
        EXPECT_EQ(tests::text_of(result), u"Wrong:");
        SetFocus(GetDlgItem(window, first_number + 2));
        user.press("Right Right Right Up");
        EXPECT_EQ(tests::text_of(result), u"Value 2024-02-29 09:00:00 true");
        user.press("F2");
        user.type(u"leap");
        user.press("Enter");
        EXPECT_EQ(tests::text_of(result), u"Value 2028-02-29 09:00:00 true");
        user.press("F2");
        user.type(u"2030-01-01");
        user.press("Enter");
        EXPECT_EQ(tests::text_of(result), u"Value 2030-01-01 09:00:00 true");
        user.press("F2");
        user.type(u"never");
        user.press("Enter");
        user.press("F4");
        show(user, "dropped", window);
        user.press("Escape");
        EXPECT_EQ(tests::text_of(result), u"Value 2030-01-01 09:00:00 true");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/dates"), 0);
}

TEST(Shapes, LeaveNothingBehindWhenTheyChange) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Shapes"), button = GetDlgItem(window, first_number);
        for (int i = 0; i < 50; ++i) {
            if (i % 7 == 0) user.wheel({window, {300, 200}}, i % 2 ? 1 : -1);
            SendMessageW(button, BM_CLICK, 0, 0);
            user.wait();
            const draw::picture shown = user.picture(window);
            InvalidateRect(window, nullptr, true);
            user.wait();
            const draw::picture anew = user.picture(window);
            if (std::ranges::equal(shown.pixels(), anew.pixels(), look_alike)) continue;
            ADD_FAILURE() << "change " << i;
            break;
        }
        show(user, "shapes", window);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/shapes"), 0);
}

TEST(Ranges, GoInTheMiddleOfTheirEvents) {
    tests::user user;
    int steps = 0;
    std::function<void()> use = [&] {
        if (!user.sees(u"Victim")) return;
        if (++steps < 100) user.then(use);
        const HWND window = user.find(u"Victim");
        const auto part = [&](int number) { return GetDlgItem(window, first_number + number); };
        const std::function<void()> tries[] = {
            [&] {
                user.drag({part(0), {8, 15}}, {part(0), {100, 15}});
            },
            [&] {
                user.click({part(1), {192, 8}});
            },
            [&] {
                user.click({part(2), {100, 90}});
            },
            [&] { SetFocus(part(3)); },
            [&] { user.press("F4 Escape Up F2"); },
            [&] { user.type(u"2030-01-01"); },
            [&] { user.press("Enter"); },
        };
        for (const auto& each : tries)
            if (IsWindow(window)) each();
        if (!IsWindow(window)) return;
        user.close(window);
        EXPECT_FALSE(IsWindow(window)) << testing::PrintToString(tests::text_of(window));
    };
    user.then(use);
    EXPECT_EQ(tests::run("windows/fleeting"), 30);
    MsgWaitForMultipleObjects(0, nullptr, false, 1, QS_ALLINPUT);  // runs the user's last step
}
