// Sorts rows by columns.
//
// Each item is turned into a number with the same order: texts and long decimals into their rank, so that
// equal texts are compared once. Then a radix sort orders the rows by these numbers, from the last column to
// the first. Rows with equal items keep their order.
#pragma once

#include "gridlet/rows/column.h"

namespace gridlet {

// Null is the smallest value: it comes first, or last when descending.
struct sort_key {
    const column* by;
    bool descending = false;
};

void sort(std::span<column::row> rows, std::span<const sort_key> keys);

}  // namespace gridlet
