// Strokes that stand for a command.
#pragma once

#include <cstdint>

#include "ink/stroke.h"

namespace ink {

// One or two straight parts, of which the longest has 15 mm or more. Far is more than twice the part before.
// The numbers are those of programs.
enum class gesture : std::int8_t { none = -1, left, right, up_far_right, down_far_left, up_right, down_left };
gesture gesture_of(const stroke&);

// Short touches of one place. The numbers are those of programs.
enum class tap : std::uint8_t { none, once, twice };
class taps {
  public:
    // The strokes one after the other; they have their times.
    tap next(const stroke&);

  private:
    std::int64_t last_ = 0;  // the end of a first tap
    point place_;
};

}  // namespace ink
