// Rows as lines of text, with a sign between the items.
//
//     text = line { end line } [ end ]
//     line = item { separator item }
//     item = nothing: null | quote { character | quote quote } quote | characters
//
// Quotes stand around an empty text, and around one that holds a quote, a separator or a line end; with
// commas also around one that holds a semicolon.
//
// Rows that people copy are on the clipboard as what they see, and once more for other Gridlets: a line with
// the names of the columns, then two for each row, as people see it and as it is stored.
#pragma once

#include "import.h"

namespace gridlet {

struct text_format {
    std::u16string separator = u"\t", quote = u"\"", line_end = u"\r\n";
    bool is_copied = false;
};
inline const text_format comma_separated{u","}, semicolon_separated{u";"};
inline constexpr char copied_rows[] = "application/x-orvant-copied-rows";  // on the clipboard

// What parts the items of a CSV file. Where numbers have a comma, an unquoted semicolon does; elsewhere the
// sign by which all lines have equally many items, above all one for each column. Nothing when none does.
std::optional<text_format> find_separator(const definition& of, std::u16string_view text,
                                          const shr::country& there);

// Makes room for all rows as soon as the first ones tell how long they are. A text that grows moves into new
// memory again and again, which takes longer than to write it.
void expect_rows(std::u16string& text, std::size_t start, std::size_t written, std::size_t all);
// With quotes where it needs them.
void append_text(std::u16string& to, std::u16string_view text, const text_format& format);
// A line. What is null has nothing.
void append_row(std::u16string& to, const text_row& items, const text_format& format);
// What people see of an item, for other programs: a blank between the groups of a number would make it a text
// there.
std::u16string without_groups(std::u16string shown, type of);
// All of them, with their items.
std::vector<text_row> lines_of(std::u16string_view text, const text_format& format);
// The stored items of the rows that are shown.
std::u16string write_text(const definition& of, const rows& from, const text_format& format,
                          bool has_headings);
// Any line end will do, and lines without anything are passed over where rows have several items. Gives how
// many rows came in, or `failed` with the mistake, and then nothing has changed.
std::int32_t read_text(const definition& of, rows& to, std::u16string_view text, const text_format& format,
                       const import_range& range, std::u16string& mistake, people_texts written = {});

}  // namespace gridlet
