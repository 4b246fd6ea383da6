// Steps for dates, times and datetimes, together called moments. A step names those that it reads by
// instructions behind it, as texts are named (textsteps.h).
#pragma once

#include "../texts/textsteps.h"

namespace engine {

constexpr bool is_moment(std::uint16_t type) {
    return type == type_date || type == type_time || type == type_datetime;
}

// Copies a moment to the operand at a, which owns the copy. c: the type.
step copy_moment;
// Do the work of place_steps::store_moment on the record that it has found. The second is for records whose
// data operands of other routines may share.
position put_moment(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);
position put_public_moment(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);

// Returns null for other opcodes.
const pair_comparison* find_moment_comparison(std::uint16_t opcode);

// A system function on up to two moments, or on numbers at a, at b and at a of the next instruction; the
// result goes to c. bits: whether a resulting moment is only looked at, and can lie in the slot.
struct moment_function {
    std::u16string_view name;
    std::string_view takes;  // d: a date, t: a time, m: a datetime, n: a number, s: a text
    step* run;
    std::uint16_t result;
};
std::span<const moment_function> moment_functions();

}  // namespace engine
