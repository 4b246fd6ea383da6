// A row by itself, with what has happened to it, on its way between Gridlets.
#pragma once

#include "gridlet/rows/rows.h"

namespace gridlet {

struct row_record {
    gridlet::status status = status::unchanged;
    std::vector<value> items;
    std::vector<bool> marked;      // as changed
    std::vector<value> retrieved;  // counts for marked items of rows that are not new
};

// The record refers to the texts of the columns, and is valid only as long as these stay.
row_record take_record(const rows& from, rows::row row);
// Replaces all that the row has been. False when a value does not fit.
[[nodiscard]] bool put_record(rows& to, rows::row row, const row_record& record);
// False, and nothing is inserted, when a value does not fit.
[[nodiscard]] bool insert_record(rows& to, buffer in, std::size_t place, const row_record& record);

}  // namespace gridlet
