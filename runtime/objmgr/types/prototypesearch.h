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

// What may differ although the prototype is the wanted one. Callers of ob_proto_overload_search() know these
// numbers; other searches use them for failures.
inline constexpr std::uint32_t pass_mode_differs = proto_no_name, return_type_differs = proto_argument_count;

// Whether a prototype of the group is the wanted one. If so, the status is proto_found or one of the above.
bool is_wanted(COB_THIS* session, ob_group* group, const ob_prototype& prototype,
               const wanted_prototype& wanted, std::uint32_t* status);
// Returns the index of the first prototype that is the wanted one.
ob_index find_prototype(COB_THIS* session, ob_group* group, std::span<const ob_prototype> prototypes,
                        const wanted_prototype& wanted, std::uint32_t* status);

}  // namespace objmgr
