// Ink as a document of the W3C's Ink Markup Language.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ink/stroke.h"

namespace ink {

// Small ones have differences in place of values, which not every program reads.
std::string write_inkml(std::span<const stroke>, bool small);
// Nothing for what is damaged, or no such document.
std::optional<std::vector<stroke>> read_inkml(std::string_view);

}  // namespace ink
