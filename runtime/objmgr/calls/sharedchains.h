// Chains through the shared operands of a session (calls.h), from the innermost one outwards, since a deep
// recursion has very many. The first chain has the operands that refer to items; the others have those whose
// data has the same hash. The chains lie behind the session's stacks.
#pragma once

#include "objmgr/calls.h"

struct ob_shared_chains {
    static constexpr unsigned bits = 12;
    struct link {
        std::uint32_t chain, below;  // `below`: the next operand in the chain, counted from 1
    };

    std::uint32_t innermost[1 + (1 << bits)];
    link links[ob_call_stacks::slot_count];
};
