// The shortest test of windows: the user clicks a button and types into it.
#include <gtest/gtest.h>

#include "draw/painter.h"
#include "user.h"

namespace {

// The window procedure is a plain function without an object, so it shares its results with the
// test through these two variables.
int clicks;
std::u16string typed;

LRESULT button(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message == WM_PAINT) {
        const gui::painting painter(window);
        RECT area;
        GetClientRect(window, &area);
        painter->shape(draw::shape_kind::rounded, {0, 0, area.right, area.bottom}, draw::black, draw::white,
                       {6, 6});
        return 0;
    }
    // A window of one's own class doesn't take the focus when it is clicked. Without this line the
    // typed characters would not arrive here.
    if (message == WM_LBUTTONDOWN) SetFocus(window);
    if (message == WM_LBUTTONUP) ++clicks;
    if (message == WM_CHAR) typed += static_cast<char16_t>(first);
    return DefWindowProcW(window, message, first, second);
}

TEST(Gui, AButtonIsClicked) {
    WNDCLASSW description{};
    description.lpfnWndProc = button;
    description.lpszClassName = u"Test Button";
    RegisterClassW(&description);
    tests::message_log log;
    tests::user user;
    const HWND form = CreateWindowExW(0, log.window_class(), u"Form", WS_CAPTION | WS_SYSMENU | WS_VISIBLE,
                                      50, 60, 300, 200, nullptr, nullptr, nullptr, nullptr);
    const HWND save = CreateWindowExW(0, u"Test Button", u"&Save", WS_CHILD | WS_VISIBLE, 20, 30, 80, 24,
                                      form, nullptr, nullptr, nullptr);
    // Cleared here because the variables outlive the test, which may be repeated in one run.
    clicks = 0;
    typed.clear();
    user.click(u"Save");
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(GetFocus(), save);
    user.type(u"Hi!");
    // Shift holds for the A only, so the B arrives as a small letter.
    user.press("Shift+A B");
    EXPECT_EQ(typed, u"Hi!Ab");
    const draw::picture shown = user.picture(form);
    // The middle of the button: 3 and 21 lead to the form's inner area, 20 and 30 to the button,
    // and 40 and 12 are half its size.
    EXPECT_EQ(shown.at({3 + 20 + 40, 21 + 30 + 12}), draw::white);
    EXPECT_EQ(shown.at({3 + 10, 21 + 10}), draw::colour::of_number(GetSysColor(COLOR_BTNFACE)));
    // Closing the form must destroy its child window too.
    user.close(form);
    EXPECT_FALSE(IsWindow(save));
}

}  // namespace
