/*
 * Lays out a table row: each paragraph gets its column and lines, the paragraphs of a cell are
 * stacked, lines are moved off page ends where needed, and the final height decides where the
 * texts stand. The text of merged cells is that of the upper one, but the last of their rows makes
 * room for it and aligns it, both by way of text_at(). That row thus reads and moves paragraphs of
 * the rows above, which must have been laid out before it.
 */
#include "rows.h"

namespace rich_text {

namespace {

std::int32_t thickest(const table_row& row, border table_cell::*side) {
    std::int32_t most = 0;
    for (const table_cell& each : row.cells) most = std::max(most, thickness(each.*side));
    return most;
}

paragraphs text_of_cell(const story& of, const paragraphs& row, const table_cell* cell) {
    // The pointer must lead into the cells of the row's first paragraph, as its distance from
    // their beginning gives the number. A cell without paragraphs results in an empty range.
    const auto number = static_cast<std::size_t>(cell - of[row.begin]->row->cells.data());
    std::size_t first = row.begin;
    while (first < row.end && of[first]->cell != number) ++first;
    return first < row.end ? cell_around(of, first) : paragraphs{};
}

}  // namespace

std::int32_t line_above(const table_row& row) { return thickest(row, &table_cell::top); }
std::int32_t line_below(const table_row& row) { return thickest(row, &table_cell::bottom); }

// Adds up the widths from the row's left edge: with left 100 and widths 300 and 200, the cells
// span 100 to 400 and 400 to 600.
std::vector<cell_edges> edges_of(const table_row& row) {
    std::vector<cell_edges> edges;
    edges.reserve(row.cells.size());
    std::int32_t left = row.left;
    for (const table_cell& each : row.cells) {
        edges.push_back({left, left + each.width});
        left += each.width;
    }
    return edges;
}

bool goes_on(const story& of, std::size_t next, std::int32_t left) {
    return next < of.size() && of[next]->row && is_joined_at(*of[next]->row, left);
}

bool joins_above(const story& of, std::size_t row) {
    if (row >= of.size() || !of[row]->row) return false;
    const std::vector<table_cell>& cells = of[row]->row->cells;
    return std::any_of(cells.begin(), cells.end(), [](const table_cell& each) { return each.joins_above; });
}

// Paragraph `row - 1` is the last one of the row above. With rows that begin at 4, 6 and 9, the
// latter two with merged cells, 9 leads to 6 and then to 4, where it ends.
std::size_t first_joined(const story& of, std::size_t row) {
    while (row > 0 && joins_above(of, row) && of[row - 1]->row) row = row_around(of, row - 1).begin;
    return row;
}

paragraphs text_at(const story& of, const paragraphs& cell, std::int32_t left) {
    paragraphs row = row_around(of, cell.begin), shown = cell;
    while (of[shown.begin]->row->cells[of[shown.begin]->cell].joins_above && row.begin > 0 &&
           of[row.begin - 1]->row) {
        row = row_around(of, row.begin - 1);
        // The cell is looked up by its left edge, since its number may differ from row to row.
        // When there is no cell or no text, the last text found is kept.
        const table_cell* const above = cell_at(*of[row.begin]->row, left);
        const paragraphs found = above ? text_of_cell(of, row, above) : paragraphs{};
        if (found.begin == found.end) break;
        shown = found;
    }
    return shown;
}

class flow::row_maker {
  public:
    row_maker(flow& in, const story& of, const paragraphs& row)
        : in_(in),
          of_(of),
          row_(row),
          looks_(*of[row.begin]->row),
          edges_(edges_of(looks_)),
          top_(in.height_above(row.begin)) {}

    void make() {
        for (std::size_t i = row_.begin; i < row_.end; ++i) begin_paragraph(i);
        const bool is_last = row_.end == of_.size() || !of_[row_.end]->row;
        std::int32_t bottom = stack();
        // A height of 0 for the room means no division into pages, and part_lines() would divide
        // by it. Rows of an exact height, which is negative, are not parted, as their bottom
        // doesn't depend on the text.
        if (in_.room_.height > 0 && bottom - top_ > in_.room_.height && looks_.height >= 0)
            bottom = part_lines();
        const std::int32_t wanted = sound_length(looks_.height);
        // A negative height is exact, any other a minimum: with text that needs 700, a height of
        // -500 gives 500, a height of 500 gives 700.
        bottom = wanted < 0 ? below(top_, -wanted) : std::max(bottom, below(top_, wanted));
        for (std::size_t i = row_.begin; i < row_.end; ++i) in_.paragraphs_[i].bottom = bottom;
        each_cell([&](const paragraphs& cell) { align(cell, bottom); });
        // Comes after align(), as the room for the table's last border must not count as room for
        // text.
        if (is_last)
            for (std::size_t i = row_.begin; i < row_.end; ++i)
                in_.paragraphs_[i].bottom = below(bottom, line_below(looks_));
    }

  private:
    template <class Use>
    void each_cell(const Use& use) const {
        // Begins with an empty cell that ends where the row begins, so that each step can take the
        // cell behind the last one.
        for (paragraphs cell{row_.begin, row_.begin}; cell.end < row_.end;) {
            cell = cell_around(of_, cell.end);
            use(cell);
        }
    }

