#include "draw/text.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <string>
#include <utility>

#include "draw/shaping.h"
#include "draw/textpieces.h"
#include "shr/textbreaks.h"

namespace draw {

namespace {

constexpr std::size_t nowhere = std::u16string_view::npos;
constexpr std::u16string_view dots = u"\u2026";

// The text as it is shown: without ampersands that mark a letter, and in a single line without line ends.
struct shown_text {
    std::u16string_view text;
    std::size_t marked = nowhere;
    std::u16string changed;

    shown_text(std::u16string_view source, const text_options& options) : text(source) {
        const bool marks = options.marks != ampersands::plain && source.find(u'&') != nowhere;
        const bool ends = options.single && source.find_first_of(u"\r\n") != nowhere;
        if (!marks && !ends) return;
        for (std::size_t i = 0; i < source.size(); ++i) {
            if (marks && source[i] == u'&') {
                if (++i == source.size()) break;
                if (source[i] != u'&' && marked == nowhere) marked = changed.size();
            }
            if (ends && (source[i] == u'\r' || source[i] == u'\n')) {
                if (source[i] == u'\r' && i + 1 < source.size() && source[i + 1] == u'\n') ++i;
                changed += u' ';
            } else {
                changed += source[i];
            }
        }
        text = changed;
        if (options.marks != ampersands::underlined) marked = nowhere;
    }
    shown_text(const shown_text&) = delete;
};

int width_of(const font& with, std::u16string_view text, const text_options& options) {
    return options.right_to_left ? shape(scaled_font::of(with), text, true)->width : with.width(text);
}

int next_stop(const font& with, int x, const text_options& options) {
    for (const int stop : options.stops)
        if (stop > x) return stop;
    const int distance = options.tab > 0 ? options.tab : 8 * with.average_width();
    return (x / distance + 1) * distance;
}

// Returns where a text that begins at x ends, with its tabs.
int end_of(const font& with, int x, std::u16string_view text, const text_options& options) {
    for (std::size_t tab; (tab = text.find(u'\t')) != nowhere; text.remove_prefix(tab + 1))
        x = next_stop(with, x + width_of(with, text.substr(0, tab), options), options);
    return x + width_of(with, text, options);
}

thread_local shr::text_breaks line_ends(UBRK_LINE);

// Finds where lines of a paragraph may end. Most scripts separate words by spaces; ICU knows the others. Each
// thread has only one of ICU's iterators, so an object is valid until the thread makes the next one.
class break_places {
  public:
    explicit break_places(std::u16string_view text) : text_(text) {
        if (std::ranges::any_of(text, [](char16_t unit) { return unit >= 0x0E00; }))
            found_ = line_ends.in(text);
    }

    std::size_t after(std::size_t place) const {
        if (found_) {
            const std::int32_t next = ICU(ubrk_following)(found_, static_cast<std::int32_t>(place));
            return next == UBRK_DONE ? text_.size() : static_cast<std::size_t>(next);
        }
        const std::size_t space = text_.find_first_of(u" \t", place);
        return space == nowhere ? text_.size()
                                : std::min(text_.find_first_not_of(u" \t", space), text_.size());
    }

