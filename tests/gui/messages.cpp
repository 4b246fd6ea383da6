// Which messages a window gets in each step of its life, and in which order.
#include "user.h"

namespace {

// Without WS_VISIBLE, so that making a form and showing it can be looked at apart.
constexpr std::uint32_t form_style = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME;

// Compares the messages logged since the last take with one line of text, in which each message
// follows the title of its window. Titles are therefore single letters, different within a test.
struct MessageOrder : testing::Test {
    HWND make(const char16_t* title, std::uint32_t style, HWND parent = nullptr) {
        return CreateWindowExW(0, log.window_class(), title, style, 10, 20, 200, 100, parent, nullptr,
                               nullptr, nullptr);
    }
    void expect(const std::string& messages) { EXPECT_EQ(log.take(), messages); }

    tests::message_log log;
    tests::user user;
};

TEST_F(MessageOrder, Made) {
    const HWND form = make(u"f", form_style);
    expect("f:WM_NCCREATE f:WM_NCCALCSIZE f:WM_CREATE");
    // A visible child gets its WM_SIZE and WM_MOVE at once, while the hidden form gets them only
    // when it is first shown.
    make(u"c", WS_CHILD | WS_VISIBLE, form);
    expect("c:WM_NCCREATE c:WM_NCCALCSIZE c:WM_CREATE c:WM_SIZE c:WM_MOVE f:WM_PARENTNOTIFY");
    DestroyWindow(form);
}

TEST_F(MessageOrder, FirstShown) {
    const HWND old = make(u"o", form_style);
    ShowWindow(old, SW_SHOW);
    const HWND form = make(u"f", form_style);
    // Lets the painting that is still due happen, so that take throws it away and only the second
    // ShowWindow is compared.
    user.wait();
    log.take();
    ShowWindow(form, SW_SHOW);
    // The old window is deactivated before the new one is activated, and the focus moves after
    // both. WM_PAINT is not among these, as it comes only once the queue is worked off.
    expect(
        "f:WM_SHOWWINDOW f:WM_WINDOWPOSCHANGING o:WM_NCACTIVATE o:WM_ACTIVATE f:WM_NCACTIVATE f:WM_ACTIVATE "
        "o:WM_KILLFOCUS f:WM_SETFOCUS f:WM_NCPAINT f:WM_ERASEBKGND f:WM_WINDOWPOSCHANGED f:WM_SIZE "
        "f:WM_MOVE");
    user.wait();
    expect("f:WM_NCPAINT f:WM_ERASEBKGND f:WM_PAINT");
    DestroyWindow(form);
    DestroyWindow(old);
}

TEST_F(MessageOrder, MovedAndSized) {
    const HWND form = make(u"f", form_style);
    ShowWindow(form, SW_SHOW);
    user.wait();
    log.take();
    MoveWindow(form, 30, 40, 300, 200, true);
    expect("f:WM_WINDOWPOSCHANGING f:WM_NCCALCSIZE f:WM_WINDOWPOSCHANGED f:WM_MOVE f:WM_SIZE");
    // Only the left edge differs, 31 after 30, so neither WM_NCCALCSIZE nor WM_SIZE is sent. The
    // same call once more changes nothing and ends after WM_WINDOWPOSCHANGING.
    MoveWindow(form, 31, 40, 300, 200, true);
    expect("f:WM_WINDOWPOSCHANGING f:WM_WINDOWPOSCHANGED f:WM_MOVE");
    MoveWindow(form, 31, 40, 300, 200, true);
    expect("f:WM_WINDOWPOSCHANGING");
    DestroyWindow(form);
}

TEST_F(MessageOrder, Destroyed) {
    const HWND owner = make(u"o", form_style), form = make(u"f", form_style, owner);
    make(u"c", WS_CHILD | WS_VISIBLE, form);
    ShowWindow(owner, SW_SHOW);
    ShowWindow(form, SW_SHOW);
    user.wait();
    log.take();
    // The form is hidden and hands activation and focus to its owner while it is still whole. Then
    // WM_DESTROY goes from parent to child, and WM_NCDESTROY from child to parent.
    DestroyWindow(form);
    expect(
        "f:WM_SHOWWINDOW f:WM_NCACTIVATE f:WM_ACTIVATE o:WM_NCACTIVATE o:WM_ACTIVATE f:WM_KILLFOCUS "
        "o:WM_SETFOCUS "
        "f:WM_DESTROY c:WM_DESTROY c:WM_NCDESTROY f:WM_NCDESTROY");
    DestroyWindow(owner);
}

TEST_F(MessageOrder, Clicked) {
    const HWND form = make(u"f", form_style), other = make(u"o", form_style);
    const HWND child = make(u"c", WS_CHILD | WS_VISIBLE, form);
    // The form reaches from 10 to 210 across, so at 400 the other window leaves the child free to
    // be clicked.
    MoveWindow(other, 400, 20, 200, 100, true);
    ShowWindow(form, SW_SHOW);
    ShowWindow(other, SW_SHOW);
    user.point_at({child, {5, 5}});
    // Leaves input, activation and focus, whose order is what counts here.
    log.ignore({WM_WINDOWPOSCHANGING, WM_WINDOWPOSCHANGED, WM_NCPAINT, WM_ERASEBKGND, WM_PAINT});
    log.take();
    user.click({child, {5, 5}});
    expect(
        "c:WM_MOUSEMOVE f:WM_PARENTNOTIFY c:WM_MOUSEACTIVATE f:WM_MOUSEACTIVATE o:WM_NCACTIVATE "
        "o:WM_ACTIVATE "
        "f:WM_NCACTIVATE f:WM_ACTIVATE o:WM_KILLFOCUS f:WM_SETFOCUS c:WM_LBUTTONDOWN c:WM_LBUTTONUP");
    // The form is active by now, so nothing about activation comes again. WM_CONTEXTMENU goes on
    // from the child to its parent.
    user.right_click({child, {6, 6}});
    expect(
        "c:WM_MOUSEMOVE f:WM_PARENTNOTIFY c:WM_RBUTTONDOWN c:WM_RBUTTONUP c:WM_CONTEXTMENU f:WM_CONTEXTMENU");
    user.point_at({form, {3, 3}});
    expect("c:WM_MOUSELEAVE f:WM_MOUSEMOVE");
    // The click gave the focus to the form, not to the child, so the child needs it before keys
    // are pressed.
    SetFocus(child);
    log.take();
    user.press("F1 A");
    expect("c:WM_KEYDOWN c:WM_HELP f:WM_HELP c:WM_KEYUP c:WM_KEYDOWN c:WM_CHAR c:WM_KEYUP");
    DestroyWindow(form);
    DestroyWindow(other);
}

}  // namespace
