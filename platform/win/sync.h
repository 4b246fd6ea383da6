// Threads, locks, waitable objects, waits and the clock.
//
// A waitable object is signalled or not. A wait that ends because of an object takes the signal of an
// auto-reset event; thread handles and manual-reset events stay signalled. Waits with several objects look at
// them in the order given. Only the waits of message.h notice messages.
#pragma once

#include <atomic>

#include "win/types.h"

inline constexpr std::uint32_t WAIT_OBJECT_0 = 0;
inline constexpr std::uint32_t WAIT_TIMEOUT = 0x102;
inline constexpr std::uint32_t WAIT_FAILED = 0xFFFFFFFF;
inline constexpr std::uint32_t MAXIMUM_WAIT_OBJECTS = 64;

// Thread numbers are never 0 or 0xFFFFFFFF, stay the same while a thread lives and are not given again.
// Threads that were started in another way have one too.
std::uint32_t GetCurrentThreadId();
using THREADPROC = std::uint32_t (*)(void* argument);
// A stack size of 0 means the system's default. Returns null when the thread can't be started.
HANDLE CreateThread(std::size_t stack_size, THREADPROC start, void* argument, std::uint32_t* thread_id);
void Sleep(std::uint32_t milliseconds);

// A recursive lock that belongs to one thread at a time. It lives in the caller's memory and is made by
// InitializeCriticalSection; the memory must not move. Locks that code inside a guard (guard.h) still holds
// when it fails are released.
struct CRITICAL_SECTION {
    std::atomic<std::uint32_t> state;  // 0 free, 1 taken, 2 taken and a thread may be waiting
    std::uint32_t depth;
    std::atomic<std::uint32_t> owner;
    std::uint32_t unused;
    CRITICAL_SECTION* next_held;  // the next in the owner's list of locks, latest first
};
static_assert(sizeof(CRITICAL_SECTION) <= 40 && alignof(CRITICAL_SECTION) <= 8);

void InitializeCriticalSection(CRITICAL_SECTION* section);
void DeleteCriticalSection(CRITICAL_SECTION* section);
void EnterCriticalSection(CRITICAL_SECTION* section);
bool TryEnterCriticalSection(CRITICAL_SECTION* section);
void LeaveCriticalSection(CRITICAL_SECTION* section);

HANDLE CreateEventW(bool manual_reset, bool signalled);
bool SetEvent(HANDLE event);
bool ResetEvent(HANDLE event);
// Waits on the object that have already begun go on.
bool CloseHandle(HANDLE handle);

std::uint32_t WaitForSingleObject(HANDLE handle, std::uint32_t milliseconds);
std::uint32_t WaitForMultipleObjects(std::uint32_t count, const HANDLE* handles, bool all,
                                     std::uint32_t milliseconds);

// Milliseconds since the machine started. Wraps every 49.7 days: compare differences only.
std::uint32_t GetTickCount();

namespace win {

// For tests: GetTickCount goes on from this value. Waits and timers are not affected.
void set_tick_count(std::uint32_t ticks);

// Holds a critical section for a block.
class section_lock {
  public:
    explicit section_lock(CRITICAL_SECTION& section) : section_(section) { EnterCriticalSection(&section_); }
    ~section_lock() { LeaveCriticalSection(&section_); }
    section_lock(const section_lock&) = delete;
    section_lock& operator=(const section_lock&) = delete;

  private:
    CRITICAL_SECTION& section_;
};

}  // namespace win
