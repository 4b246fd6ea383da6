// Finds prototypes by name and exact types, for declarations. Calls look for the routine that fits best
// (overloads.h).
#pragma once

#include <span>

#include "objmgr/prototypes.h"

namespace objmgr {

struct wanted_prototype {
    ob_group* group;  // the group that the type ids belong to
    const char16_t* name;
    std::uint32_t kind = proto_functions;  // events are told apart by name alone
    std::span<const ob_prototype_argument> arguments = {};
    std::uint16_t return_type = any_return_type;
};

// Whether a prototype of the group is the wanted one. If so, the status tells what differs nevertheless:
// proto_no_name a pass mode, proto_argument_count the return type.
bool is_wanted(COB_THIS* session, ob_group* group, const ob_prototype& prototype,
               const wanted_prototype& wanted, std::uint32_t* status);
// Returns the index of the first prototype that is the wanted one.
ob_index find_prototype(COB_THIS* session, ob_group* group, std::span<const ob_prototype> prototypes,
                        const wanted_prototype& wanted, std::uint32_t* status);

}  // namespace objmgr
