// A text that is compared with constants, one after the other, finds its way in one step.
//
// Conditions such as `letter >= "a" and letter <= "z"`, and `case`, are comparisons of one variable in a row.
// Where they lead is known beforehand for each text of one letter. Longer ones are looked up when all that
// counts is whether they are equal. What is neither goes through the comparisons.
//
// Two texts may also be compared again while neither can have changed (orders.cpp):
//
//     if name = entry.name then return entry
//     if name < entry.name then
//
// The first comparison could have told all that the second one finds out. So it goes where the last one
// leads.
#pragma once

#include "../translation.h"

namespace engine {

// Jumps when one text has this order to another, or has not.
struct text_jump {
    const rt_instruction* at;
    const rt_instruction *there, *behind;
    std::uint16_t relation;  // the opcode
    bool when;

    bool is_equality() const { return relation == op_eq_string || relation == op_ne_string; }
    const rt_instruction* next(int order) const;
};
// The instruction whose own step that is; nothing for other ones.
std::optional<text_jump> text_jump_at(const rt_instruction* ip, step* run);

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
    // For two texts that are compared again: where the first one is the lesser, where they are equal, and
    // where it is the greater.
    std::array<const rt_instruction*, 3> by_order{};

    bool is_prepared() const { return targets.size() > 1; }
    void prepare();
};

// In place of the first comparison; bits: the selection.
step select_branch;
void join_comparisons(rt_translation& code);
// The same for two texts that are compared again, by the selection's `by_order`.
step branch_by_order;
void join_orders(rt_translation& code);
inline const text_selection& prepared_selection(const rt_instruction& selecting) {
    auto& all = *static_cast<text_selection*>(selecting.data);
    if (!all.is_prepared()) all.prepare();
    return all;
}

}  // namespace engine
