/*
 * Keeps a thread's windows painted while it waits for an outgoing COM call, and ends a wait that
 * lasts too long. COM calls RetryRejectedCall after a refusal and MessagePending when a message
 * arrives meanwhile. The latter leaves the decision to an earlier filter if there is one; else it
 * checks the time, drops stale input and paints, in this order.
 */
#include "com/waitingfilter.h"

#include <algorithm>
#include <vector>

#include "com/takemessage.h"
#include "win/guard.h"

namespace com {

namespace {

constexpr std::uint32_t first_key = WM_KEYDOWN, last_key = WM_KEYDOWN + 9;
constexpr std::uint32_t first_pointer = WM_MOUSEMOVE, last_pointer = WM_MOUSEHWHEEL;
constexpr std::uint32_t presses[] = {WM_KEYDOWN,       WM_SYSKEYDOWN,    WM_LBUTTONDOWN,
                                     WM_RBUTTONDOWN,   WM_MBUTTONDOWN,   WM_NCLBUTTONDOWN,
                                     WM_NCRBUTTONDOWN, WM_NCMBUTTONDOWN, WM_LBUTTONDBLCLK,
                                     WM_RBUTTONDBLCLK, WM_MBUTTONDBLCLK, WM_NCLBUTTONDBLCLK};
constexpr std::uint32_t patience = 3000;

// Whether a key or a mouse button has been pressed. A key that is held down doesn't count.
bool has_new_press() {
    return std::ranges::any_of(presses, [](std::uint32_t number) {
        MSG message;
        // PeekMessageW hands out WM_QUIT whatever range is asked for, so the number must be
        // compared as well.
        if (!PeekMessageW(&message, nullptr, number, number, PM_NOREMOVE) || message.message != number)
            return false;
        // Bit 30 of lParam is set when the key was already down, as in auto-repeat.
        constexpr LPARAM was_down = 1 << 30;
        const bool is_key = number == WM_KEYDOWN || number == WM_SYSKEYDOWN;
        return !is_key || !(message.lParam & was_down);
    });
}

void discard(std::uint32_t first, std::uint32_t last) {
    while (take_message(nullptr, first, last)) {
    }
}

}  // namespace

// Paints each window once: one that wants to be painted again at once would keep the thread here.
void paint_windows() {
    std::vector<HWND> painted;
    MSG next;
    // A window that is still invalid after its turn is found in the list when it comes up again,
    // which ends the loop.
    while (PeekMessageW(&next, nullptr, WM_PAINT, WM_PAINT, PM_NOREMOVE) && next.message == WM_PAINT &&
           std::ranges::find(painted, next.hwnd) == painted.end()) {
        painted.push_back(next.hwnd);
        if (const auto message = take_message(next.hwnd, WM_PAINT, WM_PAINT)) DispatchMessageW(&*message);
    }
}

std::uint32_t waiting_filter::RetryRejectedCall(std::uint32_t, std::uint32_t elapsed, std::uint32_t) {
    constexpr std::uint32_t pause = 300;
    // COM tries again at once on 0, after 300 milliseconds on `pause`, and gives the call up on
    // UINT32_MAX.
    if (elapsed <= pause) return 0;
    return is_late(elapsed) ? UINT32_MAX : pause;
}

std::uint32_t waiting_filter::MessagePending(std::uint32_t called, std::uint32_t elapsed,
                                             std::uint32_t pending) {
    if (const auto asked = before) {
        std::uint32_t answer = PENDINGMSG_WAITNOPROCESS;
        // A crash in the earlier filter leaves the call waiting instead of ending this thread's
        // work.
        const auto crash = win::guard([&] { answer = asked->MessagePending(called, elapsed, pending); });
        return crash ? PENDINGMSG_WAITNOPROCESS : answer;
    }
    if (is_late(elapsed) && pending == PENDINGTYPE_TOPLEVEL) {
        is_discarding_ = false;
        return PENDINGMSG_CANCELCALL;
    }
    // If taking messages leads back here, the nested call neither discards nor paints.
    if (is_discarding_) return PENDINGMSG_WAITDEFPROCESS;
    if (elapsed > patience && has_new_press()) {
        is_discarding_ = true;
        discard(first_pointer, last_pointer);
        discard(first_key, last_key);
        is_discarding_ = false;
    }
    paint_windows();
    return PENDINGMSG_WAITNOPROCESS;
}

}  // namespace com
