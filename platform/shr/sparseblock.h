// Allocates large blocks of which little is used, such as the stack for deep calls. Other blocks of this size
// have pages of 2 MB, each of which costs memory and time as soon as one byte is touched.
#pragma once

#include <cstddef>

#include "shr/heap.h"

// For more than 1 MB. Freed by shr_heap_free.
[[nodiscard]] void* shr_heap_alloc_sparse(shr_heap* heap, std::size_t bytes);
