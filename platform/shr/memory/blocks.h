// Memory of the containers. Those without a heap take theirs from the process allocator.
#pragma once

#include "shr/heap.h"

namespace shr {

inline void* take_memory(shr_heap* heap, std::size_t bytes, shr_subpool subpool) {
    return heap ? shr_heap_alloc(heap, bytes, subpool) : shr_new(bytes);
}
inline void* resize_memory(shr_heap* heap, void* block, std::size_t bytes, shr_subpool subpool) {
    return heap ? shr_heap_realloc(heap, block, bytes, subpool) : shr_realloc(block, bytes);
}
inline void give_memory(shr_heap* heap, void* block) {
    if (heap)
        shr_heap_free(heap, block);
    else
        shr_delete(block);
}

}  // namespace shr
