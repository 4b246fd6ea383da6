// The points of a trace, as text of the Ink Markup Language.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "ink/stroke.h"

namespace ink {

// What one value of each point means.
struct channel {
    enum : std::uint8_t { x, y, pressure, other } of = other;
    double factor = 1;  // to the units of a sheet
};

// Nothing when a part is no value, or lies further away than any sheet reaches.
std::optional<std::vector<point>> read_trace(std::string_view, const std::vector<channel>&);

}  // namespace ink
