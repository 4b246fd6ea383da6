// Variables whose values nobody needs any more, so that they can be taken over instead of copied.
#pragma once

#include "objmgr/group.h"

namespace engine {

// Whether the routine goes on from the instruction at that word without looking at the array or structure
// that the variable has now: it ends, or assigns another one.
bool is_last_use(const ob_pcode_blk& code, std::uint32_t from, std::uint16_t variable);

// Whether it does nothing from there on but return. An array that loses its items earlier must not hold
// objects: these would end before it.
bool returns_at_once(const ob_pcode_blk& code, std::uint32_t from);

}  // namespace engine
