// A quicker tick count, for code that asks very often.
#pragma once

#include <cstdint>

namespace win {

// Like GetTickCount, but ten times as fast and some milliseconds late: compare only its own results.
std::uint32_t recent_tick_count();

}  // namespace win
