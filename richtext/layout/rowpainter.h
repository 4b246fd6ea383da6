// The grounds and lines of a table's row.
#pragma once

#include "draw/painter.h"
#include "layout.h"
#include "rows.h"

namespace rich_text {

// Of the rows that begin among these paragraphs.
void paint_rows(draw::painter& on, const story& of, const flow& in, const paragraphs& seen,
                const painted_look& look);

}  // namespace rich_text
