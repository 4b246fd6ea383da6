// Loops that shift items of an array by one place, with which programs put an item in or take one out:
//     for i = count to place step -1
//         lines[i + 1] = lines[i]
//     end for
// In front of the loop, and again at the end of each round, stands a step that does the next rounds at once,
// and leaves the counter as they would. Rounds that are not simple run as usual, and so do errors.
#pragma once

#include <memory>

#include "../steps/placesteps.h"

namespace engine {

struct loop_number {
    enum form : std::uint8_t { none, constant, as_int, as_long };
    form is = none;
    std::int32_t value = 0;  // or a variable: its number in p-code, its place in steps

    bool reads_variable() const { return is >= as_int; }
    bool operator==(const loop_number&) const = default;
};

// An array as the p-code names it.
struct named_array {
    array_source lies_in = array_source::slot;
    std::uint16_t variable = no_index;  // with the array, or the object that has it; none for the own object
    std::uint32_t reference = 0;        // the constant that names the field

    bool operator==(const named_array&) const = default;
};
struct loop_array : named_array {
    rt_instruction named{};  // as steps name it (places.h)
};

struct item_loop {
    loop_array array;
    loop_number counter, limit;
    bool has_bound = false;  // the limit is the array's upper bound, plus `limit`
    bool go_down = false, ends_before_limit = false;
    std::int32_t distance = 0;       // from the counter to the subscript that is assigned to
    std::uint32_t end_of_round = 0;  // where the counter changes
    std::uint8_t failures = 0;       // how often in a row no rounds were done
};

// Returns the loop whose test begins at that word of the p-code. Null when it does more than shift items.
std::shared_ptr<item_loop> read_item_loop(const ob_pcode_blk& code, std::uint32_t at);

// Does the next rounds of the loop in `data`. a: whether the counter is already that of the next round.
step move_items;
// Does nothing. Takes the place of move_items in a loop whose rounds are never simple.
step pass_over_loop;

}  // namespace engine
