// Blocks under the address sanitizer: each is a block of malloc, linked to its pool. A poisoned strip in
// front of the block shows writes before its start, as the sanitizer's own shows those behind its end.
#include "heap_pool.h"
#include "shr/sparseblock.h"

#if OV_HEAP_CHECKED

#include <sanitizer/asan_interface.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace shr::heap_part {

struct checked_block {
    pool* home;
    checked_block* next;
    checked_block* previous;
    std::size_t bytes;
    std::uint32_t measured;
    std::uint32_t number;
    // Comes last, so that it lies directly in front of the data.
    std::byte strip[24];

    void* data() { return this + 1; }
    static checked_block* of(void* data) { return static_cast<checked_block*>(data) - 1; }
};
// malloc aligns to 16 bytes, and a head of 40 + 24 = 64 bytes keeps that alignment for the data.
static_assert(sizeof(checked_block) % 16 == 0);

// There are no chunks or shelves here, so a pool needs no opening and no owner: allocating and
// freeing take the heap's lock in every thread.
void open_pool(pool&) {}
void set_owner(pool&, const void*) {}
shr_heap_statistics count(const pool& pool) { return pool.counts; }

static void drop(checked_block* block) {
    ASAN_UNPOISON_MEMORY_REGION(block->strip, sizeof block->strip);
    std::free(block);
}

// Frees the blocks of lasting pools too, which shr_heap_free leaves alone. It takes no lock, so no
// other thread may still use the pool.
void free_blocks(pool& pool) {
    while (checked_block* block = pool.blocks) {
        pool.blocks = block->next;
        drop(block);
    }
}

static void* allocate(pool& pool, std::size_t bytes) {
    // The limit also keeps the sum with the head's size from overflowing.
    if (fails_now() || bytes > std::size_t{1} << 46) return nullptr;
    auto* block = static_cast<checked_block*>(std::malloc(sizeof(checked_block) + bytes));
    if (!block) return nullptr;
    ASAN_POISON_MEMORY_REGION(block->strip, sizeof block->strip);
    std::lock_guard guard(pool.heap->lock);
    block->home = &pool;
    block->bytes = bytes;
    block->measured = block->number = 0;
    block->previous = nullptr;
    block->next = pool.blocks;
    if (block->next) block->next->previous = block;
    pool.blocks = block;
    ++pool.counts.live_blocks;
    pool.counts.live_bytes += bytes;
    pool.counts.system_bytes += bytes;
    return block->data();
}

}  // namespace shr::heap_part

using namespace shr::heap_part;

void* shr_heap_alloc(shr_heap* heap, std::size_t bytes, shr_subpool subpool) {
    return allocate(subpool ? *reinterpret_cast<pool*>(subpool) : heap->main, bytes);
}

void* shr_heap_alloc_sparse(shr_heap* heap, std::size_t bytes) { return shr_heap_alloc(heap, bytes, 0); }

void* shr_heap_alloc_measured(shr_heap* heap, std::size_t bytes, shr_subpool subpool) {
    void* block = shr_heap_alloc(heap, bytes, subpool);
    if (block) checked_block::of(block)->measured = 1;
    return block;
}

shr_block_measure shr_heap_measure(void* data) {
    checked_block* block = checked_block::of(data);
    // The caller gets the address of the number inside the head, so it's valid only as long as the
    // block. Blocks of a lasting pool report 0 bytes.
    if (block->measured) return {&block->number, block->home->is_lasting ? 0 : block->bytes};
    return {nullptr, block->bytes};
}

void* shr_heap_realloc(shr_heap* heap, void* block, std::size_t bytes, shr_subpool subpool) {
    if (!block) return shr_heap_alloc(heap, bytes, subpool);
    checked_block* old = checked_block::of(block);
    // The block stays in the pool it came from, whatever subpool is passed. One from a lasting
    // pool moves to the main pool, where it can be freed singly. It moves even when shrinking, and
    // on failure the old block stays valid.
    void* moved = allocate(old->home->is_lasting ? old->home->heap->main : *old->home, bytes);
    if (!moved) return nullptr;
    std::memcpy(moved, block, std::min(bytes, old->bytes));
    shr_heap_free(heap, block);
    return moved;
}

void shr_heap_free(shr_heap*, void* data) {
    if (!data) return;
    checked_block* block = checked_block::of(data);
    // The block stays linked and counted until free_blocks drops the whole pool.
    if (block->home->is_lasting) return;
    {
        pool& home = *block->home;
        std::lock_guard guard(home.heap->lock);
        (block->previous ? block->previous->next : home.blocks) = block->next;
        if (block->next) block->next->previous = block->previous;
        --home.counts.live_blocks;
        home.counts.live_bytes -= block->bytes;
        home.counts.system_bytes -= block->bytes;
    }
    // The block is out of the list by now, so it can be freed without holding the lock.
    drop(block);
}

#endif
