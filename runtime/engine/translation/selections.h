// A text that is compared with one constant after the other, as `case` does, finds its branch in one step.
#pragma once

#include "texts.h"

namespace engine {

struct text_selection {
    struct branch {
        const char16_t* text;  // null for an empty place
        std::uint32_t length;
        const rt_instruction* start;
    };
    std::vector<branch> branches;  // by first_place(), and the places behind that
    const rt_instruction* otherwise;
    step* comparison;  // that stood in place of this step

    std::size_t first_place(const texts::text& text) const {
        const std::uint32_t last = text.length ? text.length - 1 : 0;
        return (text.units[0] + text.units[last] * 5u + text.length) & (branches.size() - 1);
    }
};

// In place of the first comparison; bits: a text_selection.
step select_branch;
void join_comparisons(rt_translation& code);

}  // namespace engine
