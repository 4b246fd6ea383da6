// The opcodes: their numbers, names and handlers, all made from opcodes.def.
//
// An instruction is its opcode's word and the operand words behind it. A handler is called with the address
// of the opcode's word; the session's program counter is already at the next instruction. It returns 1 to go
// on, 0 to end the routine. A runtime error that it raises stays pending, and its return value does not count
// then. operands.h tells how to write one.
#pragma once

#include "engine/pcode.h"

using opcode_handler = std::int32_t(COB_THIS* session, const std::uint16_t* instruction,
                                    COB_THIS* same_session, expr_stack_slot* result, std::int32_t zero);

// The handler of each opcode, sm_add_long and the like, is defined in the file of its family.
#define OPCODE(number, name, words, taken, effect, family) opcode_handler sm_##name;
#include "opcodes.def"
#undef OPCODE

enum class opcode_family : std::uint8_t {
    none,  // their handlers raise an error
    control,
    push,
    pop,
    arithmetic,
    conversion,
    comparison,
    boolean,
    assignment,
    compound,
    step,
    array,
    member,
    call,
    intrinsic,
    sql
};

struct opcode_entry {
    opcode_handler* run;
    std::uint32_t words;
    std::int32_t effect;
};
extern const opcode_entry opcode_table[opcode_count];

struct opcode_facts {
    const char* operands;  // a letter for each word, see opcodes.def
    std::uint16_t taken;
    opcode_family family;
};
extern const opcode_facts opcode_details[opcode_count];

// An effect or a number of operands that depends on the instruction.
inline constexpr std::int32_t varies = 256;

namespace engine {

// Return how many operands the instruction needs, and how many more there are afterwards.
std::uint32_t operands_taken(const std::uint16_t* instruction);
std::int32_t stack_effect(const std::uint16_t* instruction);

}  // namespace engine
