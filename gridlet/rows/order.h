// The rows of a buffer in their order: a list of row numbers with a gap where rows were last inserted or
// removed. So many changes at one place cost no more than at the end.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "memory.h"

namespace gridlet {

class order {
  public:
    using row = std::uint32_t;

    std::size_t size() const { return list_.size() - gap_size_; }
    // Places count from 0.
    row operator[](std::size_t place) const { return list_[place < gap_ ? place : place + gap_size_]; }
    void insert(std::size_t place, row added) {
        if (!gap_size_) widen();
        move_gap(place);
        list_[gap_++] = added;
        --gap_size_;
    }
    void remove(std::size_t place, std::size_t count = 1) {
        move_gap(place);
        gap_size_ += count;
    }
    void assign(std::span<const row> rows) {
        *this = {};
        list_.assign(rows.begin(), rows.end());
        gap_ = list_.size();
    }
    scratch<row> copy() const {
        scratch<row> all(size());
        const auto gap = list_.begin() + static_cast<std::ptrdiff_t>(gap_);
        std::copy(gap + static_cast<std::ptrdiff_t>(gap_size_), list_.end(),
                  std::copy(list_.begin(), gap, all.begin()));
        return all;
    }
    // All rows, to be sorted in place; valid until the next change.
    std::span<row> all() {
        move_gap(size());
        return {list_.data(), size()};
    }
    std::span<const row> all() const { return const_cast<order*>(this)->all(); }

  private:
    void move_gap(std::size_t place) {
        const auto first = list_.begin();
        const auto at = [&](std::size_t to) { return first + static_cast<std::ptrdiff_t>(to); };
        if (gap_size_ && place < gap_)
            std::move_backward(at(place), at(gap_), at(gap_ + gap_size_));
        else if (gap_size_)
            std::move(at(gap_ + gap_size_), at(place + gap_size_), at(gap_));
        gap_ = place;
    }
    void widen() {
        const std::size_t filled = list_.size();
        gap_ = filled;
        gap_size_ = std::max<std::size_t>(16, filled / 2);
        list_.resize(filled + gap_size_);
    }

    scratch<row> list_;
    std::size_t gap_ = 0, gap_size_ = 0;
};

}  // namespace gridlet
