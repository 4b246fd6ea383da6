// Blocks that many places may lead to, each as if it were the only one: shr_heap_free does nothing to them,
// and they go with their sub-pool. Measured ones tell a size of 0, so that nobody finds room in them.
#pragma once

#include "shr/heap.h"

shr_subpool shr_subpool_create_lasting(shr_heap* heap);

// What shr_heap_measure tells of a measured block, and nothing of a plain one; so it never calls anything.
inline shr_block_measure shr_heap_own_measure(void* block) {
#if OV_HEAP_CHECKED
    const shr_block_measure measure = shr_heap_measure(block);
    return measure.number ? measure : shr_block_measure{};
#else
    using namespace shr::heap_part;
    if (!is_measured(block)) return {};
    return {&measure_of(block).number, measure_of(block).size};
#endif
}
