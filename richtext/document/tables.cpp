/*
 * Finds the extent of rows, cells and tables by moving outwards from one paragraph, and keeps the
 * rows themselves consistent. Paragraphs belong to one row when they point to the same table_row
 * object; rows with equal contents but different objects stay apart. Since rows are shared and
 * const, a change is made in a copy, which then has to be given to copies of all paragraphs in the
 * row.
 */
#include "tables.h"

#include <cstdlib>

namespace rich_text {

namespace {

template <class Belongs>
paragraphs around(const story& in, std::size_t paragraph, Belongs belongs) {
    paragraphs found{paragraph, paragraph + 1};
    while (found.begin > 0 && belongs(*in[found.begin - 1])) --found.begin;
    while (found.end < in.size() && belongs(*in[found.end])) ++found.end;
    return found;
}

// Finds the same as around() in fewer steps, when the paragraphs that belong together are contiguous.
template <class Belongs>
paragraphs around_once(const story& in, std::size_t paragraph, Belongs belongs) {
    // Doubles the step while it lands on paragraphs that belong, then halves it to find the exact
    // border. With 5 of them and `most` at 10, it reaches 1 and 3, fails at 7, then reaches 5 and
    // fails at 6.
    const auto count = [&](std::size_t most, auto at) {
        std::size_t known = 0, step = 1;
        while (known + step <= most && belongs(*in[at(known + step)])) known += step, step *= 2;
        for (; step > 0; step /= 2)
            if (known + step <= most && belongs(*in[at(known + step)])) known += step;
        return known;
    };
    return {
        paragraph - count(paragraph, [&](std::size_t up) { return paragraph - up; }),
        paragraph + 1 + count(in.size() - 1 - paragraph, [&](std::size_t down) { return paragraph + down; })};
}

}  // namespace

paragraphs row_around(const story& in, std::size_t paragraph) {
    const auto& row = in[paragraph]->row;
    // Paragraphs without a row also occur behind the next table, so larger steps could leap over
    // that table; around() tests each neighbour instead.
    if (!row) return around(in, paragraph, [](const auto& each) { return !each.row; });
    return around_once(in, paragraph, [&](const auto& each) { return each.row == row; });
}

paragraphs cell_around(const story& in, std::size_t paragraph) {
    const auto& of = *in[paragraph];
    if (!of.row) return row_around(in, paragraph);
    return around_once(in, paragraph,
                       [&](const auto& each) { return each.row == of.row && each.cell == of.cell; });
}

paragraphs table_around(const story& in, std::size_t paragraph) {
    return around(in, paragraph, [](const auto& each) { return each.row != nullptr; });
}

const table_cell* cell_at(const table_row& row, std::int32_t left) {
    constexpr std::int32_t near = 2 * units_per_point;
    std::int32_t edge = row.left;
    for (const table_cell& each : row.cells) {
        // The first cell whose left edge is at most two points away wins. The right edge of the
        // last cell is not compared.
        if (std::abs(edge - left) <= near) return &each;
        edge += each.width;
    }
    return nullptr;
}

bool separate_cells(table_row& row, const table_row* above) {
    bool has_changed = false;
    std::int32_t edge = row.left;
    for (table_cell& each : row.cells) {
        if (each.joins_above && (!above || !cell_at(*above, edge)))
            has_changed = true, each.joins_above = false;
        edge += each.width;
    }
    return has_changed;
}

void separate_cells(document& of, band in, std::size_t first, std::size_t last) {
    // The row behind `last` is included because its cells may have been merged with a row that is
    // now different.
    for (std::size_t number = first; number < of.of(in).size() && number <= last + 1;) {
        // Fetched anew in each round, as replace() changes the story.
        const story& now = of.of(in);
        if (!now[number]->row) {
            ++number;
            continue;
        }
        const paragraphs row = row_around(now, number);
        const auto changed = std::make_shared<table_row>(*now[number]->row);
        if (separate_cells(*changed, row.begin ? now[row.begin - 1]->row.get() : nullptr)) {
            story made;
            // All paragraphs get the same new row object, or row_around() would no longer see them
            // as one row.
            for (std::size_t each = row.begin; each < row.end; ++each) {
                auto copy = std::make_shared<paragraph>(*now[each]);
                copy->row = changed;
                made.push_back(std::move(copy));
            }
            of.replace(in, row.begin, row.end, made);
        }
        // Still correct after replace(), which puts in as many paragraphs as it takes out.
        number = row.end;
    }
}

story with_own_rows(const story& of) {
    std::shared_ptr<const table_row> old, own;
    story made;
    made.reserve(of.size());
    for (const paragraph_pointer& each : of) {
        if (!each->row) {
            made.push_back(each);
            continue;
        }
        // Copies a row once, at its first paragraph, so rows A A B become two new objects and not
        // three.
        if (each->row != old) own = std::make_shared<const table_row>(*each->row);
        old = each->row;
        auto copy = std::make_shared<paragraph>(*each);
        copy->row = own;
        made.push_back(std::move(copy));
    }
    return made;
}

}  // namespace rich_text
