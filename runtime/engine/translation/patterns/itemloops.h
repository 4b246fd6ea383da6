// Loops that only move items of arrays.
//
// Programs take an item out of an array, or put one in, with a counting loop whose body is an assignment from
// item to item, or one for each of several arrays:
//     for i = 2 to UpperBound(jobs)
//         rest[i - 1] = jobs[i]
//     end for
//     jobs = rest
// In front of the loop, and again at the end of each round, stands a step that does the next rounds at once,
// as many as are simple, and leaves the counter as they would. What is left goes its usual way, as every
// error does. The assignment of the whole target behind the loop is done, too, if nobody needs the target any
// more: then the items move instead of copies.
#pragma once

#include <memory>

#include "codereader.h"

namespace engine {

// What is a variable's number in p-code is its place in steps.
struct loop_number {
    enum form : std::uint8_t { none, constant, as_int, as_long };
    form is = none;
    std::int32_t value = 0;  // or the variable

    bool reads_variable() const { return is >= as_int; }
    bool operator==(const loop_number&) const = default;
};

struct loop_array : named_array {
    rt_instruction named{};  // as steps name it (places.h)
};

struct item_loop {
    struct subscript {
        // The loop's counter and a distance; behind the last item; or a counter of its own, which increases
        // before the assignment or behind it.
        enum form : std::uint8_t { counter, next, counted, counted_later };
        form is = counter;
        bool is_subtracted = false;  // the distance
        loop_number by{};            // the distance, or the counter

        bool is_counted() const { return is >= counted; }
    };
    struct assignment {
        loop_array target, source;
        subscript to, from;
    };
    static constexpr std::size_t most = 4;

    loop_number counter, limit;
    bool has_bound = false;  // the limit is what an array has, and this
    loop_array bounded;
    bool go_down = false, ends_before_limit = false;
    loop_number passed_by;  // by one round, which does nothing
    assignment each[most];
    std::size_t count = 0;
    std::uint32_t end_of_round = 0;  // where the counter changes
    std::uint32_t behind = 0;        // the assignment of the whole target, if the source gets it; else 0
    bool returns = false;            // at once behind that
    std::uint8_t failures = 0;       // in a row
};

// Whose test begins at that word of the p-code. Null for other loops.
std::shared_ptr<item_loop> read_item_loop(const ob_pcode_blk& code, std::uint32_t at);

// data: the loop; a: whether the counter is that of the next round. Jumps when the source has got all.
step move_items;
// What it becomes where that is never possible.
step pass_over_loop;

}  // namespace engine
