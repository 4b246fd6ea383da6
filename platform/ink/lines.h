// Which strokes stand in one line of writing.
#pragma once

#include <span>
#include <vector>

#include "ink/stroke.h"

namespace ink {

struct written_line {
    std::vector<const stroke*> strokes;  // from the left to the right
    draw::rectangle area;                // of the points
    int height = 1;                      // of its capitals
    bool one_word = true;
};

// From the top to the bottom. Lines may be slanted.
std::vector<written_line> part_into_lines(std::span<const stroke>);

}  // namespace ink
