// Verifies a routine's p-code before it first runs, since it comes from a file.
//
// In sound code every instruction that can be reached is an opcode with all its words, refers to variables
// and constants that exist, jumps to the start of an instruction, and finds its operands on the stack, always
// at the same depth. The types of operands are not checked.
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

    // For each word of the code and for its end: how many operands are on the stack before the instruction
    // that begins there, and whether something jumps to it.
    std::vector<std::uint16_t> depth;
    std::vector<bool> is_target;
    std::uint32_t deepest = 0;
    bool is_sound = false;
};

// Returns by how many operands an instruction makes the stack grow. The opcode table is wrong about two
// kinds: integer divisions do nothing, and statements for large texts only raise an error.
std::int32_t real_effect(const std::uint16_t* instruction);

code_shape inspect(const ob_pcode_blk& code, const code_scope& scope);

}  // namespace engine
