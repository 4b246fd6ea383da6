#include "rowpainter.h"

namespace rich_text {

namespace {

void rule(draw::painter& on, draw::point from, draw::point to, const border& with) {
    if (with.width > 0) on.line(from, to, {with.colour, static_cast<float>(with.width)});
}

}  // namespace

// Neighbours share their lines. That below a row is the one above the next; only a table's last row has room
// for it.
void paint_row(draw::painter& on, const story& of, const flow& in, std::size_t first) {
    const table_row& row = *of[first]->row;
    const std::size_t next = row_around(of, first).end;
    const bool is_last = next == of.size() || !of[next]->row;
    const std::int32_t top = in[first].top, bottom = in[first].bottom - (is_last ? line_below(row) : 0);
    for (std::size_t cell = 0; cell < row.cells.size(); ++cell) {
        const auto [left, right] = edges_of(row, cell);
        if (const draw::colour ground = row.cells[cell].ground; !ground.clear())
            on.fill({left, top, right, bottom}, ground);
    }
    for (std::size_t cell = 0; cell < row.cells.size(); ++cell) {
        const table_cell& each = row.cells[cell];
        const cell_edges edges = edges_of(row, cell);
        const auto [left, right] = edges;
        const std::int32_t above = top + each.top.width / 2, under = bottom + each.bottom.width / 2;
        if (!each.joins_above) rule(on, {left, above}, {right, above}, each.top);
        if (!goes_on(of, next, edges)) rule(on, {left, under}, {right, under}, each.bottom);
        rule(on, {left, above}, {left, under}, each.left);
        rule(on, {right, above}, {right, under}, each.right);
    }
}

}  // namespace rich_text
