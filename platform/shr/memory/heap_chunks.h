// Chunks of memory for all heaps of the process: 1 MB, aligned to their size. Freed chunks are kept for
// reuse; beyond a limit their pages return to the system and only the addresses stay.
#pragma once

#include "shr/heap.h"

#if !OV_HEAP_CHECKED

namespace shr::heap_part {

inline constexpr unsigned large_class = 255;

struct chunk_head : chunk {
    chunk_head* next;
    chunk_head* previous;
    std::size_t mapped;  // size of the mapping of a large block, otherwise 0
    std::size_t slices;  // in use, from the start
    bool has_large_pages;
};
inline constexpr std::size_t head_size = (sizeof(chunk_head) + 63) / 64 * 64;

// A chunk that will be full soon gets large pages, which are faster to get than many small ones.
chunk_head* take_chunk(bool will_be_full);
void give_chunk(chunk_head* chunk);
// To be called when the used part of a chunk grows. Beyond the first pages it gets several at a time, which
// takes half as long as touching each one for the first time.
void touch_pages(chunk_head* chunk, std::size_t from, std::size_t to);

// Maps memory for one large block, aligned like a chunk.
chunk_head* map_chunk(std::size_t bytes, bool will_be_full);
// Moves the pages into a larger mapping without copying them. Returns null and changes nothing on failure.
chunk_head* grow_chunk(chunk_head* chunk, std::size_t bytes);
// Keeps some mappings for reuse.
void unmap_chunk(chunk_head* chunk);

}  // namespace shr::heap_part

#endif
