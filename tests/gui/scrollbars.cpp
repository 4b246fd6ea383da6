/*
 * Checks that scroll bar controls report clicks, keys and drags to their parent through WM_HSCROLL
 * or WM_VSCROLL, and that a drag leaves the position for the parent to set.
 */
#include <gtest/gtest.h>

#include "form.h"

namespace {

using namespace gui;
using namespace tests;

// A form with scroll bars, which doesn't move their thumbs.
struct scrolled_form : form {
    HWND bar(std::uint32_t style, draw::rectangle place) {
        const HWND made = add(u"scrollbar", style, u"", place);
        // Position 50 of 0 to 99 with a page of 10 leaves the thumb room to be dragged either way.
        const SCROLLINFO info{sizeof info, SIF_ALL, 0, 99, 10, 50, 0};
        SetScrollInfo(made, SB_CTL, &info, true);
        return made;
    }
};

int position_of(HWND bar) {
    SCROLLINFO info{sizeof info, SIF_POS | SIF_TRACKPOS, 0, 0, 0, 0, 0};
    GetScrollInfo(bar, SB_CTL, &info);
    return info.nPos;
}

// Empties the log too, so each call gives just the messages since the last one.
std::string codes(message_log& log) { return log.take(); }

TEST(ScrollBars, TellTheirParent) {
    scrolled_form form;
    user user;
    const HWND across = form.bar(WS_TABSTOP, {10, 10, 210, 26}), down = form.bar(1, {220, 10, 236, 210});
    message_log log;
    log.only({WM_HSCROLL, WM_VSCROLL});
    log.watch(form.window, "form");
    user.click({across, {5, 8}});
    EXPECT_EQ(codes(log), "form:WM_HSCROLL form:WM_HSCROLL");
    EXPECT_EQ(GetFocus(), across);
    user.press("Left");
    EXPECT_EQ(codes(log), "form:WM_HSCROLL form:WM_HSCROLL");
    user.drag({down, {8, 110}}, {down, {8, 190}});
    EXPECT_NE(codes(log).find("WM_VSCROLL"), std::string::npos);
    EXPECT_EQ(position_of(down), 50) << "only the parent moves it";
}

}  // namespace
