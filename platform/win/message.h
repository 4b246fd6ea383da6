// The message queue that every thread has, and its timers.
//
// A thread takes messages in this order: sent messages of other threads (handled inside the call, never
// returned by it), posted messages, quit, input, paint messages of windows marked as needing an update,
// timers. Quit and timers are marks, not entries: a timer that comes round several times before it is taken
// gives one message.
//
// Looking at a queue makes what is in it old, also when the message stays there. MsgWaitForMultipleObjects
// waits for something new, so a program must take all messages before it waits again, or pass
// MWMO_INPUTAVAILABLE.
#pragma once

#include <memory>

#include "win/types.h"

struct MSG {
    HWND hwnd;  // null: a message to the thread
    std::uint32_t message;
    WPARAM wParam;
    LPARAM lParam;
    std::uint32_t time;
    POINT pt;
};

#define OV_NUMBER(name, value) inline constexpr std::uint32_t name = value;
#include "win/messages.def"
#undef OV_NUMBER
inline constexpr std::uint32_t WM_APP = 0x8000;

inline constexpr std::uint32_t PM_NOREMOVE = 0;
inline constexpr std::uint32_t PM_REMOVE = 1;

// Kinds of messages, for the wake mask of a wait. Posted messages are old for QS_POSTMESSAGE after any look
// at the queue, for QS_ALLPOSTMESSAGE only after a look without filter.
inline constexpr std::uint32_t QS_INPUT = 0x0007;  // keys and pointer
inline constexpr std::uint32_t QS_POSTMESSAGE = 0x0008;
inline constexpr std::uint32_t QS_TIMER = 0x0010;
inline constexpr std::uint32_t QS_PAINT = 0x0020;
inline constexpr std::uint32_t QS_SENDMESSAGE = 0x0040;
inline constexpr std::uint32_t QS_ALLPOSTMESSAGE = 0x0100;
inline constexpr std::uint32_t QS_ALLINPUT = 0x04FF;
inline constexpr std::uint32_t MWMO_WAITALL = 1;
inline constexpr std::uint32_t MWMO_INPUTAVAILABLE = 4;

// Gets the next message that fits, if there is one. `window` stands for itself and the windows inside it,
// (HWND)-1 for messages to the thread, null for all. `first` and `last` limit the number; both 0 mean every
// number. Quit always fits.
bool PeekMessageW(MSG* message, HWND window, std::uint32_t first, std::uint32_t last, std::uint32_t remove);
// Waits for a message. Returns 0 for quit, 1 for any other, -1 when `window` does not exist.
int GetMessageW(MSG* message, HWND window, std::uint32_t first, std::uint32_t last);
bool TranslateMessage(const MSG* message);
LRESULT DispatchMessageW(const MSG* message);

// Stands for all windows that are neither children nor made for messages only.
inline const HWND HWND_BROADCAST = reinterpret_cast<HWND>(std::uintptr_t{0xFFFF});

// With a null window it posts to the calling thread.
bool PostMessageW(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
bool PostThreadMessageW(std::uint32_t thread_id, std::uint32_t message, WPARAM wparam, LPARAM lparam);
// Runs the window procedure on the window's thread and returns its answer, or 0 when that thread ends or
// fails first. While it waits, the calling thread handles messages sent to its own windows.
LRESULT SendMessageW(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
void PostQuitMessage(int exit_code);
// Returns a number for the name, always the same one, without regard to case; 0 when none is left.
std::uint32_t RegisterWindowMessageW(const char16_t* name);

// Waits like WaitForMultipleObjects, and returns WAIT_OBJECT_0 + count for a new message of the mask.
std::uint32_t MsgWaitForMultipleObjects(std::uint32_t count, const HANDLE* handles, bool all,
                                        std::uint32_t milliseconds, std::uint32_t wake_mask);
std::uint32_t MsgWaitForMultipleObjectsEx(std::uint32_t count, const HANDLE* handles,
                                          std::uint32_t milliseconds, std::uint32_t wake_mask,
                                          std::uint32_t flags);

// A timer belongs to the calling thread and ends with its window. Without a window, `timer` is used only when
// such a timer exists; otherwise a new number is made, which no other thread gets. DispatchMessageW calls the
// timer's procedure, if it has one.
using TIMERPROC = void (*)(HWND window, std::uint32_t message, std::uintptr_t timer, std::uint32_t ticks);
std::uintptr_t SetTimer(HWND window, std::uintptr_t timer, std::uint32_t milliseconds, TIMERPROC procedure);
bool KillTimer(HWND window, std::uintptr_t timer);

namespace win {

// A message's long parameter with the data that it points to, which lives until the message is handled or
// dropped. The thread that takes such a message must dispatch it before it takes the next one.
struct long_parameter {
    LPARAM value = 0;
    std::shared_ptr<void> data;
};

// Posts like PostMessageW, with data that the message then owns. The window may be HWND_BROADCAST.
bool post_message(HWND window, std::uint32_t message, WPARAM wparam, long_parameter lparam);
// Sends to the windows of HWND_BROADCAST. Returns false when one of them has not answered in time; it gets
// the message all the same.
bool send_broadcast(std::uint32_t message, WPARAM wparam, const long_parameter& lparam,
                    std::uint32_t milliseconds);

}  // namespace win
