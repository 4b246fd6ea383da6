// Blocks that many places may lead to, each as if it were the only one: shr_heap_free does nothing to them,
// and they go with their sub-pool.
#pragma once

#include "shr/heap.h"

shr_subpool shr_subpool_create_lasting(shr_heap* heap);
// The block must be one of a heap.
bool shr_is_lasting(void* block);
