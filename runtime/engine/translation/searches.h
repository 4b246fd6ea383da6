// Loops that look for a text in an array.
//
//     for i = 1 to UpperBound(names)
//         if names[i] = name then ...
//
// Until the text is found such a loop does nothing but count. So its test goes through the items at once: it
// sets the counter to the round that finds the text, and goes on behind the comparison there. An item that
// takes a closer look, or is not there, is left to its round.
#pragma once

#include "placesteps.h"

namespace engine {

struct text_search {
    using array_finder = const ob_array*(const rt_instruction* ip, frame* at);
    using record_finder = const value_record*(const rt_instruction* ip, frame* at);
    struct load {
        const rt_instruction* ip;
        step* run;  // its own one
        record_finder* find;
    };

    std::int32_t counter = 0;              // its place
    bool is_short = false;                 // it is an int
    std::optional<std::int32_t> last{};    // round, if the loop names a number; else where the test finds it
    const rt_instruction* item = nullptr;  // loads it
    item_kind kind = item_kind::unbounded;
    array_source source = array_source::slot;
    array_finder* array = nullptr;
    const rt_instruction* field = nullptr;  // of the item, which is an object; null for the item itself
    std::vector<load> loads{};              // of what leads to the array and the wanted text
    const rt_instruction* wanted = nullptr;
    const rt_instruction* found = nullptr;  // where the round goes on that finds the text
};

// In place of the test; data: the search.
step find_round;
inline const text_search& search_of(const rt_instruction& test) {
    return *static_cast<const text_search*>(test.data);
}

// Finds such loops. Their last instruction jumps back to the test.
void join_searches(rt_translation& code);

}  // namespace engine
