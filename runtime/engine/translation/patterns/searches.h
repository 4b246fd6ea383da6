// Loops that look for a text or a long in an array.
//
//     for i = 1 to UpperBound(names)
//         if names[i] = name then ...
//
// Until it is found such a loop does nothing but count. So its test goes through the items at once: it
// sets the counter to the round that finds it, and goes on behind the comparison there. An item that
// takes a closer look, or is not there, is left to its round. The same goes for conditions joined by `and`,
// of which one is such a comparison, as long as nothing can go wrong in the others. Texts in values of type
// any are found, too.
//
// Numbers that the program names stand for kinds of things rather than for one, and are found too often.
#pragma once

#include "../steps/placesteps.h"

namespace engine {

struct item_search {
    struct array {
        const rt_instruction* ip;  // loads an item of it
        item_kind kind;
        array_source source;
        const ob_array* (*find)(const rt_instruction* ip, frame* at);
        const value_record* (*item)(const rt_instruction* ip, frame* at);
    };
    struct load {
        const rt_instruction* ip;
        step* run;  // its own one
        bool expects_value;
        const value_record* (*find)(const rt_instruction* ip, frame* at);
    };

    std::int32_t counter = 0;            // its place
    bool is_short = false;               // it is an int
    std::optional<std::int32_t> last{};  // round, if the loop names a number; else where the test finds it
    array items{};
    std::vector<array> others{};            // of which the rounds read items, too
    const rt_instruction* field = nullptr;  // of the item, which is an object; null for the item itself
    std::vector<load> loads{};              // of what leads to the arrays and what is wanted
    const rt_instruction* text = nullptr;   // that is wanted; null for a number
    bool may_be_no_text = false;            // but something else in an any, which each round compares
    std::int32_t place = 0;                 // of the number
    // Beside a text, the number is wanted in this field of the same item.
    const rt_instruction* number_field = nullptr;
    // Where the round goes on that finds it: in front of it if there are further conditions.
    const rt_instruction* found = nullptr;
};

// In place of the test; data: the search.
step find_round;
inline const item_search& search_of(const rt_instruction& test) {
    return *static_cast<const item_search*>(test.data);
}

// Finds such loops. Their last instruction jumps back to the test.
void join_searches(rt_translation& code);

}  // namespace engine
