// Waking a thread while holding a lock that it needs first of all only sends it to sleep again.
#pragma once

#include <atomic>
#include <cstdint>

namespace win {

// The first thread that is woken in its scope starts to run at the end of the outermost such scope. Declare
// it before the locks, and wait for nothing in between that the woken thread has to do.
class late_wake_up {
  public:
    late_wake_up();
    ~late_wake_up();
    late_wake_up(const late_wake_up&) = delete;
    late_wake_up& operator=(const late_wake_up&) = delete;

  private:
    friend class sleeper;

    late_wake_up* outer_;
    // The word of the thread to wake. That thread may have ended by then, so only the kernel gets the
    // address.
    const std::atomic<std::uint32_t>* word_ = nullptr;
};

}  // namespace win
