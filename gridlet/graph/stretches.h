// The range of amounts that each series covers: from 0, on top of the series before, or as a share.
#pragma once

#include "gridletgraph.h"

namespace gridlet {

struct stretch {
    double from, to;  // NaN where there is no amount
};

class stretches {
  public:
    explicit stretches(const graph& shown);

    const stretch& of(std::size_t series, std::size_t category) const {
        return all_[series * categories_ + category];
    }
    double lowest() const { return lowest_; }
    double highest() const { return highest_; }

  private:
    std::size_t categories_;
    std::vector<stretch> all_;
    double lowest_ = 0, highest_ = 0;
};

bool is_stacked(graph_kind kind);  // true for shares, too
bool is_in_shares(graph_kind kind);

}  // namespace gridlet
