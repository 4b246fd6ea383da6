// Times of the steady clock, and taking only messages that came before such a time.
#pragma once

#include <cstdint>

namespace win {

// Nanoseconds; `never` is later than all others.
using moment = std::int64_t;
inline constexpr moment never = INT64_MAX;
moment now();
moment deadline_after(std::uint32_t milliseconds);

// While it lives, the thread's next PeekMessageW ignores messages that came after `until`, except WM_PAINT.
class earlier_messages {
  public:
    explicit earlier_messages(moment until);
    ~earlier_messages();
    earlier_messages(const earlier_messages&) = delete;
    earlier_messages& operator=(const earlier_messages&) = delete;
};

}  // namespace win
