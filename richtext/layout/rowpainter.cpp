/*
 * Paints the rows in two passes over one list: the grounds of all rows, then their lines. Both
 * passes take the upper and lower ends from row_area and the sides from edges_of(), so that
 * grounds and borders meet. The flow must be laid out before, as the tops and bottoms are read
 * from it.
 */
#include "rowpainter.h"

namespace rich_text {

namespace {

struct row_area {
    std::int32_t top, bottom;

    row_area(const story& of, const flow& in, const paragraphs& row)
        : top(in[row.begin].top), bottom(in[row.begin].bottom) {
        const bool is_last = row.end == of.size() || !of[row.end]->row;
        // The layout adds room for the lower border to the last row of a table only, so it is
        // taken off here: a stored bottom of 1040 with a border of 40 gives 1000.
        if (is_last) bottom -= line_below(*of[row.begin]->row);
    }
};

void paint_grounds(draw::painter& on, const table_row& row, const row_area& area) {
    const std::vector<cell_edges> edges = edges_of(row);
    for (std::size_t cell = 0; cell < row.cells.size(); ++cell) {
        if (const draw::colour ground = row.cells[cell].ground; !ground.clear())
            on.fill({edges[cell].left, area.top, edges[cell].right, area.bottom}, ground);
    }
}

void paint_lines(draw::painter& on, const story& of, const paragraphs& row, const row_area& area,
                 const painted_look& look) {
    const auto rule = [&](draw::point from, draw::point to, const border& with) {
        if (with.width > 0)
            on.line(from, to, {look.readable(with.colour), static_cast<float>(thickness(with))});
    };
    const std::vector<table_cell>& cells = of[row.begin]->row->cells;
    const std::vector<cell_edges> all_edges = edges_of(*of[row.begin]->row);
    for (std::size_t cell = 0; cell < cells.size(); ++cell) {
        const table_cell& each = cells[cell];
        const cell_edges& edges = all_edges[cell];
        // Half the thickness leads to the middle of the border: with the top at 100 and a border
        // of 20, the line runs at 110.
        const std::int32_t above = area.top + thickness(each.top) / 2,
                           under = area.bottom + thickness(each.bottom) / 2;
        if (!each.joins_above) rule({edges.left, above}, {edges.right, above}, each.top);
        // A line here would cross the text of a cell that is merged with the one below.
        if (!goes_on(of, row.end, edges.left)) rule({edges.left, under}, {edges.right, under}, each.bottom);
        rule({edges.left, above}, {edges.left, under}, each.left);
        rule({edges.right, above}, {edges.right, under}, each.right);
    }
}

}  // namespace

// Paints all backgrounds first, since neighbouring cells share their borders. The border below a row lies
// where the next row has its upper one; only the last row has room for its own.
void paint_rows(draw::painter& on, const story& of, const flow& in, const paragraphs& seen,
                const painted_look& look) {
    std::vector<paragraphs> rows;
    for (std::size_t i = seen.begin; i < seen.end; ++i) {
        if (!of[i]->row) continue;
        rows.push_back(row_around(of, i));
        // Goes to the row's last paragraph, so that ++i reaches the next row and no row is listed
        // twice.
        i = rows.back().end - 1;
    }
    for (const paragraphs& row : rows) paint_grounds(on, *of[row.begin]->row, row_area(of, in, row));
    for (const paragraphs& row : rows) paint_lines(on, of, row, row_area(of, in, row), look);
}

}  // namespace rich_text
