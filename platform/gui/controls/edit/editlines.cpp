/*
 * Breaks a text that the caller keeps into lines and holds the table of where they begin and how
 * wide they are. A new shape measures the whole text, while a reported change measures only the
 * paragraphs around it and shifts the lines behind them. Lookups by position search this table, so
 * a change of the text has to be reported before the next lookup. The greatest width is worked out
 * on demand and forgotten when a change may have made it smaller.
 */
#include "gui/controls/edit/editlines.h"

#include <algorithm>

namespace gui {

namespace {

int widest_of(std::span<const draw::text_line> lines) {
    return lines.empty() ? 0 : std::ranges::max(lines, {}, &draw::text_line::width).width;
}

}  // namespace

// Leaves out options.stops, as set_shape fills it from the shape's own stops, and those are
// compared.
bool edit_lines::shape::operator==(const shape& other) const {
    const draw::text_options &a = options, &b = other.options;
    return font == other.font && width == other.width && stops == other.stops && a.wrap == b.wrap &&
           a.single == b.single && a.right_to_left == b.right_to_left && a.tab == b.tab;
}

bool edit_lines::set_shape(shape its_shape, std::u16string_view text) {
    if (shape_ == its_shape) return false;
    shape_ = std::move(its_shape);
    shape_.options.stops = shape_.stops;
    rebuild(text);
    return true;
}

std::vector<draw::text_line> edit_lines::measure(std::u16string_view text) const {
    return draw::break_lines(*shape_.font, text, shape_.options, shape_.width);
}

void edit_lines::rebuild(std::u16string_view text) {
    if (shape_.font) lines_ = measure(text);
    widest_ = unknown;
}

std::size_t edit_lines::at(std::size_t position) const {
    const auto after =
        std::upper_bound(lines_.begin(), lines_.end(), position,
                         [](std::size_t p, const draw::text_line& line) { return p < line.begin; });
    return static_cast<std::size_t>(after - lines_.begin()) - 1;
}

// A line end in the text leaves a gap between two lines, a wrap leaves none: a line at 0 with
// length 5 was wrapped if the next begins at 5, but not if it begins at 7 behind a CR and LF.
bool edit_lines::wraps(std::size_t line) const {
    return line + 1 < lines_.size() && lines_[line].begin + lines_[line].length == lines_[line + 1].begin;
}

int edit_lines::widest() const {
    if (widest_ == unknown) widest_ = widest_of(lines_);
    return widest_;
}

void edit_lines::replaced(std::u16string_view text, std::size_t place, std::size_t removed,
                          std::size_t inserted) {
    if (!shape_.font) return;
    // A CR before the change and an LF behind it may have become one line end.
    std::size_t first = at(place ? place - 1 : 0), last = at(place + removed);
    while (first && wraps(first - 1)) --first;
    while (wraps(last)) ++last;
    // `change` is unsigned and wraps round when more is removed than inserted; adding it still
    // comes out right. With 5 removed and 2 inserted, a line at 20 moves to 17.
    const std::size_t next = last + 1, begin = lines_[first].begin, change = inserted - removed;
    const bool to_end = next == lines_.size();
    const std::size_t end = to_end ? text.size() : lines_[next].begin + change;

    std::vector<draw::text_line> fresh = measure(text.substr(begin, end - begin));
    if (!to_end) fresh.pop_back();  // the empty line behind the last line end
    for (draw::text_line& line : fresh) line.begin += begin;
    const int added = widest_of(fresh);
    // The known maximum holds if no replaced line was the widest, or if a new one is at least as
    // wide. Otherwise the widest line may be lost, and widest() has to search again.
    if (widest_of(std::span(lines_).subspan(first, next - first)) < widest_ || added >= widest_)
        widest_ = widest_ == unknown ? unknown : std::max(widest_, added);
    else
        widest_ = unknown;
    for (std::size_t line = next; line < lines_.size(); ++line) lines_[line].begin += change;
    const std::size_t common = std::min(fresh.size(), next - first);
    std::copy_n(fresh.begin(), common, lines_.begin() + static_cast<std::ptrdiff_t>(first));
    const auto behind = lines_.begin() + static_cast<std::ptrdiff_t>(first + common);
    if (common < fresh.size())
        lines_.insert(behind, fresh.begin() + static_cast<std::ptrdiff_t>(common), fresh.end());
    else
        lines_.erase(behind, lines_.begin() + static_cast<std::ptrdiff_t>(next));
}

}  // namespace gui