    void begin_paragraph(std::size_t number) {
        laid_paragraph& made = in_.paragraphs_[number];
        const cell_edges& edges = edges_[of_[number]->cell];
        // At most a third of the cell is padding on either side, so a third is left for text: a
        // cell 900 wide with a padding of 400 gets 300.
        const std::int32_t padding = std::clamp(looks_.padding, 0, (edges.right - edges.left) / 3);
        made.top = top_;
        made.left = edges.left + padding;
        made.width = std::max(edges.right - padding - made.left, units_per_point);
        made.lines = break_lines(*of_[number], {made.width, in_.room_.height}, in_.fonts_);
        made.first_line = in_.lines_above(number);
    }

    // Places the paragraphs of each cell below each other. Returns the end of the longest cell.
    std::int32_t stack() {
        // The room for the upper border and the space count even when no cell shows text here.
        // With the top at 0, a border of 20 and a space of 40, text begins at 60.
        std::int32_t bottom = below(below(top_, line_above(looks_)), space_);
        const std::int32_t begin = bottom;
        each_cell([&](const paragraphs& cell) {
            std::int32_t at = begin;
            for (std::size_t i = cell.begin; i < cell.end; ++i) {
                laid_paragraph& each = in_.paragraphs_[i];
                each.text_top = below(at, sound_length(of_[i]->format.space_before));
                at = end_of(i);
            }
            // All paragraphs have got a place above, even hidden ones, but only shown text makes
            // the row higher. It may lie in a row further up, and then ends wherever that row has
            // put it.
            const paragraphs shown = shown_at(cell);
            if (shown.begin < shown.end) bottom = std::max(bottom, below(end_of(shown.end - 1), space_));
        });
        return bottom;
    }

    std::int32_t end_of(std::size_t paragraph) const {
        return below(in_.paragraphs_[paragraph].text_bottom(),
                     sound_length(of_[paragraph]->format.space_after));
    }

    // Returns the text that this row must have room for in the cell: its own, or that of several merged cells
    // if this is the last of them. Returns an empty range when the cell is merged with one in the next row.
    paragraphs shown_at(const paragraphs& cell) const {
        const std::int32_t left = edges_[of_[cell.begin]->cell].left;
        return goes_on(of_, row_.end, left) ? paragraphs{} : text_at(of_, cell, left);
    }

    void align(const paragraphs& cell, std::int32_t bottom) {
        const paragraphs shown = shown_at(cell);
        if (shown.begin == shown.end) return;
        const table_cell::place where = of_[shown.begin]->row->cells[of_[shown.begin]->cell].text;
        if (where == table_cell::place::top) return;
        // Text longer than an exact height leaves no room and stays at the top instead of moving
        // up. With the bottom at 1000, a space of 40 and text that ends at 760, the room is 200:
        // text in the middle moves by 100, text at the bottom by 200.
        const std::int32_t room = std::max(bottom - space_ - end_of(shown.end - 1), 0);
        for (std::size_t i = shown.begin; i < shown.end; ++i)
            in_.paragraphs_[i].text_top += where == table_cell::place::middle ? room / 2 : room;
    }

    // In a row that is higher than a page, moves lines down so that none crosses the end of a page.
    std::int32_t part_lines() {
        // Pages are counted from the top of the row, so the sums hold for a row that begins at the
        // top of a page.
        const std::int32_t page = in_.room_.height;
        std::int32_t bottom = top_;
        each_cell([&](const paragraphs& cell) {
            std::int32_t down = 0;
            for (std::size_t i = cell.begin; i < cell.end; ++i) {
                laid_paragraph& each = in_.paragraphs_[i];
                each.text_top = below(each.text_top, down);
                std::int32_t within = 0;
                for (text_line& line : each.lines) {
                    line.top = below(line.top, within);
                    const std::int32_t at = (below(each.text_top, line.top) - top_) % page;
                    // With pages of 1000, a line of 100 at 950 moves down by 50 to the next page.
                    // A line at the very beginning of a page stays, even if it is higher than the
                    // page, since moving it would only leave an empty page.
                    if (at + line.height <= page || at == 0) continue;
                    line.top = below(line.top, page - at);
                    within += page - at;
                }
                // Line positions count from their paragraph, so `within` serves the lines that
                // follow in it, and `down` passes the sum on to the cell's next paragraphs.
                down = below(down, within);
            }
            bottom = std::max(bottom, below(end_of(cell.end - 1), space_));
        });
        return bottom;
    }

    flow& in_;
    const story& of_;
    const paragraphs row_;
    // Members are initialised in the order of declaration: edges_ and space_ read looks_, which
    // must stay before them.
    const table_row& looks_;
    const std::vector<cell_edges> edges_;
    const std::int32_t top_;
    const std::int32_t space_ = std::clamp(looks_.space, 0, units_per_inch);  // above and below each text
};

void flow::lay_out_row(const story& of, std::size_t first, std::size_t end) {
    row_maker(*this, of, {first, end}).make();
}

}  // namespace rich_text
