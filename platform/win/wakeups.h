// Delays waking another thread, which would only sleep again while this one holds a lock that it needs.
#pragma once

#include <atomic>
#include <cstdint>

namespace win {

// Delays the first wake-up in its scope to the end of the outermost such scope. Declare it before the locks,
// and don't wait in the scope for something that the woken thread has to do.
class late_wake_up {
  public:
    late_wake_up();
    ~late_wake_up();
    late_wake_up(const late_wake_up&) = delete;
    late_wake_up& operator=(const late_wake_up&) = delete;

  private:
    friend class sleeper;

    late_wake_up* outer_;
    // The state of the sleeper to wake. Its thread may have ended since, so only the kernel gets the address.
    const std::atomic<std::uint32_t>* word_ = nullptr;
};

}  // namespace win
