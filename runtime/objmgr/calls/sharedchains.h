// Chains through the shared operands of a session (calls.h), from the innermost one outwards. The first chain
// is that of items, the others are of those that may share the same data: a deep recursion has very many.
// The chains lie behind the session's stacks.
#pragma once

#include "objmgr/calls.h"

struct ob_shared_chains {
    static constexpr unsigned bits = 12;
    struct link {
        std::uint32_t chain, below;  // the next one in it, counted from 1
    };

    std::uint32_t innermost[1 + (1 << bits)];
    link links[ob_call_stacks::slot_count];
};
