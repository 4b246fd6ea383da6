// Lengths of lines, and their distances from each other.
#pragma once

#include <optional>
#include <span>

#include "ink/stroke.h"

namespace ink {

// A straight line, or a single point when both ends are the same.
struct straight {
    point from, to;
};

double length_of(straight);
double length_of(std::span<const point>);
double distance(double x, double y, straight);

// Returns the part of `line`, from 0 to 1, that is at most `reach` away from `other`.
struct share {
    double begin = 0, end = 1;
};
std::optional<share> near_part(straight line, straight other, double reach);

}  // namespace ink
