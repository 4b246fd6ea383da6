// The tick count for those who ask very often.
#pragma once

#include <cstdint>

namespace win {

// As GetTickCount, but some milliseconds late, for a tenth of the time. Compare it with its own answers
// alone.
std::uint32_t recent_tick_count();

}  // namespace win
