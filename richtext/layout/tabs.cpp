/*
 * Finds where the sections of a line between tabs begin. line_edges turns the indents into the
 * limits of the lines, after_tab() picks the stop for the next section, and start() places the
 * section once its width is known.
 */
#include "tabs.h"

#include <algorithm>

namespace rich_text {

namespace {

constexpr std::int32_t usual_distance = units_per_inch / 2;

}  // namespace

std::int32_t line_section::start() const {
    std::int32_t before = 0;
    switch (stop.is) {
        case tab_stop::kind::left: return stop.place;
        case tab_stop::kind::centre: before = width / 2; break;
        case tab_stop::kind::right: before = width; break;
        case tab_stop::kind::decimal: before = before_point >= 0 ? before_point : width; break;
    }
    // Text too wide for its stop begins at the end of the section before, so the two don't
    // overlap. With `from` 1000 and a centred stop at 3000, a width of 1000 begins at 2500, one of
    // 6000 at 1000.
    return std::max(stop.place - before, from);
}

line_edges::line_edges(const paragraph_format& format, std::int32_t width) {
    const std::int32_t left = sound_length(format.left_indent), right = sound_length(format.right_indent);
    others = std::max(format.right_to_left ? right : left, 0);
    first = std::max(others + sound_length(format.first_indent), 0);
    // Leaves at least one point of width behind the later beginning, however large the indents
    // are.
    end = std::max(width - (format.right_to_left ? left : right), std::max(first, others) + units_per_point);
}

std::size_t decimal_point(std::u16string_view word) {
    // Searches from the end, so "1,200.50" gives 5 and not 1. A sign without a digit behind it, as
    // in "12.", doesn't count.
    for (std::size_t at = word.size(); at > 1; --at) {
        const bool is_digit = word[at - 1] >= u'0' && word[at - 1] <= u'9';
        if (is_digit && (word[at - 2] == u'.' || word[at - 2] == u',')) return at - 2;
    }
    return word.npos;
}

// The indent of further lines is a tab stop, too, as lists need it.
line_section after_tab(const paragraph_format& format, const line_edges& edges, std::int32_t from) {
    // Takes the first stop that fits, which is the nearest only if the stops are in order of
    // place.
    const auto own = std::find_if(format.tabs.begin(), format.tabs.end(), [&](const tab_stop& stop) {
        return stop.place > from && stop.place == sound_length(stop.place);
    });
    if (edges.others > from && (own == format.tabs.end() || own->place > edges.others))
        return {.from = from, .stop = {.place = edges.others}};
    if (own != format.tabs.end()) return {.from = from, .stop = *own};
    // Goes to the next multiple of the usual distance; from a multiple itself, it goes on to the
    // one after.
    return {.from = from, .stop = {.place = below(from / usual_distance * usual_distance, usual_distance)}};
}

}  // namespace rich_text
