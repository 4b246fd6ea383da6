// Steps for dates, times and datetimes. Those that a step reads are named by instructions behind it, as texts
// are (textsteps.h).
#pragma once

#include "../texts/textsteps.h"

namespace engine {

constexpr bool is_moment(std::uint16_t type) {
    return type == type_date || type == type_time || type == type_datetime;
}

// The operand at a owns a copy. c: the type.
step copy_moment;
// The rest of place_steps::store_moment, once the record is found.
position put_moment(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);
position put_public_moment(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);

// Null for other opcodes.
const pair_comparison* find_moment_comparison(std::uint16_t opcode);

// Functions of up to two moments, and of numbers at a, at b and at a of the instruction behind; to c. bits:
// whether the moment that they give is only looked at. It lies in the slot then, and needs no block.
struct moment_function {
    std::u16string_view name;
    std::string_view takes;  // d: a date, t: a time, m: a datetime, n: a number, s: a text
    step* run;
    std::uint16_t result;
};
std::span<const moment_function> moment_functions();

}  // namespace engine
