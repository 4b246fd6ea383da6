#include "flow.h"

#include <algorithm>

namespace rich_text {

std::size_t line_of(const laid_paragraph& in, std::size_t unit) {
    const auto behind =
        std::upper_bound(in.lines.begin(), in.lines.end(), unit,
                         [](std::size_t at, const text_line& line) { return at < line.begin; });
    return static_cast<std::size_t>(behind - in.lines.begin()) - 1;
}

void flow::lay_out(const story& of, const text_room& in) {
    room_ = in;
    paragraphs_.clear();
    lay_out_again(of, 0, 0, of.size());
}

void flow::lay_out_paragraph(const paragraph& of, laid_paragraph& to) {
    to.lines = break_lines(of, {to.width, room_.height}, fonts_);
}

// A paragraph, or all of a row. Answers where the next one begins.
std::size_t flow::lay_out_block(const story& of, std::size_t first) {
    laid_paragraph& made = paragraphs_[first];
    const paragraph_format& format = of[first]->format;
    made.top = height_above(first);
    made.left = 0;
    made.width = room_.width;
    lay_out_paragraph(*of[first], made);
    made.text_top = below(made.top, sound_length(format.space_before));
    made.bottom = below(made.text_bottom(), sound_length(format.space_after));
    made.first_line = lines_above(first);
    return first + 1;
}

moved_text flow::lay_out_again(const story& of, std::size_t from, std::size_t removed, std::size_t added) {
    const auto place = paragraphs_.begin() + static_cast<std::ptrdiff_t>(from);
    const std::size_t kept = std::min(removed, added);
    if (removed > kept)
        paragraphs_.erase(place + static_cast<std::ptrdiff_t>(kept),
                          place + static_cast<std::ptrdiff_t>(removed));
    else
        paragraphs_.insert(place + static_cast<std::ptrdiff_t>(kept), added - kept, {});

    // A row is as high as its highest cell.
    std::size_t to = from + added;
    const auto share_row = [&](std::size_t a, std::size_t b) {
        return of[a]->row && of[a]->row == of[b]->row;
    };
    while (from > 0 && from < of.size() && share_row(from - 1, from)) --from;
    while (to > 0 && to < of.size() && share_row(to - 1, to)) ++to;

    const std::int32_t top = height_above(from);
    for (std::size_t at = from; at < to;) at = lay_out_block(of, at);
    if (to == paragraphs_.size()) return {{top, the_end}, 0};
    const std::int32_t down = height_above(to) - paragraphs_[to].top;
    move_rest(to, down);
    return {{top, height_above(to)}, down};
}

void flow::move_rest(std::size_t first, std::int32_t down) {
    const std::uint32_t lines = lines_above(first) - paragraphs_[first].first_line;  // may go below 0
    if (down == 0 && lines == 0) return;
    for (std::size_t i = first; i < paragraphs_.size(); ++i) {
        laid_paragraph& each = paragraphs_[i];
        each.top = below(each.top, down);
        each.text_top = below(each.text_top, down);
        each.bottom = below(each.bottom, down);
        each.first_line += lines;
    }
}

std::size_t flow::paragraph_below(std::int32_t y) const {
    const auto found = std::partition_point(paragraphs_.begin(), paragraphs_.end(),
                                            [&](const laid_paragraph& each) { return each.bottom <= y; });
    return std::min(static_cast<std::size_t>(found - paragraphs_.begin()), paragraphs_.size() - 1);
}

std::size_t flow::paragraph_of_line(std::size_t line) const {
    const auto behind =
        std::partition_point(paragraphs_.begin(), paragraphs_.end(),
                             [&](const laid_paragraph& each) { return each.first_line <= line; });
    return static_cast<std::size_t>(behind - paragraphs_.begin()) - 1;
}

}  // namespace rich_text
