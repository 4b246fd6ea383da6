// Sorts rows by columns.
//
// Each item becomes a number that orders as the item does: texts and long decimals by their rank among the
// others, so that equal texts are compared once. Then the rows are sorted by these numbers, bit by bit from
// the last of the last column, and those with equal items stay as they were.
#pragma once

#include "gridlet/rows/column.h"

namespace gridlet {

// Null is the smallest: first, and last when descending.
struct sort_key {
    const column* by;
    bool descending = false;
};

void sort(std::span<column::row> rows, std::span<const sort_key> keys);

}  // namespace gridlet
