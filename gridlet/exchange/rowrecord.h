// A row with its status and changes, on its way between Gridlets.
#pragma once

#include "gridlet/rows/rows.h"

namespace gridlet {

struct row_record {
    gridlet::status status = status::unchanged;
    std::vector<value> items;
    std::vector<bool> marked;      // the changed items
    std::vector<value> retrieved;  // used for marked items of rows that are not new
};

// The record refers to texts of the columns, and is valid only while they stay.
row_record take_record(const rows& from, rows::row row);
// Replaces the row's items, status and changes. Returns false when a value does not fit.
[[nodiscard]] bool put_record(rows& to, rows::row row, const row_record& record);
// Returns false and inserts nothing when a value does not fit.
[[nodiscard]] bool insert_record(rows& to, buffer in, std::size_t place, const row_record& record);

}  // namespace gridlet
