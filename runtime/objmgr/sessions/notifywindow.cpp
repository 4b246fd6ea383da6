/*
 * Lets any thread wake a request queue through a hidden window owned by the thread that created
 * it. Creation passes the queue to the window procedure, which keeps the pointer in the window's
 * extra bytes. A posted notify message is then dispatched by the owner's message loop, and the
 * procedure drains the queue on that thread. Destruction clears the pointer first, so that
 * messages dispatched later find no queue.
 */
#include "notifywindow.h"

#include "win/message.h"
#include "win/module.h"
#include "win/window.h"

namespace objmgr {

namespace {

constexpr char16_t class_name[] = u"Object Manager - Request Queue Notify";

std::uint32_t notify_message() {
    static const std::uint32_t message = RegisterWindowMessageW(u"Halvick - Unowned Notify");
    return message;
}

LRESULT obQueueNotifyWndProc(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_CREATE) {
        auto* creation = reinterpret_cast<CREATESTRUCTW*>(lparam);
        SetWindowLongPtrW(window, 0, reinterpret_cast<std::intptr_t>(creation->lpCreateParams));
        return 0;
    }
    if (message == notify_message()) {
        if (auto* queue = reinterpret_cast<OB_REQUEST_QUEUE*>(GetWindowLongPtrW(window, 0)))
            queue->drainOnOwnerThread();
        return 0;
    }
    return DefWindowProcW(window, message, wparam, lparam);
}

HMODULE register_class() {
    static const HMODULE module = [] {
        WNDCLASSW window_class{};
        window_class.style = 3;
        window_class.lpfnWndProc = obQueueNotifyWndProc;
        // Room for the one pointer that the procedure stores at offset 0. Windows fills these
        // bytes with zero, so the pointer reads as null until WM_CREATE has set it.
        window_class.cbWndExtra = sizeof(void*);
        window_class.hInstance = win::module_of(class_name);
        window_class.lpszClassName = class_name;
        RegisterClassW(&window_class);
        return window_class.hInstance;
    }();
    return module;
}

}  // namespace

HWND create_notify_window(OB_REQUEST_QUEUE* queue) {
    constexpr std::uint32_t overlapped_window = 0x00CF0000;
    HMODULE module = register_class();
    return CreateWindowExW(0, class_name, u"Request Queue - notify window", overlapped_window, CW_USEDEFAULT,
                           CW_USEDEFAULT, 0, 0, nullptr, nullptr, module, queue);
}

void destroy_notify_window(HWND window) {
    SetWindowLongPtrW(window, 0, 0);
    // Only its own thread can destroy the window; on another one, it is asked to close.
    if (!DestroyWindow(window)) PostMessageW(window, WM_CLOSE, 0, 0);
}

bool post_notify_message(HWND window) { return PostMessageW(window, notify_message(), 0, 0); }

}  // namespace objmgr
