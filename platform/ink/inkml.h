// Ink as text in the W3C's Ink Markup Language.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ink/stroke.h"

namespace ink {

// `small` writes differences instead of values, which not every program can read.
std::string write_inkml(std::span<const stroke>, bool small);
// Returns nothing when the document is damaged or no InkML.
std::optional<std::vector<stroke>> read_inkml(std::string_view);

}  // namespace ink
