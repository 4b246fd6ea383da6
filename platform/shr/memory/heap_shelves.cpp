// Allocates blocks from the shelves that heap.cpp explains. An empty free list gets a run of slices, cut into
// blocks of its class. Blocks above 256 KB have a chunk each, or a mapping of their own, which grows without
// copying.
#include "heap_pool.h"
#include "shr/sparseblock.h"

#if !OV_HEAP_CHECKED

#include <algorithm>
#include <cstring>

#include "heap_chunks.h"

namespace shr::heap_part {

static constexpr std::size_t largest_class_size = 256 << 10, absurd_size = std::size_t{1} << 46,
                             largest_measure = 0xFFFFFFFE;

static_assert(size_of(class_of(128)) == 128 && size_of(class_of(129)) == 160 &&
              size_of(class_of(1025)) == 1280);
static_assert(class_of(largest_class_size) == class_count - 1 &&
              size_of(class_count - 1) == largest_class_size);

static void add(std::atomic<std::size_t>& figure, std::size_t amount) {
    figure.store(figure.load(std::memory_order_relaxed) + amount, std::memory_order_relaxed);
}

static void link(stocked_shelf& shelf, chunk_head* chunk) {
    chunk->home = &shelf;
    chunk->previous = nullptr;
    chunk->next = shelf.chunks;
    if (chunk->next) chunk->next->previous = chunk;
    shelf.chunks = chunk;
}

static void unlink(stocked_shelf& shelf, chunk_head* chunk) {
    (chunk->previous ? chunk->previous->next : shelf.chunks) = chunk->next;
    if (chunk->next) chunk->next->previous = chunk->previous;
}

static void give_back(chunk_head* chunk) {
    if (chunk->mapped)
        unmap_chunk(chunk);
    else
        give_chunk(chunk);
}

void open_pool(pool& pool) {
    pool.own.home = pool.shared.home = &pool;
    set_owner(pool, pool.heap->owner);
}

void set_owner(pool& pool, const void* thread) { pool.own.owner.store(thread, std::memory_order_relaxed); }

void free_blocks(pool& pool) {
    for (stocked_shelf* shelf : {&pool.own, &pool.shared}) {
        while (chunk_head* chunk = shelf->chunks) {
            shelf->chunks = chunk->next;
            give_back(chunk);
        }
    }
}

// A pool uses the first part of a chunk with small pages, and then goes on in a chunk with large pages, of
// which one is touched as fast as a dozen small ones. The rest of the first chunk is never touched.
static std::size_t room_in(const chunk_head& chunk) {
    constexpr std::size_t most_in_small_pages = 128 << 10;
    const std::size_t used = chunk.slices * slice_size,
                      limit = chunk.has_large_pages ? chunk_size : most_in_small_pages;
    return limit > used ? limit - used : 0;
}

// Returns a chunk that has room for at least one block of this size.
static chunk_head* chunk_with_room(stocked_shelf& shelf, std::size_t size) {
    if (shelf.current && room_in(*shelf.current) >= size) return shelf.current;
    chunk_head* chunk = take_chunk(shelf.current != nullptr);
    if (!chunk) return nullptr;
    chunk->mapped = 0;
    chunk->slices = 0;
    link(shelf, chunk);
    shelf.current = chunk;
    return chunk;
}

// The first runs are short, since many shelves have only a few blocks of each class.
static std::size_t run_length(std::size_t size, std::size_t slices) {
    if (size <= 1024) return slices < 64 ? std::max(slice_size, size * 2) : 4096;
    return size <= 16384 && slices >= 64 ? size * 4 : size;
}

static bool add_slices(stocked_shelf& shelf, unsigned size_class) {
    std::size_t size = size_of(size_class);
    chunk_head* chunk = chunk_with_room(shelf, size);
    if (!chunk) return false;
    std::size_t first = chunk->slices * slice_size, start = first;
    // The head of the chunk lies in its first slices.
    if (chunk->slices == 0) first = start = (head_size + slice_size - 1) / slice_size * slice_size;
    std::size_t wanted = run_length(size, chunk->slices);
    std::size_t end = std::min((first + wanted + slice_size - 1) / slice_size * slice_size, chunk_size);
    std::memset(chunk->slice_class + first / slice_size, static_cast<int>(size_class),
                (end - first) / slice_size);
    add(shelf.system_bytes, end - chunk->slices * slice_size);
    touch_pages(chunk, chunk->slices * slice_size, end);
    chunk->slices = end / slice_size;
    char* base = reinterpret_cast<char*>(chunk);
    shelf.uncut[size_class] = {base + start, base + end};
    return true;
}

// Writes a measure at the start of the room and returns the block behind it. The size is limited to 32 bits.
static void* start_measured(void* room, std::size_t size) {
    void* block = static_cast<measure*>(room) + 1;
    measure_of(block) = {0, static_cast<std::uint32_t>(std::min(size - sizeof(measure), largest_measure))};
    return block;
}

// Cuts only a few blocks at a time, so that a small heap starts fast and touches little memory.
static bool cut_blocks(stocked_shelf& shelf, unsigned size_class) {
    std::size_t size = size_of(size_class), most = std::max<std::size_t>(1024 / size, 1);
    auto& uncut = shelf.uncut[size_class];
    if (static_cast<std::size_t>(uncut.end - uncut.next) < size && !add_slices(shelf, size_class))
        return false;
    std::size_t blocks = std::min(static_cast<std::size_t>(uncut.end - uncut.next) / size, most);
    add(shelf.blocks, blocks);
    add(shelf.block_bytes, blocks * size);
    free_block* list = shelf.free[size_class];
    const bool measured = size_class >= class_count;
    for (std::size_t i = blocks; i-- > 0;) {
        auto* block = reinterpret_cast<free_block*>(measured ? start_measured(uncut.next + i * size, size)
                                                             : uncut.next + i * size);
        block->next = list;
        list = block;
    }
    shelf.free[size_class] = list;
    uncut.next += blocks * size;
    return true;
}

// Moves the blocks that other threads have freed to the owner's free lists.
static void collect_freed(pool& pool) {
    if (!pool.freed.load(std::memory_order_relaxed)) return;
    free_block* block = pool.freed.exchange(nullptr, std::memory_order_acquire);
    while (block) {
        free_block* next = block->next;
        free_block*& list = pool.own.free[class_in(chunk_of(block), block)];
        block->next = list;
        list = block;
        block = next;
    }
}

static void* take(stocked_shelf& shelf, unsigned size_class) {
    if (!shelf.free[size_class] && !cut_blocks(shelf, size_class)) return nullptr;
    free_block* block = shelf.free[size_class];
    shelf.free[size_class] = block->next;
    return block;
}

static void* data_of(chunk_head* chunk) { return reinterpret_cast<char*>(chunk) + head_size; }
static std::size_t large_capacity(const chunk_head* chunk) {
    return (chunk->mapped ? chunk->mapped : chunk_size) - head_size;
}

static void count_large(stocked_shelf& shelf, std::size_t blocks, std::size_t bytes) {
    add(shelf.blocks, blocks);
    add(shelf.block_bytes, bytes);
    add(shelf.system_bytes, bytes);
}

static void* allocate_large(pool& pool, std::size_t bytes, bool will_be_full = true) {
    bool own_mapping = bytes > chunk_size - head_size;
    chunk_head* chunk = own_mapping ? map_chunk(bytes + head_size, will_be_full) : take_chunk(will_be_full);
    if (!chunk) return nullptr;
    if (!own_mapping) chunk->mapped = 0;
    chunk->slices = chunk_size / slice_size;
    chunk->slice_class[head_size / slice_size] = large_class;
    std::lock_guard guard(pool.heap->lock);
    link(pool.shared, chunk);
    count_large(pool.shared, 1, large_capacity(chunk));
    return data_of(chunk);
}

static void* allocate_kind(pool& pool, std::size_t bytes, bool measured) {
    if (fails_now() || bytes > absurd_size) return nullptr;
    if (measured) bytes += sizeof(measure);
    if (bytes > largest_class_size) {
        void* data = allocate_large(pool, bytes);
        return data && measured ? start_measured(data, size_of_large(data)) : data;
    }
    unsigned size_class = class_of(bytes) + (measured ? class_count : 0);
    if (pool.own.owner.load(std::memory_order_relaxed) == __builtin_thread_pointer()) {
        if (!pool.own.free[size_class]) collect_freed(pool);
        return take(pool.own, size_class);
    }
    std::lock_guard guard(pool.heap->lock);
    return take(pool.shared, size_class);
}

void* allocate(shelf* from, std::size_t bytes) { return allocate_kind(*from->home, bytes, false); }
void* allocate_measured(shelf* from, std::size_t bytes) {
    void* block = allocate_kind(*from->home, bytes, true);
    if (block) measure_of(block).number = 0;
    if (block && from->home->is_lasting) measure_of(block).size = 0;
    return block;
}

std::size_t size_of_large(void* block) { return large_capacity(static_cast<chunk_head*>(chunk_of(block))); }

void release(void* data) {
    auto* chunk = static_cast<chunk_head*>(chunk_of(data));
    pool& pool = *chunk->home->home;
    if (pool.is_lasting) return;
    auto* block = static_cast<free_block*>(data);
    if (chunk->home == &pool.own) {
        block->next = pool.freed.load(std::memory_order_relaxed);
        while (!pool.freed.compare_exchange_weak(block->next, block, std::memory_order_release,
                                                 std::memory_order_relaxed)) {
        }
        return;
    }
    std::unique_lock guard(pool.heap->lock);
    unsigned size_class = class_in(chunk, data);
    if (size_class != large_class) {
        block->next = pool.shared.free[size_class];
        pool.shared.free[size_class] = block;
        return;
    }
    unlink(pool.shared, chunk);
    count_large(pool.shared, -std::size_t{1}, -large_capacity(chunk));
    guard.unlock();
    give_back(chunk);
}

shr_heap_statistics count(const pool& pool) {
    shr_heap_statistics sum{};
    for (const stocked_shelf* shelf : {&pool.own, &pool.shared}) {
        sum.live_blocks += shelf->blocks.load(std::memory_order_relaxed);
        sum.live_bytes += shelf->block_bytes.load(std::memory_order_relaxed);
        sum.system_bytes += shelf->system_bytes.load(std::memory_order_relaxed);
        if (shelf == &pool.own) {
            if (shelf->owner.load(std::memory_order_relaxed) != __builtin_thread_pointer()) continue;
            collect_freed(const_cast<heap_part::pool&>(pool));
        }
        for (unsigned size_class = 0; size_class < all_classes; ++size_class) {
            for (const free_block* block = shelf->free[size_class]; block; block = block->next) {
                --sum.live_blocks;
                sum.live_bytes -= size_of(size_class);
            }
        }
    }
    return sum;
}

// Doubles the size, so that a text that grows bit by bit seldom moves; untouched pages cost nothing.
static void* grow_large(pool& pool, chunk_head* chunk, std::size_t bytes) {
    std::size_t old = large_capacity(chunk), doubled = std::max(bytes, old * 2) + head_size;
    std::lock_guard guard(pool.heap->lock);
    unlink(pool.shared, chunk);
    chunk_head* grown = grow_chunk(chunk, doubled);
    if (!grown) grown = grow_chunk(chunk, bytes + head_size);
    if (grown) count_large(pool.shared, 0, large_capacity(grown) - old);
    link(pool.shared, grown ? grown : chunk);
    return grown ? data_of(grown) : nullptr;
}

}  // namespace shr::heap_part

