/*
 * Keeps the lines and heights of a story in a list with one entry per paragraph. A change replaces
 * entries, lays out the touched blocks from top to bottom, each starting where the one before
 * ends, and then shifts the entries that follow instead of breaking their lines again. The
 * searches by height or line number are binary, so they rely on values that never decrease.
 */
#include "flow.h"

#include <algorithm>

#include "rows.h"

namespace rich_text {

std::size_t line_of(const laid_paragraph& in, std::size_t unit) {
    const auto behind =
        std::upper_bound(in.lines.begin(), in.lines.end(), unit,
                         [](std::size_t at, const text_line& line) { return at < line.begin; });
    return static_cast<std::size_t>(behind - in.lines.begin()) - 1;
}

void flow::lay_out(const story& of, const text_room& in) {
    // The room comes first because breaking lines reads it. With an empty list, the whole story
    // then counts as added.
    room_ = in;
    paragraphs_.clear();
    lay_out_again(of, 0, 0, of.size());
}

// Lays out a paragraph, or a whole row. Returns where the next one begins.
std::size_t flow::lay_out_block(const story& of, std::size_t first) {
    if (of[first]->row) {
        const std::size_t end = row_around(of, first).end;
        lay_out_row(of, first, end);
        return end;
    }
    laid_paragraph& made = paragraphs_[first];
    const paragraph_format& format = of[first]->format;
    made.top = height_above(first);
    made.left = 0;
    made.width = room_.width;
    made.lines = break_lines(*of[first], room_, fonts_);
    // Needs the lines to be set already, and `text_top` before `bottom`: text_bottom() reads both.
    made.text_top = below(made.top, sound_length(format.space_before));
    made.bottom = below(made.text_bottom(), sound_length(format.space_after));
    made.first_line = lines_above(first);
    return first + 1;
}

// Extends a range of paragraphs to whole rows, since a change in one cell may change its row's height.
// Includes the row above, since only the last row of a table has a border below it, and the rows whose cells
// are merged with these.
paragraphs flow::whole_rows(const story& of, paragraphs in) {
    if (in.begin > 0 && of[in.begin - 1]->row) in.begin = row_around(of, in.begin - 1).begin;
    in.begin = first_joined(of, in.begin);
    if (in.end > 0 && in.end < of.size() && of[in.end]->row) in.end = row_around(of, in.end).end;
    while (joins_above(of, in.end)) in.end = row_around(of, in.end).end;
    return in;
}

// The story must hold the change already, while the list still has the old entries. With 1 removed
// and 3 added, one entry is reused and two blank ones are inserted, so that indices agree again.
moved_text flow::lay_out_again(const story& of, std::size_t from, std::size_t removed, std::size_t added) {
    const auto place = paragraphs_.begin() + static_cast<std::ptrdiff_t>(from);
    const auto kept = static_cast<std::ptrdiff_t>(std::min(removed, added));
    if (removed > added)
        paragraphs_.erase(place + kept, place + static_cast<std::ptrdiff_t>(removed));
    else
        paragraphs_.insert(place + kept, added - removed, {});

    const auto [first, end] = whole_rows(of, {from, from + added});
    const std::int32_t top = height_above(first);
    for (std::size_t at = first; at < end;) at = lay_out_block(of, at);
    // Nothing follows that could move, so `down` is 0 even if the height has changed. Callers have
    // to look for `the_end` too.
    if (end == paragraphs_.size()) return {{top, the_end}, 0};
    // The entry at `end` still has its old place: an old top of 500 and a new end at 620 give 120.
    const std::int32_t down = height_above(end) - paragraphs_[end].top;
    move_rest(end, down);
    return {{top, height_above(end)}, down};
}

void flow::move_rest(std::size_t first, std::int32_t down) {
    // When there are fewer lines than before, this wraps around, and so does the addition below.
    const std::uint32_t lines = lines_above(first) - paragraphs_[first].first_line;
    // The number of lines can change while the height stays the same, so both must be zero.
    if (down == 0 && lines == 0) return;
    for (std::size_t i = first; i < paragraphs_.size(); ++i) {
        laid_paragraph& each = paragraphs_[i];
        each.top = below(each.top, down);
        each.text_top = below(each.text_top, down);
        each.bottom = below(each.bottom, down);
        each.first_line += lines;
    }
}

// A paragraph whose bottom equals `y` counts as above it. With bottoms at 100 and 250, 100 gives
// paragraph 1, and so does 300. There must be a paragraph, or the last index wraps.
std::size_t flow::paragraph_below(std::int32_t y) const {
    const auto found = std::partition_point(paragraphs_.begin(), paragraphs_.end(),
                                            [&](const laid_paragraph& each) { return each.bottom <= y; });
    return std::min(static_cast<std::size_t>(found - paragraphs_.begin()), paragraphs_.size() - 1);
}

std::size_t flow::first_at(std::int32_t y) const {
    const auto found =
        std::ranges::partition_point(paragraphs_, [&](const laid_paragraph& each) { return each.top < y; });
    return static_cast<std::size_t>(found - paragraphs_.begin());
}

// Compares the ends of the text, as `bottom` is that of the whole row. If a cell begins at
// paragraph 7 and three of its paragraphs end by `y`, the result is 9; if none does, it is 7.
std::size_t flow::last_above(std::int32_t y, const paragraphs& in_cell) const {
    const auto begin = paragraphs_.begin() + static_cast<std::ptrdiff_t>(in_cell.begin);
    const auto found =
        std::partition_point(begin, paragraphs_.begin() + static_cast<std::ptrdiff_t>(in_cell.end),
                             [&](const laid_paragraph& each) { return each.text_bottom() <= y; });
    return in_cell.begin + static_cast<std::size_t>(std::max<std::ptrdiff_t>(found - begin, 1)) - 1;
}

std::size_t flow::paragraph_of_line(std::size_t line) const {
    const auto behind =
        std::partition_point(paragraphs_.begin(), paragraphs_.end(),
                             [&](const laid_paragraph& each) { return each.first_line <= line; });
    return static_cast<std::size_t>(behind - paragraphs_.begin()) - 1;
}

}  // namespace rich_text
