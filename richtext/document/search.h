// Finding text. A line end counts as a blank, and what is found stands in one paragraph.
#pragma once

#include <optional>

#include "contents.h"

namespace rich_text {

struct search {
    std::u16string text;
    bool backwards = false, matches_case = false, whole_words = false;
};

// The nearest one behind `from`, or before it when it goes backwards. Nothing when there is none.
std::optional<range> find(const story& in, const search& what, place from);

}  // namespace rich_text
