// The parts of a heap and its sub-pools. heap.cpp explains how they work together. heap_shelves.cpp handles
// the blocks, or heap_checked.cpp under the address sanitizer.
#pragma once

#include <mutex>
#include <string>

#include "shr/heap.h"

namespace shr::heap_part {

#if OV_HEAP_CHECKED

struct checked_block;
struct pool {
    shr_heap* heap;
    checked_block* blocks;
    shr_heap_statistics counts;
    pool* next;
    pool* previous;
    std::u16string name;
    bool is_lasting;
};

#else

struct chunk_head;

// A shelf, which has a free list for each size class, with the chunks that its blocks lie in.
struct stocked_shelf : shelf {
    chunk_head* chunks;
    chunk_head* current;  // the chunk that new slices are taken from
    struct {
        char *next, *end;
    } uncut[all_classes];  // the part of the latest slices that is not cut into blocks yet
    std::atomic<std::size_t> blocks, block_bytes, system_bytes;
};

struct pool {
    stocked_shelf own;               // the owner thread's, used without a lock
    std::atomic<free_block*> freed;  // blocks of `own` that other threads freed
    stocked_shelf shared;            // other threads' blocks and all large ones, under the heap's lock
    shr_heap* heap;
    pool* next;
    pool* previous;
    std::u16string name;
    bool is_lasting;
};

#endif

void open_pool(pool& pool);
void free_blocks(pool& pool);
void set_owner(pool& pool, const void* thread);
shr_heap_statistics count(const pool& pool);

// True when this allocation is the one that a test wants to fail.
bool fails_now();

}  // namespace shr::heap_part

// The default pool must come first, as the owner's shelf does in a pool: shelf_of relies on it.
struct shr_heap {
    shr::heap_part::pool main;
    mutable std::mutex lock;
    const void* owner;
};
