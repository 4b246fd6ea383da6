// Text search. A line end matches a blank; a match lies within one paragraph.
#pragma once

#include <optional>

#include "contents.h"

namespace rich_text {

struct search {
    std::u16string text;
    bool backwards = false, matches_case = false, whole_words = false;
};

// Returns the nearest match after `from`, or before it when searching backwards.
std::optional<range> find(const story& in, const search& what, place from);

}  // namespace rich_text
