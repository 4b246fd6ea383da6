// Paragraphs, of which stories consist. One never changes once it stands in a document; what changes it makes
// another one. So documents, the clipboard and pages that are being printed share them without a lock.
//
// In the text, `line_end` ends a line but no paragraph, and `inset_letter` stands for a picture or a page
// number.
#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>

#include "format.h"

namespace rich_text {

inline constexpr char16_t line_end = u'\x2028';

// Letters with one format, from the end of the run before.
struct run {
    std::size_t end = 0;
    text_format format;

    friend bool operator==(const run&, const run&) = default;
};

// A place for data, such as that of a column.
struct field {
    std::size_t begin = 0, end = 0;
    std::u16string name;  // case makes no difference
    text_format format;   // that of its first letter, also when it has become empty

    friend bool operator==(const field&, const field&) = default;
};

struct border {
    std::int32_t width = 0;  // 0 for none
    draw::colour colour = draw::black;

    friend bool operator==(const border&, const border&) = default;
};

struct table_cell {
    std::int32_t width = 0;
    border left, top, right, bottom;
    draw::colour ground = draw::transparent;
    enum class place : std::uint8_t { top, middle, bottom } text = place::top;
    bool joins_above = false;  // one with the cell above it; its own text isn't shown

    friend bool operator==(const table_cell&, const table_cell&) = default;
};

// Never changes either. Paragraphs of one row have the same one, which no other row of their story has.
struct table_row {
    std::int32_t left = 0;     // from the left edge of the text to that of the first cell
    std::int32_t padding = 0;  // on the left and right of each cell's text
    std::int32_t space = 0;    // above and below it
    std::int32_t height = 0;   // at least; below 0 exactly that
    bool is_heading = false;   // stands again on each page
    std::vector<table_cell> cells;

    friend bool operator==(const table_row&, const table_row&) = default;
};

struct paragraph {
    std::u16string text;
    std::vector<run> runs{{}};  // never empty; the last ends with the text, no two neighbours are alike
    std::vector<field> fields;  // sorted, without overlaps
    paragraph_format format;
    std::shared_ptr<const table_row> row;  // null outside of tables
    std::size_t cell = 0;                  // from 0 on. Each cell of a row has at least one paragraph

    friend bool operator==(const paragraph&, const paragraph&) = default;
};

using paragraph_pointer = std::shared_ptr<const paragraph>;
using story = std::vector<paragraph_pointer>;  // never empty

paragraph plain_paragraph(std::u16string text, const text_format& format);

// Of the letter at `unit`; behind the last one that of the last.
const text_format& format_of(const paragraph& in, std::size_t unit);
// For what is typed there: as the letter before it.
text_format format_for_typing(const paragraph& in, std::size_t unit);

// The field around `unit`, of which both ends count; null when there is none.
const field* field_at(const paragraph& in, std::size_t unit);

// Whether text that is put in where a field begins or ends becomes part of it.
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

// Texts are changed by this alone: it moves runs and fields with them. Text, runs and fields of `by` take
// the place of [begin, end). A field goes when more than its text is replaced, else it stays, perhaps empty.
void replace(paragraph& in, std::size_t begin, std::size_t end, const paragraph& by,
             at_field edges = at_field::stays_outside);

// The same for the whole text of a field.
void set_data(paragraph& in, std::size_t field, std::u16string_view data);

// Where a unit stands in another version of its paragraph, whose fields have other data. Behind an empty
// field it stays behind.
std::size_t moved_unit(const paragraph& from, const paragraph& to, std::size_t unit);

// Around text that no other field has.
void add_field(paragraph& in, std::size_t begin, std::size_t end, std::u16string_view name);

using text_change = std::function<void(text_format&)>;
// Changes the formats of [begin, end), and those of fields that begin there.
void change_formats(paragraph& in, std::size_t begin, std::size_t end, const text_change& change);

// [begin, end) with its runs and the fields that lie in it, in the same format and place of a table.
paragraph part(const paragraph& of, std::size_t begin, std::size_t end);

}  // namespace rich_text
