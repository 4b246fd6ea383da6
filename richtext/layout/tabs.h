// Tab stops in a line. Text behind a tab may be centred or end at its stop, so its position is known only at
// the next tab.
//
// Positions count from the edge where lines begin: the right one for text from right to left.
#pragma once

#include <string_view>

#include "../document/format.h"
#include "lengths.h"

namespace rich_text {

// The part of a line between two tabs, or before the first.
struct line_section {
    std::int32_t from = 0;  // the end of the section before
    tab_stop stop;          // where the tab before the section leads; at the beginning of a line: `from`
    std::int32_t width = 0;
    std::int32_t before_point = -1;  // the width before the decimal point; negative: none yet

    std::int32_t start() const;
    std::int32_t end() const { return start() + width; }
};

// Returns the position of a number's decimal point, "1,200.50" or "1.200,50"; npos when there is none.
std::size_t decimal_point(std::u16string_view word);

struct line_edges {
    std::int32_t first, others, end;  // beginnings of the first and other lines, and the end for letters

    line_edges(const paragraph_format& format, std::int32_t width);
};

inline line_section section_from(std::int32_t begin) { return {.from = begin, .stop = {.place = begin}}; }
line_section after_tab(const paragraph_format& format, const line_edges& edges, std::int32_t from);

}  // namespace rich_text
