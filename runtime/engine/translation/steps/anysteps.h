// Steps for values of type any, whose types are known only at run time.
//
// They do what is frequent, mostly with numbers and texts, and leave the rest to the opcodes' handlers. Steps
// that read any values, such as comparisons, name these by instructions behind them, as texts are named
// (textsteps.h). A step for numbers finds them in slots, with type and flags.
#pragma once

#include "../texts/textsteps.h"
#include "values/assign.h"

namespace engine {

// Copies the value of the any at a to c, with data of its own. b: the group. give_held moves the value
// instead, out of a variable that is not needed any more.
step make_held_whole, give_held;

// Leaves it to the exact loop unless the value at a has the type b, and is no array.
step expect_held;
// Writes the name of the type or class of the value at a to c, as a lasting text (lastingtexts.h).
step name_type;
// Steps that read the number at a, of any type, into c. The plain one writes no type and flags.
struct held_reading {
    step *plain, *complete;
    step* nullable;
};
// Null for types that are neither numbers nor booleans.
const held_reading* find_held_reading(std::uint16_t type);

// Steps that compare two values. `data` must have the step that compares them as texts.
const pair_comparison* find_any_comparison(std::uint16_t opcode);
// Returns the step that computes with two values and writes the result to c. Null for other opcodes.
step* find_any_operation(std::uint16_t opcode);
// Adds b, which is 1 or -1, to the variable at a.
step count_any;

// Does nothing. Stands behind store_any, and tells in a whose field or item was assigned to, which matters
// only if an object was replaced.
step pass;

// Does the work of place_steps::store_any on the record that it has found. Assigns the value that the
// instruction behind names, or the text that c such values are joined to. A single value's place is also in c
// of the instruction that names it.
position put_any(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);
// Does the work of place_steps::store_sum on the record that it has found. c is 2.
position put_sum(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);
// Puts a number, a date or a time into the any that the instruction names. False when nothing has happened.
bool put_number(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
                const value_record& value);
// Does the work of place_steps::store_any_number when writing the record alone is not enough.
position put_number_in_any(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);

// Returns type and flags of a record of type any that holds the value.
inline std::uint32_t word_in_any(const value_record& record, const value_record& value) {
    constexpr std::uint32_t taken = 0xFFFF0000 | value_flag::null | value_flag::detail | value_flag::storage;
    std::uint32_t kept, word;
    std::memcpy(&kept, &record.flags, sizeof kept);
    std::memcpy(&word, &value.flags, sizeof word);
    return (word & taken) | (kept & values::kept_flags) | value_flag::takes_any;
}

inline bool lies_in_record(const value_record& value) {
    return value.kind() != storage_kind::heap && value.kind() != storage_kind::constant && !value.is_array();
}
// Puts a value into an any, unless one of them leads to data or an object. Then nothing has happened.
inline bool put_inline_in_any(value_record& record, const value_record& value) {
    if (record.kind() == storage_kind::heap || !lies_in_record(value) || is_class_type(value.type))
        return false;
    const std::uint32_t word = word_in_any(record, value);
    record.bits = value.bits;
    std::memcpy(&record.flags, &word, sizeof word);
    return true;
}

}  // namespace engine
