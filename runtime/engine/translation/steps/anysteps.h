// Steps for values of type any, whose types are known at run time alone.
//
// These steps do what is frequent, mostly with numbers and texts, and leave all else to the handlers. The
// values that a step reads are named by instructions behind it, as texts are (textsteps.h); a number lies in
// a slot, with its type and flags.
#pragma once

#include "../texts/textsteps.h"
#include "values/assign.h"

namespace engine {

// To c: what the any at a holds, with data of its own. b: the group. The second kind takes it from a variable
// that is not needed any more.
step make_held_whole, give_held;

// The value at a has the type b, and is no array.
step expect_held;
// To c: the name of the type or class of the value at a, which lasts.
step name_type;
// The number at a, which may have another type, to c. Plain: without its type and flags.
struct held_reading {
    step *plain, *complete;
    step* nullable;
};
// Null for types that are neither numbers nor booleans.
const held_reading* find_held_reading(std::uint16_t type);

// Two values are compared as two texts are. data: the step for texts.
const pair_comparison* find_any_comparison(std::uint16_t opcode);
// Computes with two values, to c. Null for other opcodes.
step* find_any_operation(std::uint16_t opcode);
// Adds b, which is 1 or -1, to the variable at a.
step count_any;

// Stands behind an instruction that may find nothing to do there.
step pass;

// The rest of place_steps::store_any, once the record is found: c texts are joined there, or it gets the one
// value behind, named in c as well.
position put_any(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);
// That of place_steps::store_sum, whose c is 2.
position put_sum(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);
// Puts a number, a moment, or what lies in its record into the place that the instruction names. False when
// nothing has happened.
bool put_number(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
                const value_record& value);
// The same for place_steps::store_any_number, when more is to be done than to write the record.
position put_number_in_any(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);

// Type and flags of a record of type any that holds the value.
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
// The frequent case: neither leads to anything. False when nothing has happened.
inline bool put_inline_in_any(value_record& record, const value_record& value) {
    if (record.kind() == storage_kind::heap || !lies_in_record(value) || is_class_type(value.type))
        return false;
    const std::uint32_t word = word_in_any(record, value);
    record.bits = value.bits;
    std::memcpy(&record.flags, &word, sizeof word);
    return true;
}

}  // namespace engine
