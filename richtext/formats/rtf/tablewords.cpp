// Control words for tables. Rows are defined before or behind their text; the last definition counts.
#include <algorithm>

#include "reader.h"

namespace rich_text::rtf {

namespace {

// Cells past this number are left out of the definition.
constexpr std::size_t most_cells = 1000;

// Points told_border at one side of the cell being defined; the words for style, width and colour
// that follow change that side through the pointer.
template <border table_cell::*Side>
void tell_border(reader& to, std::int32_t) {
    to.told_border = &(to.row.next.*Side);
}

// Borders of rows and paragraphs are ignored, with the words that describe them.
void tell_other_border(reader& to, std::int32_t) { to.told_border = nullptr; }

// Each style sets a starting width, which \brdrw may replace afterwards. A width of 0 means no
// border.
template <std::int32_t Width>
void set_border(reader& to, std::int32_t) {
    if (to.told_border) to.told_border->width = Width;
}

// \cellx ends the definition of a cell and gives its right edge, not its width. With a left edge
// of 0, \cellx1000 and \cellx3000 make cells 1000 and 2000 twips wide.
void end_cell_definition(reader& to, std::int32_t number) {
    row_definition& row = to.row;
    // An edge to the left of the previous one counts as the previous one, so the width is 0 and
    // not negative.
    const std::int32_t edge = std::max(length_of(number), row.edge);
    row.next.width = edge - row.edge;
    row.edge = edge;
    // The pointer aims into row.next, which is about to describe another cell: if it stayed, a
    // later \brdrw would change the wrong one.
    to.told_border = nullptr;
    // cells and joined grow together, so an index fits both.
    if (row.cells.size() < most_cells) {
        row.cells.push_back(row.next);
        row.joined.push_back(row.next_joined);
    }
    row.next = {};
    row.next_joined = false;
}

// Without a new \trowd the old definition stays, so the rows that follow can use it again.
void begin_definition(reader& to, std::int32_t) {
    to.row = {};
    to.told_border = nullptr;
}

// A row has one padding, so the largest of its cells counts.
template <std::int32_t table_row::*Room>
void widen(reader& to, std::int32_t number) {
    // \trgaph100 and \clpadt150 give 150 twips in either order.
    to.row.row.*Room = std::max(to.row.row.*Room, length_of(number));
}

// \cell ends a paragraph too, with the formats of the current group. In notes and outside the
// story it does nothing.
void end_cell(reader& to, std::int32_t) {
    if (to.top().to == target::story && !to.top().is_note)
        to.story().end_cell(to.top().paragraph, to.top().format);
}

void end_row(reader& to, std::int32_t) {
    if (to.top().to == target::story && !to.top().is_note)
        to.story().end_row(to.row.row, to.row.cells, to.row.joined);
}

template <table_cell::place To>
void place_text(reader& to, std::int32_t) {
    to.row.next.text = To;
}

}  // namespace

// Words that describe a cell change row.next, so they must come before its \cellx. \trleft sets
// the first edge and must come before the first \cellx.
const word_table& table_words() {
    static const word_table words{
        {"trowd", {0, begin_definition}},
        {"trleft",
         {0, [](reader& to, std::int32_t number) { to.row.row.left = to.row.edge = length_of(number); }}},
        {"trgaph", {0, widen<&table_row::padding>}},
        {"trpaddl", {0, widen<&table_row::padding>}},
        {"trpaddt", {0, widen<&table_row::space>}},
        // For cells, "t" means left and "l" top: the first program mixed them up, and all others followed.
        {"clpadt", {0, widen<&table_row::padding>}},
        {"clpadl", {0, widen<&table_row::space>}},
        {"trrh", {0, [](reader& to, std::int32_t number) { to.row.row.height = length_of(number); }}},
        {"trhdr", {0, [](reader& to, std::int32_t) { to.row.row.is_heading = true; }}},
        {"cellx", {0, end_cell_definition}},
        {"clmrg", {0, [](reader& to, std::int32_t) { to.row.next_joined = true; }}},
        {"clvmrg", {0, [](reader& to, std::int32_t) { to.row.next.joins_above = true; }}},
        {"clvertalt", {0, place_text<table_cell::place::top>}},
        {"clvertalc", {0, place_text<table_cell::place::middle>}},
        {"clvertalb", {0, place_text<table_cell::place::bottom>}},
        {"clcbpat", {0, [](reader& to, std::int32_t number) { to.row.next.ground = to.colour(number); }}},
        {"clbrdrl", {0, tell_border<&table_cell::left>}},
        {"clbrdrt", {0, tell_border<&table_cell::top>}},
        {"clbrdrr", {0, tell_border<&table_cell::right>}},
        {"clbrdrb", {0, tell_border<&table_cell::bottom>}},
        {"trbrdrl", {0, tell_other_border}},
        {"trbrdrt", {0, tell_other_border}},
        {"trbrdrr", {0, tell_other_border}},
        {"trbrdrb", {0, tell_other_border}},
        {"trbrdrh", {0, tell_other_border}},
        {"trbrdrv", {0, tell_other_border}},
        {"brdrl", {0, tell_other_border}},
        {"brdrt", {0, tell_other_border}},
        {"brdrr", {0, tell_other_border}},
        {"brdrb", {0, tell_other_border}},
        {"brdrs", {0, set_border<10 * units_per_twip>}},
        {"brdrth", {0, set_border<20 * units_per_twip>}},
        {"brdrdb", {0, set_border<10 * units_per_twip>}},
        {"brdrdot", {0, set_border<10 * units_per_twip>}},
        {"brdrdash", {0, set_border<10 * units_per_twip>}},
        {"brdrhair", {0, set_border<1 * units_per_twip>}},
        {"brdrnone", {0, set_border<0>}},
        {"brdrnil", {0, set_border<0>}},
        {"brdrtbl", {0, set_border<0>}},
        {"brdrw",
         {0,
          [](reader& to, std::int32_t number) {
              // After \brdrnone the width is 0 and stays 0. Otherwise at least one unit remains,
              // as 0 would remove the border.
              if (to.told_border && to.told_border->width)
                  to.told_border->width = std::max(length_of(number), 1);
          }}},
        {"brdrcf",
         {0,
          [](reader& to, std::int32_t number) {
              // Number 0 and others that give a clear colour must still leave a visible line, so
              // they become black.
              const draw::colour found = to.colour(number);
              if (to.told_border) to.told_border->colour = found.clear() ? draw::black : found;
          }}},
        {"cell", {0, end_cell}},
        {"row", {0, end_row}},
        // The cells of a nested table become paragraphs.
        {"nestcell", {0, [](reader& to, std::int32_t) { to.end_paragraph(); }}},
    };
    return words;
}

}  // namespace rich_text::rtf
