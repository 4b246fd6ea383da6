// The whole layer of windows on a real display, used as a person does.
#include <gtest/gtest.h>

#include <thread>

#include "desktop.h"
#include "gui/gui.h"

namespace {

// A process has one screen, so these tests share a server, which ends with the process.
x_server& server() {
    static x_server& only = *new x_server;
    return only;
}

struct record {
    int clicks = 0;
    std::u16string typed;
    bool closed = false;
} seen;

LRESULT button(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message == WM_LBUTTONDOWN) SetFocus(window);
    if (message == WM_LBUTTONUP) ++seen.clicks;
    if (message == WM_CHAR) seen.typed += static_cast<char16_t>(first);
    return DefWindowProcW(window, message, first, second);
}

LRESULT form(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message == WM_DESTROY) seen.closed = true;
    return DefWindowProcW(window, message, first, second);
}

HWND make(const char16_t* name, WNDPROC procedure, std::uint32_t style, draw::rectangle place, HWND parent) {
    WNDCLASSW description{};
    description.lpfnWndProc = procedure;
    description.lpszClassName = name;
    RegisterClassW(&description);
    return CreateWindowExW(0, name, name, style | WS_VISIBLE, place.left, place.top, place.width(),
                           place.height(), parent, nullptr, nullptr, nullptr);
}

// Somebody uses the window while this thread handles its messages.
void meanwhile(const std::string& command, bool (*until)(void*)) {
    std::thread person([&] { run(command); });
    const std::uintptr_t limit = SetTimer(
        nullptr, 0, 30'000, [](HWND, std::uint32_t, std::uintptr_t, std::uint32_t) { PostQuitMessage(1); });
    EXPECT_TRUE(gui::run_messages_until(until, nullptr)) << command;
    KillTimer(nullptr, limit);
    person.join();
}

}  // namespace

TEST(X11Program, AButtonIsClicked) {
    server();
    ASSERT_TRUE(gui::has_screen());
    const HWND window = make(u"Form", form, WS_CAPTION | WS_SYSMENU, {200, 150, 600, 400}, nullptr);
    const HWND save = make(u"Save", button, WS_CHILD, {20, 30, 100, 54}, window);
    POINT middle{40, 12};
    ClientToScreen(save, &middle);
    const std::string place = std::to_string(middle.x) + " " + std::to_string(middle.y);
    meanwhile("xdotool search --sync --onlyvisible --name '^Form$' mousemove " + place + " click 1",
              [](void*) { return seen.clicks > 0; });
    EXPECT_EQ(GetFocus(), save);
    meanwhile("xdotool type 'Hi!'", [](void*) { return seen.typed.size() >= 3; });
    EXPECT_EQ(seen.typed, u"Hi!");
    meanwhile("xdotool key Caps_Lock", [](void*) { return (GetKeyState(VK_CAPITAL) & 1) == 1; });
    meanwhile("xdotool key Caps_Lock", [](void*) { return (GetKeyState(VK_CAPITAL) & 1) == 0; });
    meanwhile("xdotool key alt+F4", [](void*) { return seen.closed; });
    EXPECT_FALSE(IsWindow(window));
}
