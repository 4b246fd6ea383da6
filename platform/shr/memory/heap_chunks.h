// Chunks of memory for all heaps of the process: 1 MB, aligned to their size. Those that heaps give back are
// kept for the next one that asks; beyond a limit their pages return to the system and only the addresses
// stay.
#pragma once

#include "shr/heap.h"

#if !OV_HEAP_CHECKED

namespace shr::heap_part {

inline constexpr unsigned large_class = 255;

struct chunk_head : chunk {
    chunk_head* next;
    chunk_head* previous;
    std::size_t mapped;  // of a large block with a mapping of its own, otherwise 0
    std::size_t slices;  // in use, from the start
    bool has_large_pages;
};
inline constexpr std::size_t head_size = (sizeof(chunk_head) + 63) / 64 * 64;

// One that will be full soon has large pages, which are faster to get than many small ones.
chunk_head* take_chunk(bool will_be_full);
void give_chunk(chunk_head* chunk);
// Tells that a chunk grows from a number of bytes to another one. Beyond the first pages it gets several at a
// time, which costs half of what it costs when each one is first touched.
void touch_pages(chunk_head* chunk, std::size_t from, std::size_t to);

// A mapping of its own, aligned like a chunk.
chunk_head* map_chunk(std::size_t bytes, bool will_be_full);
// Moves the pages into a larger mapping without copying them; null leaves the chunk as it was.
chunk_head* grow_chunk(chunk_head* chunk, std::size_t bytes);
// Keeps some for the next one that asks.
void unmap_chunk(chunk_head* chunk);

}  // namespace shr::heap_part

#endif
