// Moments, and looking at a thread's messages as they were at one.
#pragma once

#include <cstdint>

namespace win {

// Nanoseconds of the steady clock; `never` is later than all.
using moment = std::int64_t;
inline constexpr moment never = INT64_MAX;
moment now();
moment deadline_after(std::uint32_t milliseconds);

// While it lives, the thread's next PeekMessageW finds nothing that has come after the moment, but for
// windows to paint.
class earlier_messages {
  public:
    explicit earlier_messages(moment until);
    ~earlier_messages();
    earlier_messages(const earlier_messages&) = delete;
    earlier_messages& operator=(const earlier_messages&) = delete;
};

}  // namespace win
