// New cells for the data that records own.
#pragma once

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/session.h"

namespace values {

// Stores the cell in the record. If it is null, the record becomes null and the error is raised.
inline void hold(COB_THIS* session, value_record* record, const void* cell) {
    record->set_pointer(cell);
    if (cell) return;
    record->flags |= value_flag::null;
    rt_error(session, error::out_of_memory);
}

inline void* copy_cell(COB_THIS* session, shr_subpool subpool, const void* data, std::size_t size) {
    void* cell = shr_heap_alloc(session->heap, size, subpool);
    return cell ? __builtin_memcpy(cell, data, size) : nullptr;
}

}  // namespace values
