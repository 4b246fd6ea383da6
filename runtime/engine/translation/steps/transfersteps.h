// Steps that move values, jump, and run opcodes through their handlers. An operand is whole when it lies in
// its own stack slot (translation.h).
#pragma once

#include "../translation.h"

namespace engine {

// Write the number in `bits` to the slot c. a: type, b: flags.
step load_inline, load_cell;
// Writes the decimal whose address is in `bits` to the slot c.
step load_decimal;
// Write to the variable at c, from a or from the instruction. The plain ones don't copy the null bit.
step store_inline, store_inline_plain, store_cell, store_cell_plain, store_decimal_plain;
step store_constant, store_constant_plain, store_cell_constant, store_cell_constant_plain;

// Copies the number at a, with its flags, to c.
step move_inline;
// Moves the whole operand at a to the slot c.
step move_whole;

step jump_always;
// a: the boolean that is tested.
step jump_if_false, jump_if_true;

// Leaves translated code where the p-code ends without a return.
step leave_at_end;

// Makes the operand whole that the note in `data` describes. a: the group.
step make_operand_whole;
// Make operands of frequent kinds whole, from a to their slot at c. Numbers have their type and flags in
// `bits`, and copy the null bit of the source if b says so; a constant has type and flags in a.
step make_number_whole, make_cell_whole, make_decimal_whole, make_constant_whole;
// Make a whole operand at c of the variable at a, or of its address. b: the group.
step make_variable_whole, make_lvalue_whole;
// Makes the record whole that was copied to c before.
step make_record_whole;
// Run an opcode through its handler. The second goes on where the handler has set the program counter.
step run_handler, run_handler_and_follow;

}  // namespace engine
