// Rows as lines of text, with a sign between the items.
//
//     text = line { end line } [ end ]
//     line = item { separator item }
//     item = nothing: null | quote { character | quote quote } quote | characters
//
// Quotes stand around an empty text, and around one that holds a quote, a separator or a line end; with
// commas also around one that holds a semicolon.
#pragma once

#include "import.h"

namespace gridlet {

struct text_format {
    std::u16string separator = u"\t", quote = u"\"", line_end = u"\r\n";
};
inline const text_format comma_separated{u","}, semicolon_separated{u";"};

// Where numbers have a comma, spreadsheets put semicolons between the items. The first line tells it.
bool has_semicolons(const definition& of, std::u16string_view text, const shr::country& there);

// Makes room for all rows as soon as the first ones tell how long they are. A text that grows moves into new
// memory again and again, which takes longer than to write it.
void expect_rows(std::u16string& text, std::size_t start, std::size_t written, std::size_t all);
// With quotes where it needs them.
void append_text(std::u16string& to, std::u16string_view text, const text_format& format);
// What people see of an item, for other programs: a blank between the groups of a number would make it a text
// there.
std::u16string without_groups(std::u16string shown, type of);
// The stored items of the rows that are shown.
std::u16string write_text(const definition& of, const rows& from, const text_format& format,
                          bool has_headings);
// Any line end will do, and lines without anything are passed over where rows have several items. Gives how
// many rows came in, or `failed` with the mistake, and then nothing has changed.
std::int32_t read_text(const definition& of, rows& to, std::u16string_view text, const text_format& format,
                       const import_range& range, std::u16string& mistake, people_texts by_people = {});

}  // namespace gridlet
