// Large blocks of a heap of which little is used, such as room for deep calls. Others of their size lie in
// pages of 2 MB, which cost memory and time whole as soon as one byte is touched.
#pragma once

#include <cstddef>

#include "shr/heap.h"

// For more than 1 MB. Freed as all blocks.
[[nodiscard]] void* shr_heap_alloc_sparse(shr_heap* heap, std::size_t bytes);
