/*
 * Drives progress bars and track bars with window messages and the gui helpers, then checks the
 * positions, notifications and looks that result. A form holds the controls, a user presses keys
 * and moves the pointer, and a listener collects what a track bar reports. The last test puts many
 * styles on one form and compares it with stored pictures at two scales.
 */
#include "gui/controls/ranges.h"

#include <gtest/gtest.h>

#include "form.h"
#include "listener.h"

namespace {

using namespace gui;
using namespace tests;

std::intptr_t send(HWND window, std::uint32_t message, std::intptr_t first = 0, std::intptr_t second = 0) {
    return SendMessageW(window, message, static_cast<WPARAM>(first), second);
}

TEST(Progress, StaysWithinItsRange) {
    struct row {
        int least, most, position, step, after;
    };
    form form;
    const HWND bar = form.add(u"progress", 0, u"", {10, 10, 200, 30});
    // A step past an end wraps by the span, most - least: 95 + 10 = 105 becomes 105 - 100 = 5, and
    // 12 - 5 = 7 becomes 7 + 40 = 47. In the fourth row the sum is 3999999999, too large for 32
    // bits. In the last row the span is 0, so there is nothing to wrap by.
    for (const row& row : {row{0, 100, 95, 10, 5}, row{10, 50, 12, -5, 47}, row{0, 100, 40, 10, 50},
                           row{-2000000000, 2000000000, 1999999999, 2000000000, -1}, row{5, 5, 5, 1, 5}}) {
        progress::set_range(bar, row.least, row.most);
        send(bar, PBM_SETPOS, row.position);
        send(bar, PBM_SETSTEP, row.step);
        send(bar, PBM_STEPIT);
        EXPECT_EQ(progress::position(bar), row.after) << row.least << ' ' << row.position;
    }
    // The low word holds the least value and the high word the most, so the range is 20 to 40 and
    // the old position 5 rises to 20. PBM_DELTAPOS returns the position before the move and stops
    // at the end instead of wrapping.
    send(bar, PBM_SETRANGE, 0, 40 << 16 | 20);
    EXPECT_EQ(progress::position(bar), 20);
    EXPECT_EQ(send(bar, PBM_DELTAPOS, 100), 20);
    EXPECT_EQ(progress::position(bar), 40);
}

TEST(TrackBars, MovedByKeysAndPointer) {
    form form;
    user user;
    const HWND bar = form.add(u"trackbar", TBS_AUTOTICKS, u"", {10, 10, 216, 50});
    listener listener(form.window);
    std::string told;
    listener.scrolls = [&](int code, int position) {
        told += std::to_string(code) + '=' + std::to_string(position) + ' ';
    };
    track_bar::set_range(bar, -100000, 100000);
    send(bar, TBM_SETPOS, 1, -100000);
    send(bar, TBM_SETLINESIZE, 0, 10);
    send(bar, TBM_SETPAGESIZE, 0, 50000);
    // What the program sets itself is not reported.
    EXPECT_EQ(told, "");
    SetFocus(bar);
    user.press("Left Right End");
    // Each entry is a TB_ code and a position. Left at the least position moves nothing, so only
    // TB_ENDTRACK (8) comes.
    EXPECT_EQ(std::exchange(told, ""), "8=-100000 1=-99990 8=-99990 7=100000 8=100000 ");
    user.press("PageUp Home");
    told.clear();
    // The press lies right of the thumb, so it moves by one page of 50000, not to the pointer.
    user.click({bar, {103, 15}});
    EXPECT_EQ(std::exchange(told, ""), "3=-50000 8=-50000 ");
    send(bar, TBM_SETPOS, 1, -100000);
    user.drag({bar, {8, 15}}, {bar, {103, 15}});
    // 200000 positions share at most 206 pixels, so one pixel is worth about 1000 and the
    // tolerance is some three pixels.
    EXPECT_NEAR(track_bar::position(bar), 0, 3000);
    EXPECT_NE(told.find("5="), std::string::npos);
    EXPECT_NE(told.find("4="), std::string::npos);
    track_bar::set_range(bar, 5, 9);
    EXPECT_EQ(track_bar::position(bar), 5);
    for (int step = 1; step < 8; ++step) {
        const HWND other = form.add(u"trackbar", 0, u"", {10, 60, 216, 90});
        int count = 0;
        listener.scrolls = [&](int, int) {
            // Destroys the track bar inside its own notification, one notification later in each
            // round, so the control has to bear losing its window at different points of a click,
            // a drag or a key.
            if (++count == step) DestroyWindow(other);
        };
        user.click(draw::point{20 + 120, 20 + 72});
        user.drag(draw::point{20 + 10 + 48, 20 + 72}, draw::point{200, 20 + 72});
        user.press("End Left");
        // If fewer than step notifications came, the window still exists and would lie where the
        // next round puts its own.
        if (IsWindow(other)) DestroyWindow(other);
    }
}

TEST(Ranges, Page) {
    user user;
    form form({560, 200});
    int y = 10;
    for (const std::uint32_t style : {TBS_AUTOTICKS | TBS_ENABLESELRANGE, TBS_AUTOTICKS | TBS_TOP,
                                      TBS_AUTOTICKS | TBS_BOTH, TBS_NOTICKS | WS_DISABLED}) {
        const HWND bar = form.add(u"trackbar", style, u"", {10, y, 210, y + 36});
        set_look(bar, {.see_through = true});
        send(bar, TBM_SETTICFREQ, 10);
        send(bar, TBM_SETPOS, 1, 30);
        if (style & TBS_ENABLESELRANGE) track_bar::set_selection(bar, 20, 60), SetFocus(bar);
        y += 45;
    }
    for (int at = 0; at < 5; ++at) {
        // Runs parallel to positions, both indexed by at. The third bar lacks PBS_SMOOTH, and the
        // last shows the same 50 disabled.
        const std::uint32_t styles[]{PBS_SMOOTH, PBS_SMOOTH, 0, PBS_SMOOTH, PBS_SMOOTH | WS_DISABLED};
        const HWND bar = form.add(u"progress", styles[at], u"", {230, 10 + 30 * at, 430, 24 + 30 * at});
        const int positions[]{0, 1, 50, 100, 50};
        send(bar, PBM_SETPOS, positions[at]);
        set_look(bar, {.see_through = true});
    }
    const HWND upright =
        form.add(u"trackbar", TBS_VERT | TBS_AUTOTICKS | TBS_FIXEDLENGTH, u"", {450, 10, 490, 190});
    set_look(upright, {.see_through = true});
    send(upright, TBM_SETTICFREQ, 20);
    send(upright, TBM_SETTHUMBLENGTH, 22);
    const HWND rising = form.add(u"progress", PBS_SMOOTH | PBS_VERTICAL, u"", {510, 10, 526, 190});
    set_look(rising, {.see_through = true});
    send(rising, PBM_SETPOS, 30);
    user.wait();
    expect_picture(form.picture(1), "ranges");
    expect_picture(form.picture(1.5), "ranges-fine");
}

}  // namespace
