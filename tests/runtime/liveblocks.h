// What a session has in its heap, without the ended objects that wait for the next ones of their class.
#pragma once

#include "../../runtime/objmgr/objects/spareobjects.h"
#include "objmgr/session.h"

inline std::size_t live_blocks(COB_THIS* session) {
    objmgr::free_spares(session);
    return shr_heap_stats(session->heap).live_blocks;
}
