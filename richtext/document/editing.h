// What people and scripts do with a range of a document. Each call is one step to take back, or a part of the
// step that its caller has begun. Ranges count in the band `in`; none of these functions changes what is
// selected there but by moving it along.
#pragma once

#include "document.h"

namespace rich_text {

// Puts text in place of a range, and answers where it ends. CR LF, CR, LF and U+2029 end a paragraph. Without
// a format it looks like the letter before it.
place put_text(document& of, band in, range where, std::u16string_view text,
               const std::optional<text_format>& format = {}, at_field edges = at_field::stays_outside);
// The first paragraph of the story joins the one where it begins, the last one what stands behind. So an
// empty last one ends the paragraph before it. Rows of tables stay rows, but not within a cell of another
// table.
place put_story(document& of, band in, range where, const story& put,
                at_field edges = at_field::stays_outside);
// Of a range that goes over several cells only the texts go; rows that stand in it whole go, too, when
// something outside of their table is in the range.
place erase(document& of, band in, range where);

// A range without text changes nothing in letters; of paragraphs it touches one. Formats of all cells in
// between are changed.
void change_formats(document& of, band in, range where, const text_change& change);
void change_paragraphs(document& of, band in, range where,
                       const std::function<void(paragraph_format&)>& change);

// What stands in a range, for the clipboard.
story copy(const story& from, range where);

}  // namespace rich_text
