// Makes stories for tests, describes them as text, and checks their structure.
#pragma once

#include "richtext/document/contents.h"
#include "richtext/document/tables.h"
#include "richtext/document/texts.h"

namespace tests {

inline rich_text::text_format bold(bool is_bold = true) {
    rich_text::text_format format;
    format.bold = is_bold;
    return format;
}

// Makes a table with this text in each cell.
inline rich_text::story table(std::size_t rows, std::size_t columns, std::u16string_view text) {
    rich_text::story made;
    for (std::size_t number = 0; number < rows; ++number) {
        auto row = std::make_shared<rich_text::table_row>();
        row->cells.resize(columns, {.width = 9000});
        for (std::size_t cell = 0; cell < columns; ++cell) {
            for (std::u16string& each : rich_text::split(text)) {
                auto paragraph =
                    std::make_shared<rich_text::paragraph>(rich_text::plain_paragraph(std::move(each), {}));
                paragraph->row = row;
                paragraph->cell = cell;
                made.push_back(std::move(paragraph));
            }
        }
    }
    return made;
}

inline std::string fault_of(const rich_text::paragraph& of) {
    std::size_t end = 0;
    if (of.runs.empty() || of.runs.back().end != of.text.size()) return "runs end elsewhere";
    for (std::size_t number = 0; number < of.runs.size(); ++number) {
        if (!of.text.empty() && of.runs[number].end <= end) return "an empty run";
        end = of.runs[number].end;
        if (number && of.runs[number].format == of.runs[number - 1].format) return "runs are alike";
    }
    std::size_t last = 0;
    for (const rich_text::field& each : of.fields) {
        if (each.begin < last || each.end < each.begin || each.end > of.text.size()) return "fields overlap";
        last = each.end;
    }
    return {};
}

// Returns what is wrong with a document's story; empty when nothing is.
inline std::string fault_of(const rich_text::story& of) {
    if (of.empty() || of.back()->row) return "it ends with a table";
    std::vector<std::shared_ptr<const rich_text::table_row>> rows;
    for (std::size_t number = 0; number < of.size(); ++number) {
        const rich_text::paragraph& each = *of[number];
        if (const std::string fault = fault_of(each); !fault.empty()) return fault;
        if (!each.row) continue;
        const bool begins = rows.empty() || rows.back() != each.row;
        if (begins && std::find(rows.begin(), rows.end(), each.row) != rows.end())
            return "a row stands twice";
        if (begins) rows.push_back(each.row);
        const std::size_t before = begins ? 0 : of[number - 1]->cell;
        if (begins ? each.cell != 0 : each.cell != before && each.cell != before + 1)
            return "a cell is missing";
        const bool ends = of[number + 1]->row != each.row;
        if (ends && each.cell + 1 != each.row->cells.size()) return "the last cell is missing";
    }
    return {};
}

// Describes a story on one line: formats of letters in <>, of paragraphs in [], fields in {}, | behind cells
// and || behind rows.
std::string shown(const rich_text::story& of);
std::string shown(const rich_text::contents& of);  // a line for each paragraph and band

}  // namespace tests
