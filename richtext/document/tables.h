// Rows and cells in a story, whose paragraphs stand one behind the other.
#pragma once

#include "document.h"

namespace rich_text {

struct paragraphs {  // [begin, end)
    std::size_t begin = 0, end = 0;
};

// Of a paragraph in a table.
paragraphs row_around(const story& in, std::size_t paragraph);
paragraphs cell_around(const story& in, std::size_t paragraph);
// All rows without other paragraphs between them.
paragraphs table_around(const story& in, std::size_t paragraph);

// The cell that begins about `left` units from the edge of the text; null when there is none. Programs round
// edges.
const table_cell* cell_at(const table_row& row, std::int32_t left);
inline bool is_joined_at(const table_row& row, std::int32_t left) {
    const table_cell* found = cell_at(row, left);
    return found && found->joins_above;
}

// A cell that is joined to the one above becomes a cell of its own where there is none above: else its text
// would not be shown. `above` is null for the first row of a table. Answers whether something has changed.
bool separate_cells(table_row& row, const table_row* above);
// The same for rows of a document, from the one at or behind a paragraph on to that behind `last`.
void separate_cells(document& of, band in, std::size_t first, std::size_t last);

// The same paragraphs with rows of their own, so that they can stand beside those that they were copied from.
story with_own_rows(const story& of);

}  // namespace rich_text
