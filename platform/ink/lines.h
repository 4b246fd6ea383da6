// Finds the lines of handwriting.
#pragma once

#include <span>
#include <vector>

#include "ink/stroke.h"

namespace ink {

struct written_line {
    std::vector<const stroke*> strokes;  // from left to right
    draw::rectangle area;                // around the points, without the pen's width
    int height = 1;                      // of a capital letter
    bool one_word = true;
};

// Returns the lines from top to bottom. They may be slanted.
std::vector<written_line> part_into_lines(std::span<const stroke>);

}  // namespace ink
