// Each thread has its own windows, focus and queue; the screen and the table of windows are shared.
#include <thread>

#include "user.h"

namespace {

constexpr int window_count = 50;

LRESULT count_messages(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message == WM_LBUTTONUP || message == WM_USER)
        SetWindowLongPtrW(window, GWLP_USERDATA, GetWindowLongPtrW(window, GWLP_USERDATA) + 1);
    return DefWindowProcW(window, message, first, second);
}

void run_messages() {
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE); DispatchMessageW(&message)) {
    }
}

struct shared_windows {
    std::atomic<HWND> windows[2][window_count]{};
    std::atomic<int> ready{0}, done{0};
};

void use_windows(shared_windows& all, int me) {
    gui::memory_screen& screen = *gui::memory_screen::get();
    for (int each = 0; each < window_count; ++each) {
        const HWND top = CreateWindowExW(0, u"Counting", u"top", WS_CAPTION | WS_VISIBLE, me * 600 + each * 5,
                                         each * 5, 100, 60, nullptr, nullptr, nullptr, nullptr);
        CreateWindowExW(0, u"Counting", u"child", WS_CHILD | WS_VISIBLE, 5, 5, 50, 20, top, nullptr, nullptr,
                        nullptr);
        all.windows[me][each] = top;
        run_messages();
    }
    ++all.ready;
    while (all.ready < 2) run_messages();
    for (int each = 0; each < window_count; ++each) {
        const HWND own = all.windows[me][each], other = all.windows[1 - me][each];
        SetForegroundWindow(own);
        PostMessageW(other, WM_USER, 0, 0);
        InvalidateRect(other, nullptr, true);
        SetWindowTextW(other, u"changed by the other thread");
        MoveWindow(other, 10, 10, 120 + each, 60, true);
        RECT area{};
        GetWindowRect(other, &area);
        IsWindowVisible(other);
        WindowFromPoint({area.left + 10, area.top + 30});
        screen.move({me * 600 + 50, 40});
        screen.press(1);
        screen.release(1);
        run_messages();
    }
    ++all.done;
    while (all.done < 2) run_messages();
    run_messages();
    for (int each = 0; each < window_count; ++each) {
        EXPECT_GE(GetWindowLongPtrW(all.windows[me][each], GWLP_USERDATA), 1);
        if (each % 2) DestroyWindow(all.windows[me][each]);  // the end of the thread destroys the others
    }
    run_messages();
}

TEST(WindowThreads, UseFiftyWindowsEach) {
    { const tests::user opens_the_screen; }
    WNDCLASSW description{};
    description.lpfnWndProc = count_messages;
    description.lpszClassName = u"Counting";
    RegisterClassW(&description);
    shared_windows all;
    std::thread other([&] { use_windows(all, 1); });
    std::thread one([&] { use_windows(all, 0); });
    one.join();
    other.join();
    for (const auto& side : all.windows)
        for (const auto& window : side) EXPECT_FALSE(IsWindow(window));
    EXPECT_TRUE(gui::memory_screen::get()->windows().empty());
}

// While the user types in a window of one thread, another thread opens a window, which takes the display's
// focus. The user hasn't asked for that window, so it must get no letters.
TEST(WindowThreads, LeaveTypedLettersToTheirWindow) {
    tests::user user;
    gui::memory_screen& screen = *gui::memory_screen::get();
    WNDCLASSW description{};
    description.lpfnWndProc = DefWindowProcW;
    description.lpszClassName = u"Writing";
    RegisterClassW(&description);
    const auto open = [](const char16_t* title) {
        const HWND top = CreateWindowExW(0, u"Writing", title, WS_CAPTION | WS_VISIBLE, 0, 0, 300, 100,
                                         nullptr, nullptr, nullptr, nullptr);
        const HWND edit = CreateWindowExW(0, u"edit", u"", WS_CHILD | WS_VISIBLE, 0, 0, 200, 30, top, nullptr,
                                          nullptr, nullptr);
        SetFocus(edit);
        return edit;
    };
    const HWND edit = open(u"One");
    user.click(edit);  // the focus may still be in a window of the test before
    screen.pause = 60'000;
    user.type(u"An");
    std::atomic<bool> is_open{false}, done{false};
    std::u16string other_text;
    std::thread other([&] {
        const HWND its_edit = open(u"Other");
        for (is_open = true; !done; std::this_thread::yield()) run_messages();
        other_text = tests::text_of(its_edit);
        DestroyWindow(GetParent(its_edit));
    });
    while (!is_open) std::this_thread::yield();
    user.type(u"n Lee");
    user.wait_for([&] { return tests::text_of(edit) == u"Ann Lee"; });
    done = true;
    other.join();
    EXPECT_EQ(other_text, u"");
    screen.pause = 0;
    DestroyWindow(GetParent(edit));
}

}  // namespace
