/*
 * Reads an HTML table into rows of the story being built. The rows are first gathered in document
 * order and laid on a grid of columns, then the grid yields column widths, and last the cells are
 * read one by one into the story builder. The grid must come first, because a cell's column
 * depends on the cells that reach down from above. Each cell is closed before its row ends. The
 * budget for covered cells belongs to the reader, so all tables of a document share it.
 */
#include <algorithm>
#include <map>
#include <numeric>

#include "reader.h"

namespace rich_text::html {

namespace {

constexpr std::size_t most_columns = 1000;
constexpr std::int32_t pixel = units_per_inch / 96;

// Text that is not a number gives 0 from atoi and so a span of 1, as do 0 and negative values;
// 5000 becomes 1000. Callers can thus add the span to a column without checks.
std::size_t span_of(const xmlNode* cell, const char* name) {
    const int told = std::atoi(attribute(cell, name).c_str());
    return static_cast<std::size_t>(std::clamp(told, 1, static_cast<int>(most_columns)));
}

bool is_cell(const xmlNode* node) { return name_of(node) == "td" || name_of(node) == "th"; }

// Goes down into the sections of a table but not into its cells, so the rows of a table nested in
// a cell are not mixed in. A row counts as a heading when its direct parent is a thead.
template <class Take>
void for_rows(const xmlNode* table, Take take) {
    for (const xmlNode* each = table->children; each; each = each->next) {
        const std::string_view name = name_of(each);
        if (name == "tr") take(each, name_of(table) == "thead");
        if (name == "thead" || name == "tbody" || name == "tfoot") for_rows(each, take);
    }
}

// Both ends are limited to the vector, which widths_of cuts at most_columns. With 1000 widths, a
// cell at column 999 that spans 5 gets the last width alone, and one that starts at 1000 gets 0.
std::int32_t width_in(const std::vector<std::int32_t>& widths, std::size_t column, std::size_t columns) {
    const std::size_t end = std::min(column + columns, widths.size());
    return std::accumulate(widths.begin() + std::min(column, end), widths.begin() + end, std::int32_t{0});
}

}  // namespace

// Returns the cells of each row, including covered ones, where a cell from a row above reaches down.
std::vector<reader::row_cells> reader::cells_of(const std::vector<const xmlNode*>& rows) {
    struct covering {
        const xmlNode* node;
        std::size_t columns, end;  // the first row below the cell
    };
    std::map<std::size_t, covering> from_above;  // the last cell that reaches down, by column
    std::vector<row_cells> all;
    for (const xmlNode* row : rows) {
        row_cells cells;
        std::size_t column = 0;
        // Steps over the covered columns that start at `column`, several in a row if need be.
        // While a row is being read, all.size() is its index: a cell in row 2 with a rowspan of 3
        // has the end 5, so it covers rows 3 and 4. When the budget is used up, covered cells are
        // no longer added.
        const auto cover = [&] {
            for (auto found = from_above.find(column);
                 found != from_above.end() && found->second.end > all.size() && most_covered_ > 0;
                 found = from_above.find(column)) {
                --most_covered_;
                cells.push_back({found->second.node, true, column, found->second.columns, 1});
                column += found->second.columns;
            }
        };
        for (const xmlNode* each = row->children; each; each = each->next) {
            if (!is_cell(each) || column >= most_columns) continue;
            cover();
            cells.push_back({each, false, column, span_of(each, "colspan"), span_of(each, "rowspan")});
            if (cells.back().rows > 1)
                from_above[column] = {each, cells.back().columns, all.size() + cells.back().rows};
            column += cells.back().columns;
        }
        // Cells from above may also lie right of the row's last cell. A row without cells of its
        // own stays empty but is still added, since read_table finds the cells of a row by its
        // number.
        if (!cells.empty()) cover();
        all.push_back(std::move(cells));
    }
    return all;
}

// A width of 0 means not known yet. The first uncovered cell of one column that tells a width
// decides it, with the padding of both sides added, as widths in the story include padding.
// Columns left over share the rest: in a table of 6 inches with 2 inches known, two unknown
// columns get 2 inches each.
std::vector<std::int32_t> reader::widths_of(const xmlNode* table, const std::vector<row_cells>& rows,
                                            const look& with) const {
    std::size_t count = 0;
    for (const row_cells& row : rows)
        if (!row.empty()) count = std::max(count, row.back().column + row.back().columns);
    std::vector<std::int32_t> widths(std::min(count, most_columns));
    const std::int32_t padding = length_of(attribute(table, "cellpadding"), 0, 0).value_or(pixel);
    for (const row_cells& row : rows) {
        for (const row_cell& each : row) {
            if (each.is_covered || each.columns != 1 || each.column >= widths.size() || widths[each.column])
                continue;
            const look cell = look_of(each.node, "td", {});
            const std::int32_t beside = cell.box.padding ? cell.box.padding : padding;
            if (cell.box.width.value_or(0) > 0)
                widths[each.column] = std::clamp(*cell.box.width + 2 * beside, 0, longest_length);
        }
    }
    const page_setup& page = done_.page;
    const std::int32_t text =
        page.width - page.left - page.right - with.paragraph.left_indent - with.paragraph.right_indent;
    const std::int32_t whole =
        with.box.width.value_or(0) > 0 ? *with.box.width : std::max(text, units_per_inch);
    const auto unknown = std::count(widths.begin(), widths.end(), 0);
    // Also returns for a table without columns, and keeps the division below from dividing by
    // zero.
    if (!unknown) return widths;
    const std::int32_t known = std::accumulate(widths.begin(), widths.end(), std::int32_t{0});
    // The known widths may exceed the whole table and make the rest negative, hence the lower
    // limit of a quarter inch.
    const std::int32_t each =
        std::max<std::int32_t>((whole - known) / static_cast<std::int32_t>(unknown), units_per_inch / 4);
    std::replace(widths.begin(), widths.end(), 0, each);
    return widths;
}

void reader::read_table(const xmlNode* node, const look& with) {
    std::vector<const xmlNode*> rows;
    std::vector<bool> headings;
    for_rows(node, [&](const xmlNode* row, bool is_heading) {
        rows.push_back(row);
        headings.push_back(is_heading);
    });
    const std::vector<row_cells> cells = cells_of(rows);
    const std::vector<std::int32_t> widths = widths_of(node, cells, with);
    const std::int32_t border = length_of(attribute(node, "border"), 0, 0).value_or(0);
    look usual = with;
    usual.in_table = true;
    // The row's left edge carries the indent of the surroundings, so the text in the cells must
    // not repeat it.
    usual.paragraph.left_indent = usual.paragraph.right_indent = usual.paragraph.first_indent = 0;
    for (std::size_t number = 0; number < rows.size(); ++number) {
        const look in_row = look_of(rows[number], "tr", usual);
        table_row row;
        row.left = with.paragraph.left_indent;
        row.is_heading = headings[number];
        row.padding = row.space = length_of(attribute(node, "cellpadding"), 0, 0).value_or(pixel);
        std::vector<table_cell> made;
        for (const row_cell& each : cells[number]) {
            table_cell cell = read_cell(each, in_row, row);
            cell.width = width_in(widths, each.column, each.columns);
            // Any positive border attribute draws lines of one pixel, but a side with a width of
            // its own keeps it.
            for (rich_text::border* side : {&cell.left, &cell.top, &cell.right, &cell.bottom})
                if (border > 0 && !side->width) side->width = pixel;
            made.push_back(cell);
        }
        text().end_row(std::move(row), made);
    }
}

table_cell reader::read_cell(const row_cell& cell, const look& with, table_row& row) {
    look inner = look_of(cell.node, name_of(cell.node), with);
    // The node here is the cell above, whose format the empty cell takes. Its children are not
    // read again, or their text would appear once in each row it spans.
    if (cell.is_covered) {
        text().close_cell(inner.paragraph, inner.format);
        inner.box.cell.joins_above = true;
        return inner.box.cell;
    }
    // Padding is kept for a whole row, so the largest value among its own cells wins.
    row.padding = std::max(row.padding, inner.box.padding);
    row.space = std::max(row.space, inner.box.space);
    read_children(cell.node, inner);
    end_block(inner);
    text().close_cell(inner.paragraph, inner.format);
    return inner.box.cell;
}

}  // namespace rich_text::html
