// Strokes for tests.
#pragma once

#include <initializer_list>
#include <vector>

#include "ink/stroke.h"

namespace tests {

struct place {
    int x, y;
};

// Points get only x and y, and the stroke no time, so pressure and the rest keep their defaults.
inline ink::stroke line(std::initializer_list<place> places, const ink::pen& with = {}) {
    std::vector<ink::point> points;
    for (const place at : places) points.push_back({at.x, at.y});
    return {points, with};
}

}  // namespace tests
