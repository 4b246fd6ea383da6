#include "heap_chunks.h"

#if !OV_HEAP_CHECKED

#include <sys/mman.h>

#include <algorithm>
#include <mutex>
#include <utility>

namespace shr::heap_part {

static constexpr std::size_t region_chunks = 64, warm_pages_kept = 8192, page_size = 4096,
                             mapped_bytes_kept = 32 << 20, large_page = 2 << 20,
                             least_for_large_pages = large_page, bytes_of_every_program = 2 * large_page,
                             bytes_of_every_pool = 4 * page_size;

static std::size_t pages_of(const chunk_head* chunk) {
    return (chunk->slices * slice_size + page_size - 1) / page_size;
}

struct chunk_region {
    char* next;
    char* end;
    char* end_of_large_pages;
};
struct chunk_store {
    std::mutex lock;
    chunk_head* spare;
    std::size_t warm_pages;   // pages that the spare chunks still hold
    chunk_region regions[2];  // the unused rest of the latest mappings; the second has large pages
    chunk_head* mapped;       // freed large blocks, latest first
    std::size_t mapped_bytes;
};
static constinit chunk_store store{};

static char* map_aligned(std::size_t bytes, std::size_t alignment) {
    void* start = mmap(nullptr, bytes + alignment, PROT_READ | PROT_WRITE,
                       MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (start == MAP_FAILED) return nullptr;
    std::size_t before = -reinterpret_cast<std::uintptr_t>(start) % alignment;
    char* aligned = static_cast<char*>(start) + before;
    if (before) munmap(start, before);
    munmap(aligned + bytes, alignment - before);
    return aligned;
}
static char* map_block(std::size_t bytes) {
    return map_aligned(bytes, bytes < least_for_large_pages ? chunk_size : large_page);
}
static void want_large_pages(void* block, std::size_t bytes) {
    if (bytes >= least_for_large_pages) madvise(block, bytes, MADV_HUGEPAGE);
}

chunk_head* take_chunk(bool will_be_full) {
    std::lock_guard guard(store.lock);
    if (chunk_head* chunk = store.spare) {
        store.spare = chunk->next;
        store.warm_pages -= pages_of(chunk);
        return chunk;
    }
    chunk_region& region = store.regions[will_be_full];
    if (region.next == region.end) {
        std::size_t bytes = region_chunks * chunk_size;
        char* start = map_aligned(bytes, large_page);
        if (!start) start = map_aligned(bytes = chunk_size, chunk_size);
        if (!start) return nullptr;
        // The first session and the system classes touch hundreds of small pages, which take longer than two
        // large ones.
        const bool is_first = !will_be_full && !region.end;
        const std::size_t large = will_be_full ? bytes
                                  : is_first   ? std::min(bytes, bytes_of_every_program)
                                               : 0;
        want_large_pages(start, large);
        region = {start, start + bytes, start + large};
    }
    auto* chunk = reinterpret_cast<chunk_head*>(region.next);
    const bool has_large_pages = region.next < region.end_of_large_pages;
    region.next += chunk_size;
    // Every class of a program has a pool, which touches these pages. Getting them in one call is faster.
    if (!has_large_pages) madvise(chunk, bytes_of_every_pool, MADV_POPULATE_WRITE);
    chunk->has_large_pages = has_large_pages;
    return chunk;
}

void give_chunk(chunk_head* chunk) {
    std::lock_guard guard(store.lock);
    std::size_t pages = pages_of(chunk);
    if (store.warm_pages + pages > warm_pages_kept && pages > 1) {
        madvise(reinterpret_cast<char*>(chunk) + page_size, (pages - 1) * page_size, MADV_DONTNEED);
        chunk->slices = 1;
        chunk->has_large_pages = false;  // madvise has split the large pages
    }
    store.warm_pages += pages_of(chunk);
    chunk->next = store.spare;
    store.spare = chunk;
}

void touch_pages(chunk_head* chunk, std::size_t from, std::size_t to) {
    constexpr std::size_t step = 64 * 1024;
    if (chunk->has_large_pages || from / step == to / step) return;
    const std::size_t first = (from + page_size - 1) / page_size * page_size,
                      end = std::min((to / step + 1) * step, chunk_size);
    madvise(reinterpret_cast<char*>(chunk) + first, end - first,
            MADV_POPULATE_WRITE);  // on failure the pages are touched one by one
}

// Finds a freed mapping that fits and is at most twice as large as needed.
static chunk_head* find_mapped(std::size_t bytes) {
    std::lock_guard guard(store.lock);
    for (chunk_head** place = &store.mapped; chunk_head* const chunk = *place; place = &chunk->next) {
        if (chunk->mapped < bytes || chunk->mapped / 2 > bytes) continue;
        *place = chunk->next;
        store.mapped_bytes -= chunk->mapped;
        return chunk;
    }
    return nullptr;
}

chunk_head* map_chunk(std::size_t bytes, bool will_be_full) {
    bytes = (bytes + page_size - 1) / page_size * page_size;
    if (chunk_head* const kept = find_mapped(bytes)) return kept;
    auto* chunk = reinterpret_cast<chunk_head*>(map_block(bytes));
    if (!chunk) return nullptr;
    if (will_be_full) want_large_pages(chunk, bytes);
    chunk->mapped = bytes;
    return chunk;
}

chunk_head* grow_chunk(chunk_head* chunk, std::size_t bytes) {
    bytes = (bytes + page_size - 1) / page_size * page_size;
    char* place = map_block(bytes);
    if (!place) return nullptr;
    // Grows and moves in one call, so that it stays one mapping, which the next mremap needs. On failure
    // another thread may already have mapped the new place, so it is not unmapped.
    if (mremap(chunk, chunk->mapped, bytes, MREMAP_MAYMOVE | MREMAP_FIXED, place) == MAP_FAILED)
        return nullptr;
    chunk = reinterpret_cast<chunk_head*>(place);
    want_large_pages(chunk, bytes);
    chunk->mapped = bytes;
    return chunk;
}

// Removes the oldest freed mappings beyond the limit and returns them as a list.
static chunk_head* cut_mapped() {
    std::size_t bytes = 0;
    chunk_head** place = &store.mapped;
    for (; *place; place = &(*place)->next) {
        if (bytes + (*place)->mapped > mapped_bytes_kept) break;
        bytes += (*place)->mapped;
    }
    store.mapped_bytes = bytes;
    return std::exchange(*place, nullptr);
}

void unmap_chunk(chunk_head* chunk) {
    {
        std::lock_guard guard(store.lock);
        chunk->next = std::exchange(store.mapped, chunk);
        store.mapped_bytes += chunk->mapped;
        chunk = store.mapped_bytes > mapped_bytes_kept ? cut_mapped() : nullptr;
    }
    while (chunk) {
        chunk_head* const next = chunk->next;
        munmap(chunk, chunk->mapped);
        chunk = next;
    }
}

}  // namespace shr::heap_part

#endif