  private:
    std::u16string_view text_;
    UBreakIterator* found_ = nullptr;  // null when ICU isn't needed
};

std::u16string_view without_spaces(std::u16string_view text) {
    const std::size_t last = text.find_last_not_of(u" \t");
    return text.substr(0, last == nowhere ? 0 : last + 1);
}

// How much of a very long word is measured at first; this is doubled until the line is full.
constexpr std::size_t first_look = 128;

// Returns where a word that begins at x ends; nothing when that is beyond the width.
std::optional<int> end_within(const font& with, int x, std::u16string_view word, const text_options& options,
                              int width) {
    for (std::size_t looked = first_look; looked < word.size(); looked *= 2)
        if (end_of(with, x, word.substr(0, looked), options) > width) return std::nullopt;
    const int end = end_of(with, x, word, options);
    return end <= width ? std::optional(end) : std::nullopt;
}

// Returns how many units fit into the width, but at least one letter.
std::size_t fitting_in(const font& with, std::u16string_view text, int width, const text_options& options) {
    std::size_t fits = next_letter(text, 0);
    int x = 0;
    if (!options.right_to_left && scaled_font::of(with).plain_width(text) >= 0) {
        for (std::size_t at = 0, next; at < text.size(); at = next) {
            next = next_letter(text, at);
            x += with.width(text.substr(at, next - at));
            if (x > width) break;
            fits = std::max(fits, next);
        }
        return fits;
    }
    std::vector<letter_group> groups = shape(scaled_font::of(with), text, options.right_to_left)->groups;
    std::sort(groups.begin(), groups.end(), [](const auto& a, const auto& b) { return a.begin < b.begin; });
    for (const letter_group& group : groups) {
        x += group.right - group.left;
        if (x > width) break;
        fits = std::max(fits, group.end);
    }
    return fits;
}

std::size_t fitting(const font& with, std::u16string_view text, int width, const text_options& options) {
    std::size_t looked = first_look, fits = 0;
    while ((fits = fitting_in(with, text.substr(0, looked), width, options)) == looked) looked *= 2;
    return fits;
}

void wrap(const font& with, std::u16string_view text, std::size_t begin, const text_options& options,
          int width, std::vector<text_line>& lines) {
    const break_places places(text);
    std::size_t start = 0, end = 0, next = 0;
    int x = 0, line_width = 0;
    const auto finish = [&] {
        lines.push_back({begin + start, end - start, line_width});
        start = end;
        x = line_width = 0;
    };
    while (end < text.size()) {
        if (end == next) next = places.after(end);
        const std::u16string_view word = text.substr(end, next - end);
        if (const auto word_end = end_within(with, x, without_spaces(word), options, width)) {
            x = end_of(with, x, word, options);
            line_width = std::max(line_width, *word_end);
            end = next;
        } else if (end > start) {
            finish();
        } else {
            // The word is too long even for a line of its own.
            end += fitting(with, word, width, options);
            line_width = end_of(with, 0, text.substr(start, end - start), options);
            finish();
        }
    }
    if (end > start || text.empty()) finish();
}

std::u16string shortened(const font& with, std::u16string_view line, int width, const text_options& options) {
    std::u16string_view tail;
    if (options.too_long == shorten::path)
        if (const std::size_t slash = line.find_last_of(u"/\\"); slash != nowhere && slash > 0)
            tail = line.substr(slash);
    const int rest = width - with.width(dots) - width_of(with, tail, options);
    const std::u16string_view head = line.substr(0, line.size() - tail.size());
    std::u16string result;
    if (rest > 0)
        if (const std::size_t fits = fitting(with, head, rest, options);
            with.width(head.substr(0, fits)) <= rest)
            result = without_spaces(head.substr(0, fits));
    result += dots;
    result += tail;
    return result;
}

void lay_out_line(std::u16string_view text, point at, std::size_t marked, const font& with,
                  const text_options& options, const std::function<void(const text_piece&)>& use) {
    int x = 0;
    while (true) {
        const std::size_t tab = text.find(u'\t');
        text_piece piece{text.substr(0, tab), {at.x + x, at.y}};
        if (marked < piece.text.size()) {
            piece.marked_left = caret_at(with, piece.text, marked, options);
            piece.marked_right = caret_at(with, piece.text, next_letter(piece.text, marked), options);
            if (piece.marked_left > piece.marked_right) std::swap(piece.marked_left, piece.marked_right);
        }
        if (!piece.text.empty()) use(piece);
        if (tab == nowhere) return;
        x = next_stop(with, x + width_of(with, piece.text, options), options);
        text.remove_prefix(tab + 1);
        marked = marked == nowhere || marked <= tab ? nowhere : marked - tab - 1;
    }
}

int left_of(const rectangle& area, int width, align across) {
    if (across == align::left) return area.left;
    return across == align::right ? area.right - width : area.left + (area.width() - width) / 2;
}

}  // namespace

std::vector<text_line> break_lines(const font& with, std::u16string_view text, const text_options& options,
                                   int width) {
    std::vector<text_line> lines;
    std::size_t begin = 0;
    while (true) {
        const std::size_t end = options.single ? nowhere : text.find_first_of(u"\r\n", begin);
        const std::u16string_view line = text.substr(begin, end == nowhere ? nowhere : end - begin);
        const int natural = end_of(with, 0, without_spaces(line), options);
        if (options.wrap && width > 0 && natural > width)
            wrap(with, line, begin, options, width, lines);
        else
            lines.push_back({begin, line.size(), natural});
        if (end == nowhere) return lines;
        begin = end + (text.substr(end, 2) == u"\r\n" ? 2 : 1);
    }
}

size measure(const font& with, std::u16string_view source, const text_options& options, int width) {
    const shown_text shown(source, options);
    size room;
    for (const text_line& line : break_lines(with, shown.text, options, width)) {
        // Without wrapping, spaces at the end count as well.
        const int whole =
            options.wrap ? line.width : end_of(with, 0, shown.text.substr(line.begin, line.length), options);
        room.width = std::max(room.width, whole);
        room.height += with.height();
    }
    return room;
}

void lay_out(const rectangle& area, std::u16string_view source, const font& with, const text_options& options,
             const std::function<void(const text_piece&)>& use) {
    const shown_text shown(source, options);
    std::vector<text_line> lines = break_lines(with, shown.text, options, area.width());
    const int height = static_cast<int>(lines.size()) * with.height();
    int y = area.top;
    if (options.down == level::bottom) y = area.bottom - height;
    if (options.down == level::middle) y += (area.height() - height) / 2;
    const auto last_shown = [&](const text_line& line) {
        return &line != &lines.back() && y + with.height() + with.ascent() > area.bottom;
    };
    for (const text_line& line : lines) {
        std::u16string_view text = shown.text.substr(line.begin, line.length);
        int width = line.width;
        std::u16string cut;
        const bool ends_here = options.too_long != shorten::no && options.wrap && last_shown(line);
        if (ends_here) {
            text = shown.text.substr(line.begin);
            text = text.substr(0, text.find_first_of(u"\r\n"));
            width = end_of(with, 0, text, options);
        }
        if (options.too_long != shorten::no && (width > area.width() || ends_here)) {
            if (width + with.width(dots) <= area.width())
                cut = std::u16string(without_spaces(text)).append(dots);
            else
                cut = shortened(with, text, area.width(), options);
            text = cut;
            width = end_of(with, 0, text, options);
        }
        const std::size_t marked = shown.marked >= line.begin && shown.marked < line.begin + line.length
                                       ? shown.marked - line.begin
                                       : nowhere;
        lay_out_line(text, {left_of(area, width, options.across), y}, marked, with, options, use);
        y += with.height();
        if (ends_here || (y >= area.bottom && !options.beyond)) return;
    }
}

namespace {

const letter_group* group_of(const shaped_line& line, std::size_t position) {
    for (const letter_group& group : line.groups)
        if (position >= group.begin && position < group.end) return &group;
    return nullptr;
}

// Returns the caret's place in a group: its width is divided evenly among its units.
int inside(const letter_group& group, std::size_t position) {
    const int width = group.right - group.left;
    const int share = static_cast<int>(width * (position - group.begin) / (group.end - group.begin));
    return group.backwards ? group.right - share : group.left + share;
}

bool is_plain(const font& with, std::u16string_view line, const text_options& options) {
    return !options.right_to_left && scaled_font::of(with).plain_width(line) >= 0;
}

}  // namespace

int caret_at(const font& with, std::u16string_view line, std::size_t position, const text_options& options) {
    position = std::min(position, line.size());
    if (line.find(u'\t') != nowhere || is_plain(with, line, options))
        return end_of(with, 0, line.substr(0, position), options);
    const auto shaped = shape(scaled_font::of(with), line, options.right_to_left);
    if (const letter_group* const group = group_of(*shaped, position)) return inside(*group, position);
    const letter_group* const last = position > 0 ? group_of(*shaped, position - 1) : nullptr;
    return last ? inside(*last, position) : 0;
}

std::size_t position_at(const font& with, std::u16string_view line, int x, const text_options& options,
                        nearest wanted) {
    std::size_t found = 0;
    int distance = std::numeric_limits<int>::max();
    const auto consider = [&](std::size_t position, int away) {
        if (away >= distance) return;
        distance = away;
        found = position;
    };
    const auto consider_letter = [&](std::size_t begin, int from, std::size_t end, int to) {
        if (wanted == nearest::letter)
            return consider(begin, std::max({0, std::min(from, to) - x, x + 1 - std::max(from, to)}));
        consider(begin, std::abs(from - x));
        consider(end, std::abs(to - x));
    };
    if (line.find(u'\t') != nowhere || is_plain(with, line, options)) {
        int caret = 0;
        for (std::size_t at = 0, next; at < line.size() && caret <= x; at = next) {
            next = next_letter(line, at);
            const int from = std::exchange(caret, end_of(with, caret, line.substr(at, next - at), options));
            consider_letter(at, from, next, caret);
        }
        return found;
    }
    const auto shaped = shape(scaled_font::of(with), line, options.right_to_left);
    for (const letter_group& group : shaped->groups)
        for (std::size_t at = group.begin, next; at < group.end; at = next) {
            next = std::min(next_letter(line, at), group.end);
            consider_letter(at, inside(group, at), next, inside(group, next));
        }
    return found;
}

std::vector<text_span> spans_of(const font& with, std::u16string_view line, std::size_t begin,
                                std::size_t end, const text_options& options) {
    end = std::min(end, line.size());
    if (begin >= end) return {};
    if (line.find(u'\t') != nowhere || is_plain(with, line, options))
        return {{caret_at(with, line, begin, options), caret_at(with, line, end, options)}};
    std::vector<text_span> spans;
    const auto shaped = shape(scaled_font::of(with), line, options.right_to_left);
    for (const letter_group& group : shaped->groups) {
        if (group.end <= begin || group.begin >= end) continue;
        const int one = inside(group, std::max(begin, group.begin)),
                  other = inside(group, std::min(end, group.end));
        const text_span span{std::min(one, other), std::max(one, other)};
        if (!spans.empty() && spans.back().right == span.left)
            spans.back().right = span.right;
        else
            spans.push_back(span);
    }
    return spans;
}

namespace {

// Whether a letter never joins its neighbours. CR and LF do.
constexpr bool stands_alone(char16_t unit) { return unit < 0x300 && unit != u'\r' && unit != u'\n'; }

thread_local shr::text_breaks letters(UBRK_CHARACTER);

}  // namespace

std::size_t next_letter(std::u16string_view text, std::size_t position) {
    if (position + 1 >= text.size()) return text.size();
    if (stands_alone(text[position]) && stands_alone(text[position + 1])) return position + 1;
    // Looks at 64 units only, since a text may have megabytes and hardly any letter is longer.
    const std::u16string_view near = text.substr(position, 64);
    UBreakIterator* const places = letters.in(near);
    const std::int32_t next = places ? ICU(ubrk_following)(places, 0) : 1;
    return position + (next == UBRK_DONE ? near.size() : static_cast<std::size_t>(next));
}

std::size_t previous_letter(std::u16string_view text, std::size_t position) {
    position = std::min(position, text.size());
    if (position <= 1) return 0;
    if (stands_alone(text[position - 1]) && stands_alone(text[position - 2])) return position - 1;
    const std::size_t from = position > 64 ? position - 64 : 0;
    const std::u16string_view near = text.substr(from, position - from);
    UBreakIterator* const places = letters.in(near);
    const std::int32_t previous = places ? ICU(ubrk_preceding)(places, static_cast<std::int32_t>(near.size()))
                                         : static_cast<std::int32_t>(near.size()) - 1;
    return from + (previous == UBRK_DONE ? 0 : static_cast<std::size_t>(previous));
}

}  // namespace draw
