// Editing for the user and scripts. Each call is one undo step, or part of the step that its caller has
// begun. Ranges are places in the band `in`. The selection there only moves along with its text.
#pragma once

#include "document.h"

namespace rich_text {

// Replaces a range by text, and returns where the text ends. CR LF, CR, LF and U+2029 end a paragraph.
// Without a format, the text looks like the letter before it.
place put_text(document& of, band in, range where, std::u16string_view text,
               const std::optional<text_format>& format = {}, at_field edges = at_field::stays_outside);
// Replaces a range by paragraphs. The first joins the paragraph where the range begins, the last the text
// behind it; so an empty last one ends the paragraph before it. Rows stay rows, except within a cell.
place put_story(document& of, band in, range where, const story& put,
                at_field edges = at_field::stays_outside);
// Removes a range. Cells keep their place, but lose their text; a row that lies in the range whole is removed
// when the range reaches beyond its table.
place erase(document& of, band in, range where);

// An empty range changes no letters, but the format of its paragraph and, in an empty paragraph, that of the
// letters typed next. All table cells between the ends of the range are changed.
void change_formats(document& of, band in, range where, const text_change& change);
void change_paragraphs(document& of, band in, range where,
                       const std::function<void(paragraph_format&)>& change);

// Returns the contents of a range, for the clipboard.
story copy(const story& from, range where);

}  // namespace rich_text
