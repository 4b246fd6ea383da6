// Counts the blocks in a session's heap, without ended objects that are kept for reuse.
#pragma once

#include "../../runtime/objmgr/objects/spareobjects.h"
#include "objmgr/session.h"

inline std::size_t live_blocks(COB_THIS* session) {
    objmgr::free_spares(session);
    return shr_heap_stats(session->heap).live_blocks;
}
