// Steps that move values and steer: loads, stores, jumps, calls, returns, and opcodes that run through
// handlers.
#pragma once

#include "../translation.h"

namespace engine {

// a: type, b: flags, c: the slot, bits: the number.
step load_inline, load_cell;
// bits: its address.
step load_decimal;
// Into the variable at c, from a, or from the instruction. Plain ones leave the flags alone; the others take
// over the null bit, and nothing else.
step store_inline, store_inline_plain, store_cell, store_cell_plain, store_decimal_plain;
step store_constant, store_constant_plain, store_cell_constant, store_cell_constant_plain;

// The number at a, with its flags, to c.
step move_inline;
// The whole operand at a goes to the slot c.
step move_whole;

step jump_always;
// a: the boolean.
step jump_if_false, jump_if_true;

// The p-code ends without a return.
step leave_at_end;

// An operand as its note says.
step make_operand_whole;
// The same for what is frequent, from a to its slot at c. Numbers have their type and flags in bits, and
// take the null bit of the source if b says so; those of a constant are a.
step make_number_whole, make_cell_whole, make_decimal_whole, make_constant_whole;
// Complete the variable at a. b: the group.
step make_variable_whole, make_lvalue_whole;
// A copy that lies in the slot already.
step make_record_whole;
// One opcode. The second kind goes on where the handler says.
step run_handler, run_handler_and_follow;

}  // namespace engine
