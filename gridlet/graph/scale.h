// The scale of an axis with numbers: round steps, and limits on steps.
#pragma once

#include <string>
#include <vector>

#include "gridletgraph.h"

namespace gridlet {

struct scale {
    double lowest = 0, highest = 1, interval = 1;
    std::u16string format;
    const shr::country* country = nullptr;  // as the axis tells it

    // From 0 at the lowest to 1 at the highest.
    double share(double amount) const;
    std::vector<double> marks() const;
    std::u16string label(double amount) const;
};

// For amounts between these; what the axis wants comes first.
scale scale_of(double lowest, double highest, const graph::axis& wanted, int most_marks);
scale scale_of_shares(double lowest, const graph::axis& wanted);
std::u16string share_text(double share);  // 0.125 as "13%"

}  // namespace gridlet
