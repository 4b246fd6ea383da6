// Smooths quick strokes, which have few points.
#pragma once

#include <span>
#include <vector>

#include "ink/stroke.h"

namespace ink {

// Returns the points, with a curve of further points between those that are far apart. Sharp turns stay.
std::vector<point> curve_through(std::span<const point> points);

}  // namespace ink
