// The grounds and lines of a table's row.
#pragma once

#include "draw/painter.h"
#include "rows.h"

namespace rich_text {

// The row that begins with this paragraph.
void paint_row(draw::painter& on, const story& of, const flow& in, std::size_t first);

}  // namespace rich_text
