// The strip of bands between a Gridlet's fixed header and footer: which band stands where.
#pragma once

#include <cstdint>

namespace gridlet {

enum class band_kind : std::uint8_t { header, detail, summary, footer };

// A band where it stands. A group's header has its first row, a footer its last one.
struct band_place {
    band_kind kind = band_kind::detail;
    std::int32_t level = 0;  // of its group; 0 for none
    std::int32_t row = 0;    // 0 for none
    std::int64_t top = 0;    // in the strip
    std::int32_t height = 0;
    bool is_open = true;  // of a group's header: what belongs to the group is shown
};

}  // namespace gridlet
