// Paints the backgrounds and borders of table rows.
#pragma once

#include "draw/painter.h"
#include "layout.h"
#include "rows.h"

namespace rich_text {

// Paints the rows that begin among the paragraphs `seen`.
void paint_rows(draw::painter& on, const story& of, const flow& in, const paragraphs& seen,
                const painted_look& look);

}  // namespace rich_text
