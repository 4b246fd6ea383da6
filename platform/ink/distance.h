// How near lines come to each other.
#pragma once

#include <optional>
#include <span>

#include "ink/stroke.h"

namespace ink {

// A straight line, or a place when both ends are the same.
struct straight {
    point from, to;
};

double length_of(straight);
double length_of(std::span<const point>);
double distance(double x, double y, straight);

// The part of a line, from 0 to 1, that lies within this distance of another one.
struct share {
    double begin = 0, end = 1;
};
std::optional<share> near_part(straight line, straight other, double reach);

}  // namespace ink
