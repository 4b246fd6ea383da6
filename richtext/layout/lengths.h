// Adds lengths from documents, which may have any value, without overflow.
#pragma once

#include <algorithm>
#include <cstdint>

#include "../document/format.h"

namespace rich_text {

constexpr std::int32_t sound_length(std::int32_t length) {
    return std::clamp(length, -100 * units_per_inch, 100 * units_per_inch);
}

// Limits positions to the length of 20,000 pages; what follows is at the end.
constexpr std::int32_t below(std::int32_t top, std::int64_t height) {
    return static_cast<std::int32_t>(std::min<std::int64_t>(top + height, 2'000'000'000));
}

}  // namespace rich_text
