// Looks at a routine's code before it first runs, since entries come from files.
//
// Afterwards every instruction that can be reached is an opcode with all its words, refers to variables and
// constants that exist, jumps to the start of an instruction, finds its operands on the stack and finds
// always as many. What type an operand has is trusted.
#pragma once

#include "objmgr/group.h"

namespace engine {

// What the code of a routine can refer to.
struct code_scope {
    const ob_group* group;
    const ob_conpool* routine_pool;  // null for code outside a routine
    std::uint32_t variables;
    std::uint32_t shared_variables;
};

struct code_shape {
    static constexpr std::uint16_t unreachable = 0xFFFF;

    // For each word of the code and the end: the operands on the stack before the instruction that begins
    // there, and whether something jumps to it.
    std::vector<std::uint16_t> depth;
    std::vector<bool> is_target;
    std::uint32_t deepest = 0;
    bool is_sound = false;
};

// How many more operands there are after an instruction. Integer division does nothing, though its effect is
// given as that of other operators; nor do the statements for large texts, which only raise an error.
std::int32_t real_effect(const std::uint16_t* instruction);

code_shape inspect(const ob_pcode_blk& code, const code_scope& scope);

}  // namespace engine
