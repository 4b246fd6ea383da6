// Opcodes that change a number in place.
#pragma once

#include "codewriter.h"
#include "types.h"

namespace quillon {

struct in_place {
    std::uint16_t type;
    opcode add, subtract, multiply, increase, decrease;
};
// Null for a type without such opcodes.
const in_place* find_in_place(const value_type& type);

}  // namespace quillon
