// The rows of a table in a flow. Cells stand side by side, and in each its paragraphs below each other. A
// cell that joins the one above gives it its room, and shows no text.
#pragma once

#include "../document/tables.h"
#include "flow.h"

namespace rich_text {

struct cell_edges {
    std::int32_t left = 0, right = 0;
};
std::vector<cell_edges> edges_of(const table_row& row);  // of each cell

// Whether a cell goes on into the row that begins at `next`.
bool goes_on(const story& of, std::size_t next, const cell_edges& edges);
// Whether the row that begins there has a cell that joins the one above.
bool joins_above(const story& of, std::size_t row);
// The first of the rows whose cells are joined up to this one. Rows are told by their first paragraph.
std::size_t first_joined(const story& of, std::size_t row);
// What is shown at the place of a cell: its own text, or that of the first one which it joins.
paragraphs text_at(const story& of, const paragraphs& cell);
paragraphs text_at(const story& of, const paragraphs& cell, const cell_edges& edges);

constexpr std::int32_t thickness(const border& of) { return std::clamp(of.width, 0, 20 * units_per_point); }
// The room for the lines above a row, and for those below a table.
std::int32_t line_above(const table_row& row);
std::int32_t line_below(const table_row& row);

}  // namespace rich_text