using namespace shr::heap_part;

void* shr_heap_alloc_sparse(shr_heap* heap, std::size_t bytes) {
    return fails_now() ? nullptr : allocate_large(heap->main, bytes, false);
}

void* shr_heap_realloc(shr_heap* heap, void* block, std::size_t bytes, shr_subpool subpool) {
    if (!block) return shr_heap_alloc(heap, bytes, subpool);
    if (bytes > absurd_size) return nullptr;
    auto* chunk = static_cast<chunk_head*>(chunk_of(block));
    const unsigned size_class = class_in(chunk, block);
    const std::size_t room = size_class == large_class ? large_capacity(chunk) : size_of(size_class),
                      capacity = room - (is_measured(block) ? sizeof(measure) : 0);
    pool& home = *chunk->home->home;
    bool can_stay = !is_measured(block) && !home.is_lasting;
    bool grows_in_place = can_stay && size_class == large_class && chunk->mapped;
    if (can_stay && bytes <= capacity && (bytes >= capacity / 4 || capacity <= 64))
        return fails_now() ? nullptr : block;

    if (grows_in_place && bytes > capacity) {
        if (fails_now()) return nullptr;
        if (void* grown = grow_large(home, chunk, bytes)) return grown;
    }
    void* moved =
        shr_heap_alloc(home.heap, bytes, home.is_lasting ? 0 : reinterpret_cast<shr_subpool>(&home));
    if (!moved) return can_stay && bytes <= capacity ? block : nullptr;
    std::memcpy(moved, block, std::min(bytes, capacity));
    shr_heap_free(heap, block);
    return moved;
}

#endif
