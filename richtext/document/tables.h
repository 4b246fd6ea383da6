// Finds rows and cells of tables in a story, where their paragraphs are contiguous.
#pragma once

#include "document.h"

namespace rich_text {

struct paragraphs {  // [begin, end)
    std::size_t begin = 0, end = 0;
};

// These return the paragraphs around one that is in a table.
paragraphs row_around(const story& in, std::size_t paragraph);
paragraphs cell_around(const story& in, std::size_t paragraph);
// Returns all rows around the paragraph that follow each other without other paragraphs between them.
paragraphs table_around(const story& in, std::size_t paragraph);

// Returns the cell that begins about `left` units from the edge of the text, since programs round edges; else
// null.
const table_cell* cell_at(const table_row& row, std::int32_t left);
inline bool is_joined_at(const table_row& row, std::int32_t left) {
    const table_cell* found = cell_at(row, left);
    return found && found->joins_above;
}

// Makes cells that are merged with the cell above independent where there is no such cell, as their text
// would be hidden. `above` is null for the first row of a table. Returns whether something has changed.
bool separate_cells(table_row& row, const table_row* above);
// Calls separate_cells() for the rows from paragraph `first` to the one behind `last`.
void separate_cells(document& of, band in, std::size_t first, std::size_t last);

// Returns the paragraphs with copies of their rows, so that they can stand beside the original ones.
story with_own_rows(const story& of);

}  // namespace rich_text
