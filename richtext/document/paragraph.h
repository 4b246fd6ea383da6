// Paragraphs, of which stories consist. A paragraph in a document never changes, but is replaced by another
// one. So documents, the clipboard and printing share paragraphs without a lock.
//
// In the text, `line_end` ends a line but not the paragraph, and `inset_letter` stands for a picture or a
// page number.
#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>

#include "format.h"

namespace rich_text {

inline constexpr char16_t line_end = u'\x2028';

// Letters with the same format, from the end of the run before.
struct run {
    std::size_t end = 0;
    text_format format;

    friend bool operator==(const run&, const run&) = default;
};

// An input field, into which data is put by its name, as in a form letter.
struct field {
    std::size_t begin = 0, end = 0;
    std::u16string name;  // ignores case
    text_format format;   // that of the field's first letter; kept while the field is empty

    friend bool operator==(const field&, const field&) = default;
};

struct border {
    std::int32_t width = 0;  // 0: no border
    draw::colour colour = draw::black;

    friend bool operator==(const border&, const border&) = default;
};

struct table_cell {
    std::int32_t width = 0;
    border left, top, right, bottom;
    draw::colour ground = draw::transparent;
    enum class place : std::uint8_t { top, middle, bottom } text = place::top;
    bool joins_above = false;  // merged with the cell above; its own text is hidden

    friend bool operator==(const table_cell&, const table_cell&) = default;
};

// A row of a table; it never changes. Its paragraphs share the object, and no other row of the story has it.
struct table_row {
    std::int32_t left = 0;     // from the left edge of the text to the first cell
    std::int32_t padding = 0;  // on the left and right of each cell's text
    std::int32_t space = 0;    // above and below each cell's text
    std::int32_t height = 0;   // the minimum; negative: the exact height
    bool is_heading = false;   // repeated on each page
    std::vector<table_cell> cells;

    friend bool operator==(const table_row&, const table_row&) = default;
};

struct paragraph {
    std::u16string text;
    std::vector<run> runs{{}};  // never empty; the last one ends with the text, and neighbours differ
    std::vector<field> fields;  // sorted, without overlaps
    paragraph_format format;
    std::shared_ptr<const table_row> row;  // null outside of tables
    std::size_t cell = 0;                  // index in the row; each cell has at least one paragraph

    friend bool operator==(const paragraph&, const paragraph&) = default;
};

using paragraph_pointer = std::shared_ptr<const paragraph>;
using story = std::vector<paragraph_pointer>;  // never empty

paragraph plain_paragraph(std::u16string text, const text_format& format);

// Returns the format of the letter at `unit`; at the end, that of the last letter.
const text_format& format_of(const paragraph& in, std::size_t unit);
// Returns the format for text typed at `unit`: that of the letter before.
text_format format_for_typing(const paragraph& in, std::size_t unit);

// Returns the field around `unit`, including its ends; null when there is none.
const field* field_at(const paragraph& in, std::size_t unit);

// Whether text inserted at the beginning or end of a field becomes part of it.
enum class at_field : std::uint8_t { stays_outside, goes_inside };

// Calls `take` with the format and the text of each run in [begin, end).
template <class Take>
void for_runs(const paragraph& in, std::size_t begin, std::size_t end, Take take) {
    for (const run& each : in.runs) {
        if (each.end <= begin) continue;
        if (begin >= end) return;
        const std::size_t part_end = std::min(each.end, end);
        take(each.format, std::u16string_view(in.text).substr(begin, part_end - begin));
        begin = part_end;
    }
}

// Replaces [begin, end) by the text, runs and fields of `by`. All changes of text go through this function,
// which moves runs and fields along. A field is removed when more than its text is replaced; otherwise it
// stays, perhaps empty.
void replace(paragraph& in, std::size_t begin, std::size_t end, const paragraph& by,
             at_field edges = at_field::stays_outside);

// Replaces the whole text of a field.
void set_data(paragraph& in, std::size_t field, std::u16string_view data);

// Returns the position of `unit` in a version of the paragraph whose fields have other data. A position
// behind an empty field stays behind it.
std::size_t moved_unit(const paragraph& from, const paragraph& to, std::size_t unit);

// [begin, end) must not overlap another field.
void add_field(paragraph& in, std::size_t begin, std::size_t end, std::u16string_view name);

using text_change = std::function<void(text_format&)>;
// Changes the formats of [begin, end), and those of empty fields there.
void change_formats(paragraph& in, std::size_t begin, std::size_t end, const text_change& change);

// Returns a paragraph with the text, runs and fields within [begin, end), and the same format and table cell.
paragraph part(const paragraph& of, std::size_t begin, std::size_t end);

}  // namespace rich_text
