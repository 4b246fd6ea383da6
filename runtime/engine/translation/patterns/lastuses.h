// Finds variables whose values are not needed any more, so that they can be moved instead of copied.
#pragma once

#include "objmgr/group.h"

namespace engine {

// Whether the routine goes on from the instruction at that word without looking at the array or structure
// that the variable has now: it ends, or assigns another one.
bool is_last_use(const ob_pcode_blk& code, std::uint32_t from, std::uint16_t variable);

// Whether the routine only returns from that word on. If not, an array that holds objects must not be moved:
// they would end before their variable.
bool returns_at_once(const ob_pcode_blk& code, std::uint32_t from);

}  // namespace engine
