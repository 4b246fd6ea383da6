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

// Whether a cell that begins `left` units from the edge of the text is one with that above.
bool is_joined_at(const table_row& row, std::int32_t left);

// The same paragraphs with rows of their own, so that they can stand beside those that they were copied from.
story with_own_rows(const story& of);

}  // namespace rich_text
