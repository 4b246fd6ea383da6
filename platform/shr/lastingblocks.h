// Blocks that many places may share, each as if it owned the block: shr_heap_free ignores them, and they are
// freed with their sub-pool. Measured ones report a size of 0, so that no owner writes into them.
#pragma once

#include "shr/heap.h"

shr_subpool shr_subpool_create_lasting(shr_heap* heap);

// Like shr_heap_measure, but returns nothing for a plain block, so that it never calls a function.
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
