// Loops that only move items of arrays.
//
// Programs take an item out of an array, or put one in, with a counting loop whose body is an assignment from
// item to item, or one for each of several arrays:
//     for i = 2 to UpperBound(jobs)
//         rest[i - 1] = jobs[i]
//     end for
//     jobs = rest
// In front of the loop, and again at the end of each round, stands a step that does the next rounds at once,
// as many as are simple, and leaves the counter as they would. The other rounds run as usual, and so do
// errors. If the target isn't needed behind `jobs = rest`, the step does that, too, by moving the items.
#pragma once

#include <memory>

#include "codereader.h"

namespace engine {

struct loop_number {
    enum form : std::uint8_t { none, constant, as_int, as_long };
    form is = none;
    std::int32_t value = 0;  // or a variable: its number in p-code, its place in steps

    bool reads_variable() const { return is >= as_int; }
    bool operator==(const loop_number&) const = default;
};

struct loop_array : named_array {
    rt_instruction named{};  // as steps name it (places.h)
};

struct item_loop {
    struct subscript {
        // counter: the loop's counter, and a distance. next: behind the last item. The others: a counter of
        // the target's own, which increases before or after the assignment.
        enum form : std::uint8_t { counter, next, counted, counted_later };
        form is = counter;
        bool is_subtracted = false;  // the distance is subtracted
        loop_number by{};            // the distance, or the own counter

        bool is_counted() const { return is >= counted; }
    };
    struct assignment {
        loop_array target, source;
        subscript to, from;
    };
    static constexpr std::size_t most = 4;

    loop_number counter, limit;
    bool has_bound = false;  // the limit is the upper bound of `bounded`, plus `limit`
    loop_array bounded;
    bool go_down = false, ends_before_limit = false;
    loop_number passed_by;  // the round with this counter does nothing
    assignment each[most];
    std::size_t count = 0;
    std::uint32_t end_of_round = 0;  // where the counter changes
    std::uint32_t behind = 0;   // word behind the assignment `source = target` that follows the loop; 0: none
    bool returns = false;       // the routine returns at once behind that assignment
    std::uint8_t failures = 0;  // how often in a row no rounds were done
};

// Returns the loop whose test begins at that word of the p-code. Null when it does more than move items.
std::shared_ptr<item_loop> read_item_loop(const ob_pcode_blk& code, std::uint32_t at);

// Does the next rounds of the loop in `data`. a: whether the counter is already that of the next round. Jumps
// when the assignment behind the loop is done, too.
step move_items;
// Does nothing. Takes the place of move_items in a loop whose rounds are never simple.
step pass_over_loop;

}  // namespace engine
