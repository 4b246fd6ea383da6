// Tables and their cells. Readers count rows and columns from 0, without the headings.
#include "access/request.h"
#include "win/utf8.h"

namespace readers {

namespace {

using gui::accessible_cell;

// A part of a table is numbered from 1, and the headings come first, as row 0 of the window's own
// count. After the subtraction a heading has row -1, and the cells below it begin at row 0, so
// callers take a negative row as "not a cell".
accessible_cell from_zero(int part, std::size_t columns) {
    const accessible_cell found = accessible_cell::of(part, columns);
    return {found.row - 1, found.column - 1};
}

// Undoes `from_zero`: row -1 is accepted here and stands for the headings, so with three columns
// row -1 and column 1 give part 2. Callers that want cells only must refuse negative rows
// themselves.
std::optional<object> part_at(const request& r, int row, int column) {
    const int columns = static_cast<int>(r.what.columns.size());
    if (row < -1 || row >= rows_of(r.what) || column < 0 || column >= columns) return std::nullopt;
    return object{r.about.window, accessible_cell{row + 1, column + 1}.part(r.what.columns.size())};
}

// The request describes the table, so the state of the cell is asked from its window again. A
// place outside the table, or a cell that the window doesn't answer for, counts as not selected.
bool is_selected(request& r, const std::optional<object>& cell) {
    const auto found = cell ? r.self.windows().ask(cell->window, cell->part) : std::nullopt;
    return found && found->selected;
}

// The values start at -1, so if the read leaves them alone, no cell is found. The test of the row
// keeps headings out, which `part_at` would let through.
int cell_at(request& r) {
    int row = -1, column = -1;
    r.read("ii", &row, &column);
    return reply_object(r, row < 0 ? std::nullopt : part_at(r, row, column));
}
// Places count from 0 and include the headings, so a place is the part less one. With three
// columns the first cell is part 4 and has place 3.
int place_of_cell(request& r) {
    int row = -1, column = -1;
    r.read("ii", &row, &column);
    const auto found = row < 0 ? std::nullopt : part_at(r, row, column);
    return r.reply("i", found ? found->part - 1 : -1);
}
// Serves rows and columns with the same code. A heading is a valid place too and has row -1, the
// same answer as for a place outside the table.
template <int accessible_cell::*Which>
int number_at(request& r) {
    int place = -1;
    r.read("i", &place);
    const bool is_part = place >= 0 && place < r.what.parts;
    return r.reply("i", is_part ? from_zero(place + 1, r.what.columns.size()).*Which : -1);
}
int column_name(request& r) {
    int column = -1;
    r.read("i", &column);
    const bool is_there = column >= 0 && column < static_cast<int>(r.what.columns.size());
    // The converted text is a temporary that lives until the whole statement ends, so the pointer
    // stays valid during the reply.
    return r.reply("s", is_there ? win::to_utf8(r.what.columns[column]).c_str() : "");
}
int column_heading(request& r) {
    int column = -1;
    r.read("i", &column);
    return reply_object(r, part_at(r, -1, column));
}
int no_row_name(request& r) { return r.reply("s", ""); }
int no_row_heading(request& r) { return reply_object(r, std::nullopt); }
int one_wide(request& r) { return r.reply("i", 1); }
// The first cell of the row answers for the whole row.
int is_row_selected(request& r) {
    int row = -1;
    r.read("i", &row);
    return r.reply("b", int{row >= 0 && is_selected(r, part_at(r, row, 0))});
}
int is_cell_selected(request& r) {
    int row = -1, column = -1;
    r.read("ii", &row, &column);
    return r.reply("b", int{row >= 0 && is_selected(r, part_at(r, row, column))});
}
int all_at(request& r) {
    int place = -1;
    r.read("i", &place);
    const accessible_cell cell = from_zero(place + 1, r.what.columns.size());
    // Place -1 would be part 0, the table itself, so the row and column must be checked as well as
    // the upper bound. Headings fail because of their row -1.
    const bool is_cell = place < r.what.parts && cell.row >= 0 && cell.column >= 0;
    const bool selected = is_cell && is_selected(r, object{r.about.window, place + 1});
    return r.reply("biiiib", int{is_cell}, cell.row, cell.column, 1, 1, int{selected});
}

// Heading parts are numbered from 1, so column 0 has part 1. The row doesn't matter: a heading
// names itself. Without a column the array is still opened and closed, and readers get an empty
// list.
int headings_of_cell(request& r) {
    const int column = cell_of(r).column;
    return reply_with(r, [&](sd_bus_message* reply) {
        sd_bus_message_open_container(reply, 'a', "(so)");
        if (column >= 0) r.self.append(reply, object{r.about.window, column + 1});
        return sd_bus_message_close_container(reply);
    });
}
// The 0 is the number of elements in the array, so no values follow.
int no_headings(request& r) { return r.reply("a(so)", 0); }
int place_and_span(request& r) {
    const accessible_cell place = cell_of(r);
    return r.reply("biiii", int{place.row >= 0}, place.row, place.column, 1, 1);
}

struct call {
    std::string_view interface, name;
    int (*answer)(request&);
};
constexpr call calls[] = {
    {table_calls, "GetAccessibleAt", cell_at},
    {table_calls, "GetIndexAt", place_of_cell},
    {table_calls, "GetRowAtIndex", number_at<&accessible_cell::row>},
    {table_calls, "GetColumnAtIndex", number_at<&accessible_cell::column>},
    {table_calls, "GetRowDescription", no_row_name},
    {table_calls, "GetColumnDescription", column_name},
    {table_calls, "GetRowHeader", no_row_heading},
    {table_calls, "GetColumnHeader", column_heading},
    {table_calls, "GetRowExtentAt", one_wide},
    {table_calls, "GetColumnExtentAt", one_wide},
    {table_calls, "IsRowSelected", is_row_selected},
    {table_calls, "IsSelected", is_cell_selected},
    {table_calls, "GetRowColumnExtentsAtIndex", all_at},
    {cell_calls, "GetColumnHeaderCells", headings_of_cell},
    {cell_calls, "GetRowHeaderCells", no_headings},
    {cell_calls, "GetRowColumnSpan", place_and_span},
};

}  // namespace

// The row of headings is taken off: 12 parts in 3 columns are 4 rows, of which 3 count. The test
// for no columns also prevents a division by zero.
int rows_of(const gui::accessible& table) {
    return table.columns.empty() ? 0 : table.parts / static_cast<int>(table.columns.size()) - 1;
}

// The number of columns is asked from part 0, the table, because the request describes only the
// cell.
accessible_cell cell_of(request& r) {
    const auto table = r.self.windows().ask(r.about.window, 0);
    return from_zero(r.about.part, table ? table->columns.size() : 0);
}

// Table calls need an object with columns, and the other interface needs a cell. The functions in
// `calls` rely on this check; 0 means that nothing was answered.
int answer_table(request& r, std::string_view interface, std::string_view member) {
    const bool is_table = !r.what.columns.empty(), is_cell = r.what.role == gui::accessible_role::cell;
    if (interface == table_calls ? !is_table : !is_cell) return 0;
    for (const call& one : calls)
        if (one.interface == interface && one.name == member) return one.answer(r);
    return 0;
}

}  // namespace readers
