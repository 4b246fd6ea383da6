// Allocate records in a sub-pool, with zeros for members that are not given. Null when memory runs out.
#pragma once

#include <memory>
#include <new>

#include "objmgr/session.h"

namespace objmgr {

template <typename T, typename... Members>
[[nodiscard]] T* create(COB_THIS* session, shr_subpool subpool, const Members&... members) {
    void* block = shr_heap_alloc(session->heap, sizeof(T), subpool);
    return block ? new (block) T{members...} : nullptr;
}

template <typename T>
[[nodiscard]] T* create_array(COB_THIS* session, std::size_t count, shr_subpool subpool) {
    void* block = shr_heap_alloc(session->heap, count * sizeof(T), subpool);
    if (block) std::uninitialized_value_construct_n(static_cast<T*>(block), count);
    return static_cast<T*>(block);
}

template <typename T>
void free_block(COB_THIS* session, T*& block) {
    if (block) shr_heap_free(session->heap, block);
    block = nullptr;
}

}  // namespace objmgr
