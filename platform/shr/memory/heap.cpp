// A heap is a ring of pools, the default one first. Each pool has two shelves: the owner thread's, which it
// uses without a lock, and one for all other threads, under the heap's lock. A shelf has a list of free
// blocks for each size class. Blocks lie in chunks of 1 MB, aligned to their size, so that the head of the
// chunk can be found from a block's address, and in it the block's shelf and class. A chunk belongs to one
// shelf; a freed pool gives its chunks back as they are.
//
// When another thread frees a block of the owner's shelf, it goes to a separate list, which the owner takes
// over when a free list is empty. Any thread may free a pool that no other thread uses.
#include "shr/heap.h"

#include <cstring>
#include <new>
#include <string>

#include "heap_pool.h"
#include "shr/lastingblocks.h"

using shr::heap_part::pool;

// A lasting pool (lastingblocks.h) has no owner, so that freeing its blocks never takes the fast path.
static const void* owner_of(const pool& pool, const void* thread) {
    return pool.is_lasting ? nullptr : thread;
}

static pool& pool_of(shr_heap* heap, shr_subpool subpool) {
    return subpool ? *reinterpret_cast<pool*>(subpool) : heap->main;
}

shr_heap* shr_heap_create(std::size_t) {
    if (shr::heap_part::fails_now()) return nullptr;
    auto* heap = new (std::nothrow) shr_heap{};
    if (!heap) return nullptr;
    heap->owner = __builtin_thread_pointer();
    heap->main.heap = heap;
    heap->main.next = heap->main.previous = &heap->main;
    open_pool(heap->main);
    return heap;
}

shr_heap* shr_heap_create_ex(shr_heap*, std::uint32_t) { return shr_heap_create(0); }

void shr_heap_destroy(shr_heap* heap) {
    if (!heap) return;
    while (heap->main.next != &heap->main)
        shr_subpool_free(heap, reinterpret_cast<shr_subpool>(heap->main.next));
    free_blocks(heap->main);
    delete heap;
}

void shr_heap_set_name(shr_heap* heap, const char16_t* name) { heap->main.name = name ? name : u""; }
const char16_t* shr_heap_name(const shr_heap* heap) { return heap->main.name.c_str(); }

void shr_heap_adopt(shr_heap* heap) {
    std::lock_guard guard(heap->lock);
    heap->owner = __builtin_thread_pointer();
    pool* each = &heap->main;
    do {
        set_owner(*each, owner_of(*each, heap->owner));
        each = each->next;
    } while (each != &heap->main);
}

char16_t* shr_heap_strdup(shr_heap* heap, const char16_t* text, shr_subpool subpool) {
    if (!text) return nullptr;
    std::size_t bytes = (std::char_traits<char16_t>::length(text) + 1) * sizeof(char16_t);
    void* copy = shr_heap_alloc(heap, bytes, subpool);
    return copy ? static_cast<char16_t*>(std::memcpy(copy, text, bytes)) : nullptr;
}

static shr_subpool create_pool(shr_heap* heap, bool is_lasting) {
    if (shr::heap_part::fails_now()) return 0;
    auto* made = new (std::nothrow) pool{};
    if (!made) return 0;
    made->heap = heap;
    made->is_lasting = is_lasting;
    open_pool(*made);
    std::lock_guard guard(heap->lock);
    set_owner(*made, owner_of(*made, heap->owner));
    made->next = &heap->main;
    made->previous = heap->main.previous;
    made->previous->next = made->next->previous = made;
    return reinterpret_cast<shr_subpool>(made);
}

shr_subpool shr_subpool_create(shr_heap* heap) { return create_pool(heap, false); }
shr_subpool shr_subpool_create_lasting(shr_heap* heap) { return create_pool(heap, true); }
shr_subpool shr_subpool_get(shr_heap* heap) { return shr_subpool_create(heap); }
shr_subpool shr_subpool_get_sized(shr_heap* heap, std::size_t) {
    shr_subpool made = shr_subpool_create(heap);
    if (made) set_owner(*reinterpret_cast<pool*>(made), __builtin_thread_pointer());
    return made;
}

void shr_subpool_free(shr_heap*, shr_subpool subpool) {
    if (!subpool) return;
    auto* dropped = reinterpret_cast<pool*>(subpool);
    {
        std::lock_guard guard(dropped->heap->lock);
        dropped->previous->next = dropped->next;
        dropped->next->previous = dropped->previous;
    }
    free_blocks(*dropped);
    delete dropped;
}

void shr_subpool_set_name(shr_subpool subpool, const char16_t* name) {
    if (subpool) reinterpret_cast<pool*>(subpool)->name = name ? name : u"";
}
const char16_t* shr_subpool_name(shr_subpool subpool) {
    return subpool ? reinterpret_cast<pool*>(subpool)->name.c_str() : u"";
}

shr_heap_statistics shr_heap_stats(const shr_heap* heap) {
    std::lock_guard guard(heap->lock);
    shr_heap_statistics sum{};
    const pool* each = &heap->main;
    do {
        shr_heap_statistics one = count(*each);
        sum.live_blocks += one.live_blocks;
        sum.live_bytes += one.live_bytes;
        sum.system_bytes += one.system_bytes;
        each = each->next;
    } while (each != &heap->main);
    return sum;
}

shr_heap_statistics shr_subpool_stats(const shr_heap* heap, shr_subpool subpool) {
    const pool& asked = pool_of(const_cast<shr_heap*>(heap), subpool);
    std::lock_guard guard(asked.heap->lock);
    return count(asked);
}
