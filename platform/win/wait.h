// Waitable objects. A handle is a pointer to one; whoever waits keeps it alive until the wait ends.
#pragma once

#include <atomic>
#include <mutex>
#include <span>
#include <vector>

#include "win/types.h"

namespace win {

class sleeper;
struct thread;

struct waitable {
    enum class kind : std::uint8_t { event, manual_event, semaphore, mutex, thread };

    explicit waitable(kind what) : what(what) {}

    void retain() { references.fetch_add(1, std::memory_order_relaxed); }
    void release() {
        if (references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
    }

    // All of these are called with the lock held.
    bool signalled(const thread& caller) const {
        return what == kind::mutex ? !owner || owner == &caller : count > 0;
    }
    void take(thread& caller);
    void wake_waiters();

    const kind what;
    bool abandoned = false;  // mutex: its last owner ended without releasing it
    std::atomic<std::uint32_t> references{1};
    std::mutex lock;
    std::int32_t count = 0;     // above 0: signalled; mutex: how often the owner took it
    std::int32_t greatest = 1;  // semaphore
    thread* owner = nullptr;    // mutex
    std::vector<sleeper*> waiters;
};

// Which messages end a wait.
struct message_wish {
    std::uint32_t kinds = 0;  // 0: none
    bool old_too = false;
};

std::uint32_t wait(std::span<waitable* const> objects, bool all, std::uint32_t milliseconds,
                   message_wish wish);

}  // namespace win
