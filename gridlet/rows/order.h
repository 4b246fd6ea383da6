// The rows of a buffer in their order: a list of row numbers with a gap where rows were last inserted or
// removed, so many changes at one place cost no more than at the end. Removing rows at the beginning or the
// end doesn't move the gap.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "memory.h"

namespace gridlet {

class order {
  public:
    using row = std::uint32_t;

    std::size_t size() const { return list_.size() - first_ - gap_size_; }
    row operator[](std::size_t place) const {
        return list_[first_ + (place < gap_ ? place : place + gap_size_)];
    }
    void insert(std::size_t place, row added) {
        if (!gap_size_) widen();
        move_gap(place);
        list_[first_ + gap_++] = added;
        --gap_size_;
    }
    void remove(std::size_t place, std::size_t count = 1) {
        if (!place && gap_ >= count) {
            first_ += count;
            gap_ -= count;
        } else if (place + count == size() && gap_ <= place) {
            list_.resize(list_.size() - count);
        } else {
            move_gap(place);
            gap_size_ += count;
        }
    }
    void assign(std::span<const row> rows) {
        *this = {};
        list_.assign(rows.begin(), rows.end());
        gap_ = list_.size();
    }
    scratch<row> copy() const {
        scratch<row> all(size());
        std::copy(at(gap_ + gap_size_), list_.end(), std::copy(at(0), at(gap_), all.begin()));
        return all;
    }
    // Returns all rows, to be sorted in place; valid until the next change.
    std::span<row> all() {
        move_gap(size());
        return {list_.data() + first_, size()};
    }
    std::span<const row> all() const { return const_cast<order*>(this)->all(); }

  private:
    scratch<row>::iterator at(std::size_t place) {
        return list_.begin() + static_cast<std::ptrdiff_t>(first_ + place);
    }
    scratch<row>::const_iterator at(std::size_t place) const {
        return list_.begin() + static_cast<std::ptrdiff_t>(first_ + place);
    }
    void move_gap(std::size_t place) {
        if (gap_size_ && place < gap_)
            std::move_backward(at(place), at(gap_), at(gap_ + gap_size_));
        else if (gap_size_)
            std::move(at(gap_ + gap_size_), at(place + gap_size_), at(gap_));
        gap_ = place;
    }
    void widen() {
        std::move(at(0), list_.end(), list_.begin());
        gap_ = size();
        first_ = 0;
        gap_size_ = std::max<std::size_t>(16, gap_ / 2);
        list_.resize(gap_ + gap_size_);
    }

    scratch<row> list_;
    std::size_t first_ = 0;  // offset of the first row: those before it were removed
    std::size_t gap_ = 0, gap_size_ = 0;
};

}  // namespace gridlet
