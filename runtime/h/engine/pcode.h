// The opcodes by number, to write or read p-code. An instruction is an opcode and its operand words.
#pragma once

#include "objmgr/session.h"

enum opcode : std::uint16_t {
#define OPCODE(number, name, words, taken, effect, family) op_##name = number,
#include "../../engine/opcodes.def"
#undef OPCODE
    opcode_count
};

// Returns the number of the opcode's operand words.
OV_EXPORT std::uint32_t rt_semfun_args_index(std::uint32_t number);
OV_EXPORT const char16_t* rt_pcode_name_index(std::uint32_t number);
// Returns how many more operands the stack has after the instruction.
OV_EXPORT std::int32_t ob_get_pcode_stack_effect(COB_THIS* session, const std::uint16_t* instruction);
