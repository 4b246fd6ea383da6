// Lays out table rows in a flow. Cells are side by side, with their paragraphs below each other. The text of
// a cell goes on through the cells below that are merged with it, which show no text of their own.
#pragma once

#include "../document/tables.h"
#include "flow.h"

namespace rich_text {

struct cell_edges {
    std::int32_t left = 0, right = 0;
};
std::vector<cell_edges> edges_of(const table_row& row);  // for each cell

inline std::int32_t left_of_cell(const paragraph& in_it) { return edges_of(*in_it.row)[in_it.cell].left; }

// Whether the cell with this left edge is merged with one in the row that begins at paragraph `next`.
bool goes_on(const story& of, std::size_t next, std::int32_t left);
// Whether a cell of the row that begins at paragraph `row` is merged with the one above.
bool joins_above(const story& of, std::size_t row);
// Returns the first row that has cells merged down to this one. Rows are given by their first paragraph.
std::size_t first_joined(const story& of, std::size_t row);
// Returns the text shown in the place of a cell with this left edge: its own, or that of the cell above with
// which it is merged.
paragraphs text_at(const story& of, const paragraphs& cell, std::int32_t left);

constexpr std::int32_t thickness(const border& of) { return std::clamp(of.width, 0, 20 * units_per_point); }
// The height of the border above a row, and of the one below a table.
std::int32_t line_above(const table_row& row);
std::int32_t line_below(const table_row& row);

}  // namespace rich_text
