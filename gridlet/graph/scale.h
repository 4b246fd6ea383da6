// The scale of an axis with numbers. It has marks at round steps, and begins and ends at a mark unless the
// program has set the limits.
#pragma once

#include <string>
#include <vector>

#include "gridletgraph.h"

namespace gridlet {

struct scale {
    double lowest = 0, highest = 1, interval = 1;
    std::u16string format;
    const shr::country* country = nullptr;  // null: the user's country

    // Returns 0 for the lowest amount, up to 1 for the highest.
    double share(double amount) const;
    std::vector<double> marks() const;
    std::u16string label(double amount) const;
};

// Makes a scale for amounts between these limits; limits and interval of `wanted` take precedence.
scale scale_of(double lowest, double highest, const graph::axis& wanted, int most_marks);
scale scale_of_shares(double lowest, const graph::axis& wanted);
std::u16string share_text(double share);  // 0.125 as "13%"

}  // namespace gridlet
