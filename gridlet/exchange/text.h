// Rows as lines of text, with a separator between the items.
//
//     text = line { end line } [ end ]
//     line = item { separator item }
//     item = nothing: null | quote { character | quote quote } quote | characters
//
// Quotes stand around an empty text, and around one that holds a quote, a separator or a line end; with
// commas also around one that holds a semicolon.
//
// Copied rows are on the clipboard twice: as the user sees them, and for other Gridlets with a line of column
// names, followed by two lines for each row, its shown and its stored texts.
#pragma once

#include "import.h"

namespace gridlet {

struct text_format {
    std::u16string separator = u"\t", quote = u"\"", line_end = u"\r\n";
    bool is_copied = false;
};
inline const text_format comma_separated{u","}, semicolon_separated{u";"};
inline constexpr char copied_rows[] = "application/x-orvant-copied-rows";  // the clipboard format

// Finds the separator of a CSV file: a tab when that alone gives all lines the same number of items, a comma
// when there is no unquoted semicolon, otherwise the one of these two that gives all lines the same number.
// When both do, or neither, it is the semicolon where numbers have a decimal comma, and elsewhere the sign
// that gives as many items as there are columns; nullopt when neither does.
std::optional<text_format> find_separator(const definition& of, std::u16string_view text,
                                          const shr::country& there);
// Whether a text that should have tabs has none, and semicolons give all lines the same number of items.
bool has_semicolons_for_tabs(const definition& of, std::u16string_view text);

// Reserves memory for all rows once the first ones tell how long they are. Growing step by step would take
// longer than writing the text.
void expect_rows(std::u16string& text, std::size_t start, std::size_t written, std::size_t all);
// Adds quotes where the format needs them.
void append_text(std::u16string& to, std::u16string_view text, const text_format& format);
// Appends a line. Null items are empty, without quotes.
void append_row(std::u16string& to, const text_row& items, const text_format& format);
// Removes the blanks between groups of digits, which would make the number a text in other programs.
std::u16string without_groups(std::u16string shown, type of);
std::vector<text_row> lines_of(std::u16string_view text, const text_format& format);
// Writes the stored items of the main buffer.
std::u16string write_text(const definition& of, const rows& from, const text_format& format,
                          bool has_headings);
// Accepts any line end, and skips empty lines if rows have several items. Returns the number of imported
// rows, or `failed` with the mistake; then nothing has changed.
std::int32_t read_text(const definition& of, rows& to, std::u16string_view text, const text_format& format,
                       const import_range& range, std::u16string& mistake, user_texts written = {});

}  // namespace gridlet
