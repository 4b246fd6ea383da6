// Reads the points of an InkML trace.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "ink/stroke.h"

namespace ink {

// The meaning of one of the values that each point has.
struct channel {
    enum : std::uint8_t { x, y, pressure, other } of = other;
    double factor = 1;  // converts a value to 0.01 mm, or a pressure to one up to `most_pressure`
};

// Returns nothing when a part is no value, or a point lies further away than any sheet reaches.
std::optional<std::vector<point>> read_trace(std::string_view, const std::vector<channel>&);

}  // namespace ink
