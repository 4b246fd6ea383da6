// How far a line has come. Letters behind a tab stand at its stop in different ways, so their places are only
// known at the next tab.
//
// Everything counts from the edge of the text at which lines begin: the right one when they go from right to
// left.
#pragma once

#include <string_view>

#include "../document/format.h"
#include "lengths.h"

namespace rich_text {

// From one tab to the next, or from the beginning of a line.
struct line_section {
    std::int32_t from = 0;  // where the one before has ended
    tab_stop stop;          // `from` itself where a line begins
    std::int32_t width = 0;
    std::int32_t before_point = -1;  // of a decimal stop; below 0 as long as there was no point

    std::int32_t start() const;
    std::int32_t end() const { return start() + width; }
};

// Where the places behind a number's point begin in a word; npos when it has none. "1,200.50" and "1.200,50"
// are the same.
std::size_t decimal_point(std::u16string_view word);

struct line_edges {
    std::int32_t first, others, end;  // where lines begin, and the last place for letters

    line_edges(const paragraph_format& format, std::int32_t width);
};

inline line_section section_from(std::int32_t begin) { return {.from = begin, .stop = {.place = begin}}; }
line_section after_tab(const paragraph_format& format, const line_edges& edges, std::int32_t from);

}  // namespace rich_text
