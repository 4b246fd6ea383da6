// Recognises strokes that stand for a command.
#pragma once

#include <cstdint>

#include "ink/stroke.h"

namespace ink {

// A gesture is one or two straight lines, the longer of them at least 15 mm long. "far" means that the second
// one is more than twice as long as the first. Scripts use the same numbers.
enum class gesture : std::int8_t { none = -1, left, right, up_far_right, down_far_left, up_right, down_left };
gesture gesture_of(const stroke&);

// Short touches of one place. Scripts use the same numbers.
enum class tap : std::uint8_t { none, once, twice };
class taps {
  public:
    // Takes one stroke after the other, and compares their times.
    tap next(const stroke&);

  private:
    std::int64_t last_ = 0;  // when the first tap has ended; 0: there was none
    point place_;
};

}  // namespace ink
