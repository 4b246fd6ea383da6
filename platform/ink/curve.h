// Quick strokes have few points: between them lies a curve, not corners.
#pragma once

#include <span>
#include <vector>

#include "ink/stroke.h"

namespace ink {

// The same points, with those of a curve through them in between where they are far from each other. Sharp
// turns stay.
std::vector<point> curve_through(std::span<const point> points);

}  // namespace ink
