// Steps for dates, times and datetimes.
//
// What a step makes lies in the cell of its operand's slot (operand_note::moment); it gets a block of its own
// when other code is to see it. A variable has a block that new values are written to. The values that a step
// reads are named by instructions behind it, as texts are (textsteps.h).
#pragma once

#include "textsteps.h"

namespace engine {

// The moment that an operand has in its slot gets a block, unless it has one already.
void own_moment(COB_THIS* session, expr_stack_slot& made);

// The moment that the next instruction names, to c.
step take_moment;
// The rest of place_steps::store_moment, once the record is found.
position put_moment(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);

// Null for other opcodes. Moments are compared as two texts are.
const text_comparison* find_moment_comparison(std::uint16_t opcode);

// A system function that has a step. b of the instruction is the type of its result, which goes to c.
struct moment_function {
    std::u16string_view name;
    // d: a date; t: a time; b: both; i: an int; l: a long; w: a whole number of any type.
    std::string_view takes;
    std::uint16_t result;
    step* run;
};
// Null for other functions.
const moment_function* find_moment_function(std::u16string_view name, std::size_t arguments);

}  // namespace engine
