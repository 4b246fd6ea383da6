// Two structures, objects or texts in an array that change places, as programs do that sort:
//     kept = list[i]
//     list[i] = list[k]
//     list[k] = kept
// In front stands a step that does all three at once. Structures exchange what is in their fields, and the
// first one is copied only if somebody reads it later; texts that somebody reads later, and whatever is rare,
// are left to the assignments.
#pragma once

#include <optional>

#include "codereader.h"

namespace engine {

// As the p-code has it. Places are numbers of variables.
struct item_exchange {
    struct subscript {
        std::uint16_t variable = no_index;  // none for a constant
        bool is_int = false;
        std::uint32_t distance = 0;  // from the variable, which may wrap

        bool operator==(const subscript&) const = default;
    };
    named_array list;
    subscript first, second;
    std::uint16_t kept;
    std::uint32_t behind;
};
// That begins at the word. Null for all others.
std::optional<item_exchange> find_item_exchange(const ob_pcode_blk& code, std::uint32_t at);

// a, b: the array (places.h). An instruction for each subscript follows: a, the variable, or 0; b, whether it
// is an int; c, the distance. The last one's a is the variable that keeps the first item, and b whether
// anybody reads that. Jumps when all is done.
step* find_exchange(array_source from);

}  // namespace engine
