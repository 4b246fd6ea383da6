// Loops that only move items of arrays.
//
// Programs take an item out of an array, or put one in, with a counting loop whose body is one assignment
// from item to item:
//     for i = 2 to UpperBound(jobs)
//         rest[i - 1] = jobs[i]
//     end for
//     jobs = rest
// In front of the loop, and again at the end of each round, stands a step that does the next rounds at once,
// as many as are simple, and leaves the counter as they would. What is left goes its usual way, as every
// error does. The assignment of the whole target behind the loop is done, too, if nobody needs the target any
// more: then the items move instead of copies.
#pragma once

#include <optional>

#include "placesteps.h"

namespace engine {

// A number that the p-code reads. Those of arrays are upper bounds.
enum class number_form : std::uint8_t { none, constant, as_int, as_long, bound_of_target, bound_of_source };
inline bool reads_variable(number_form form) {
    return form == number_form::as_int || form == number_form::as_long;
}
enum class array_holder : std::uint8_t { variable, referent, own_field, field };

// In the instruction; the number there is the one that a round passes by.
struct item_loop_form {
    std::int32_t passed_by;
    number_form passed : 3;
    number_form counter : 3;
    number_form limit : 3;
    number_form counted : 3;  // where the target's subscript has a counter of its own
    array_holder target : 2;
    array_holder source : 2;
    bool counts_later : 1;  // behind the assignment, not before it
    bool appends : 1;       // the target's subscript is always the next one
    bool go_down : 1;
    bool ends_before_limit : 1;
    bool is_before_loop : 1;  // the counter is that of the next round
    bool replaces_source : 1;
    std::uint8_t failures;
};
static_assert(sizeof(item_loop_form) == sizeof(std::uint64_t));

// The loop as the p-code has it. Places are numbers of variables.
struct item_loop {
    struct array {
        array_holder holder = array_holder::variable;
        std::uint16_t variable = 0;   // no_index for the routine's own object
        std::uint32_t reference = 0;  // that names the field
        bool operator==(const array&) const = default;
    };
    item_loop_form form{};
    std::int32_t counter = 0, limit = 0, counted = 0;
    array target, source;
    std::int32_t target_distance = 0, source_distance = 0;  // from the counter
    std::uint32_t end_of_round = 0;                         // where the counter changes
    std::uint32_t behind = 0;  // the assignment of the whole target, if the source gets it
};
// Whose test begins at that word. Null for other loops.
std::optional<item_loop> find_item_loop(const ob_pcode_blk& code, std::uint32_t at);

// a: the counter; b: the limit; bits: the form. The two instructions behind name the arrays; their c is the
// distance from the counter, or the place of the target's own. Jumps when the source has got all.
step move_items;
// What it becomes where that is never possible.
step pass_over_loop;

}  // namespace engine
