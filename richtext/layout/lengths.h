// Sums of lengths that documents tell, which may be anything.
#pragma once

#include <algorithm>
#include <cstdint>

#include "../document/format.h"

namespace rich_text {

constexpr std::int32_t sound_length(std::int32_t length) {
    return std::clamp(length, -100 * units_per_inch, 100 * units_per_inch);
}

// A sheet is as long as 20,000 papers; what doesn't fit stands at its end.
constexpr std::int32_t below(std::int32_t top, std::int64_t height) {
    return static_cast<std::int32_t>(std::min<std::int64_t>(top + height, 2'000'000'000));
}

}  // namespace rich_text
