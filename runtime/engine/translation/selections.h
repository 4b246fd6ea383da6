// A text that is compared with constants, one after the other, finds its way in one step.
//
// Conditions such as `letter >= "a" and letter <= "z"`, and `case`, are comparisons of one variable in a row.
// Where they lead is known beforehand for each text of one letter. Longer ones are looked up when all that
// counts is whether they are equal. What is neither goes through the comparisons.
#pragma once

#include "translation.h"

namespace engine {

struct text_selection {
    static constexpr std::size_t letter_count = 0x80;
    struct branch {
        const char16_t* text;  // null for an empty place
        std::uint32_t length;
        const rt_instruction* start;
    };

    const rt_instruction* first;
    step* comparison;  // that stood there
    // It is prepared once that pays. Until then all is left to the comparisons.
    std::uint32_t uses = 0;
    // One of the targets for the empty text and each letter, and then for each longer text that begins so.
    // The first target is null: such texts go through the comparisons.
    std::array<std::uint8_t, 2 * letter_count> by_letter{};
    std::vector<const rt_instruction*> targets{nullptr};
    std::vector<branch> branches;  // of longer texts, by place_of(), and the places behind that
    const rt_instruction* otherwise = nullptr;

    bool is_prepared() const { return targets.size() > 1; }
    void prepare();
};

// In place of the first comparison; bits: the selection.
step select_branch;
void join_comparisons(rt_translation& code);
inline const text_selection& prepared_selection(const rt_instruction& selecting) {
    auto& all = *static_cast<text_selection*>(selecting.data);
    if (!all.is_prepared()) all.prepare();
    return all;
}

}  // namespace engine
