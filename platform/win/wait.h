// Waitable objects. A HANDLE points to one; a thread that waits keeps the object alive until the wait ends.
#pragma once

#include <atomic>
#include <mutex>
#include <span>
#include <vector>

#include "win/types.h"

namespace win {

class sleeper;

struct waitable {
    enum class kind : std::uint8_t { event, manual_event, thread };

    explicit waitable(kind what) : what(what) {}

    void retain() { references.fetch_add(1, std::memory_order_relaxed); }
    void release() {
        if (references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
    }

    // Call both with `lock` held.
    void take() {
        if (what == kind::event) is_signalled = false;
    }
    void wake_waiters();

    const kind what;
    bool is_signalled = false;
    std::atomic<std::uint32_t> references{1};
    std::mutex lock;
    std::vector<sleeper*> waiters;
};

// Which messages end a wait.
struct message_wish {
    std::uint32_t kinds = 0;  // a mask of QS_ values; 0: no message ends the wait
    bool old_too = false;
};

std::uint32_t wait(std::span<waitable* const> objects, bool all, std::uint32_t milliseconds,
                   message_wish wish);

}  // namespace win
