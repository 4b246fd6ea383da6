// Heaps with sub-pools, and the process allocator.
//
// A heap belongs to one session. Its owner thread allocates and frees without a lock, other threads with one.
// A sub-pool is freed as a whole. A shr_subpool also tells its heap, so the heap that is given beside it
// doesn't count; 0 stands for the heap's default pool. heap.cpp explains the structure. Under the address
// sanitizer each block is a block of malloc.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#if defined(__SANITIZE_ADDRESS__)
#define OV_HEAP_CHECKED 1
#elif defined(__has_feature)
#if __has_feature(address_sanitizer)
#define OV_HEAP_CHECKED 1
#endif
#endif
#ifndef OV_HEAP_CHECKED
#define OV_HEAP_CHECKED 0
#endif

struct shr_heap;
using shr_subpool = std::uint64_t;

shr_heap* shr_heap_create(std::size_t initial_size);
// The parent and the flags are ignored.
shr_heap* shr_heap_create_ex(shr_heap* parent, std::uint32_t flags);
void shr_heap_destroy(shr_heap* heap);
// The name shows in statistics and traces. The heap keeps a copy.
void shr_heap_set_name(shr_heap* heap, const char16_t* name);
const char16_t* shr_heap_name(const shr_heap* heap);
// The calling thread becomes the owner; the former owner must not use the heap at that moment.
void shr_heap_adopt(shr_heap* heap);

// Returns null when memory runs out or the size is absurd; 0 bytes are a block, too. Blocks are aligned to
// 16.
[[nodiscard]] void* shr_heap_alloc(shr_heap* heap, std::size_t bytes, shr_subpool subpool);
// Keeps the contents. On failure returns null and leaves the block as it was. A null block is allocated in
// `subpool`; any other block stays in its own sub-pool.
[[nodiscard]] void* shr_heap_realloc(shr_heap* heap, void* block, std::size_t bytes, shr_subpool subpool);
void shr_heap_free(shr_heap* heap, void* block);
[[nodiscard]] char16_t* shr_heap_strdup(shr_heap* heap, const char16_t* text, shr_subpool subpool);

// A measured block stores its size and a number of the caller's, for instance the length of a text in it. It
// is aligned to 8 bytes, and freed like any other; a realloc gives a plain block.
[[nodiscard]] void* shr_heap_alloc_measured(shr_heap* heap, std::size_t bytes, shr_subpool subpool);
struct shr_block_measure {
    std::uint32_t* number;  // null for a plain block
    std::size_t size;
};
// The block must come from a heap.
shr_block_measure shr_heap_measure(void* block);

shr_subpool shr_subpool_create(shr_heap* heap);
shr_subpool shr_subpool_get(shr_heap* heap);
// For heaps that many threads use: the sub-pool belongs to the calling thread, even when another one owns the
// heap. The size is ignored.
shr_subpool shr_subpool_get_sized(shr_heap* heap, std::size_t block_size);
void shr_subpool_free(shr_heap* heap, shr_subpool subpool);
void shr_subpool_set_name(shr_subpool subpool, const char16_t* name);
const char16_t* shr_subpool_name(shr_subpool subpool);

// Exact on the owner thread; on others the owner's free blocks count as live.
struct shr_heap_statistics {
    std::size_t live_blocks;
    std::size_t live_bytes;    // rounded up to size classes
    std::size_t system_bytes;  // pages taken from the system
};
shr_heap_statistics shr_heap_stats(const shr_heap* heap);
// Counts of one sub-pool, 0 the default pool.
shr_heap_statistics shr_subpool_stats(const shr_heap* heap, shr_subpool subpool);

// For tests: the Nth allocation from now fails, counted over all heaps and the process allocator, and only
// that one; 0 switches this off. Returns how many allocations were left to go: above 0 when none has failed.
std::uint64_t shr_fail_allocation(std::uint64_t nth);

[[nodiscard]] void* shr_new(std::size_t bytes);
[[nodiscard]] void* shr_realloc(void* block, std::size_t bytes);
void shr_delete(void* block);
[[nodiscard]] char16_t* shr_strdup(const char16_t* text);

#if !OV_HEAP_CHECKED
// The fast path of allocating and freeing, for the owner thread while the size's free list has a block.
namespace shr::heap_part {

inline constexpr std::size_t chunk_size = 1 << 20, slice_size = 1024, class_count = 52, quick_limit = 1024;
// Measured blocks have classes of their own, behind those of the plain ones. Number and size lie in front of
// a block, so its address is 8 above a multiple of 16, which tells it from a plain one.
inline constexpr std::size_t all_classes = 2 * class_count;
struct measure {
    std::uint32_t number, size;
};
inline measure& measure_of(void* block) { return static_cast<measure*>(block)[-1]; }
inline bool is_measured(const void* block) {
    return reinterpret_cast<std::uintptr_t>(block) & sizeof(measure);
}

// The first 8 classes are 16 bytes apart; then there are 4 classes up to each doubling.
constexpr unsigned class_of(std::size_t bytes) {
    if (bytes <= 128) return bytes == 0 ? 0 : static_cast<unsigned>((bytes - 1) / 16);
    unsigned top = 63 - static_cast<unsigned>(__builtin_clzll(bytes - 1));
    return 8 + (top - 7) * 4 + ((bytes - 1) >> (top - 2) & 3);
}

constexpr std::size_t size_of(unsigned size_class) {
    if (size_class >= class_count) size_class -= class_count;
    if (size_class < 8) return (size_class + 1) * 16;
    return std::size_t{5 + (size_class - 8) % 4} << ((size_class - 8) / 4 + 5);
}

struct quick_classes {
    std::uint8_t of[quick_limit / 16 + 1];  // the class of a size in units of 16 bytes, rounded up
    std::uint32_t size[class_count];
    constexpr quick_classes() : of(), size() {
        for (unsigned i = 0; i < class_count; ++i) size[i] = static_cast<std::uint32_t>(size_of(i));
        for (unsigned i = 0; i < sizeof of; ++i) of[i] = static_cast<std::uint8_t>(class_of(i * 16));
    }
};
inline constexpr quick_classes classes;

struct pool;
struct free_block {
    free_block* next;
};
struct shelf {
    std::atomic<const void*> owner;  // a thread; null: the shelf is used under the heap's lock
    free_block* free[all_classes];
    pool* home;
};
struct chunk {
    shelf* home;
    std::uint8_t slice_class[chunk_size / slice_size];
};

inline chunk* chunk_of(void* block) {
    return reinterpret_cast<chunk*>(reinterpret_cast<std::uintptr_t>(block) & ~(chunk_size - 1));
}
inline unsigned class_in(const chunk* chunk, void* block) {
    return chunk->slice_class[reinterpret_cast<std::uintptr_t>(block) % chunk_size / slice_size];
}

extern std::atomic<bool> failing;
void* allocate(shelf* shelf, std::size_t bytes);
void* allocate_measured(shelf* shelf, std::size_t bytes);
void release(void* block);
std::size_t size_of_large(void* block);

// Returns null when the fast path can't be taken.
template <bool measured>
inline void* take_quickly(shelf* from, std::size_t bytes) {
    constexpr std::size_t before = measured ? sizeof(measure) : 0;
    if (bytes > quick_limit - before ||
        from->owner.load(std::memory_order_relaxed) != __builtin_thread_pointer() ||
        failing.load(std::memory_order_relaxed)) [[unlikely]]
        return nullptr;
    free_block*& list = from->free[(measured ? class_count : 0) + classes.of[(bytes + before + 15) / 16]];
    free_block* block = list;
    if (block) [[likely]]
        list = block->next;
    return block;
}
// Heaps and pools both begin with a shelf.
inline shelf* shelf_of(shr_heap* heap, shr_subpool subpool) {
    return subpool ? reinterpret_cast<shelf*>(subpool) : reinterpret_cast<shelf*>(heap);
}

}  // namespace shr::heap_part

inline void* shr_heap_alloc(shr_heap* heap, std::size_t bytes, shr_subpool subpool) {
    using namespace shr::heap_part;
    shelf* from = shelf_of(heap, subpool);
    void* block = take_quickly<false>(from, bytes);
    return block ? block : allocate(from, bytes);
}

inline void* shr_heap_alloc_measured(shr_heap* heap, std::size_t bytes, shr_subpool subpool) {
    using namespace shr::heap_part;
    shelf* from = shelf_of(heap, subpool);
    void* block = take_quickly<true>(from, bytes);
    if (!block) [[unlikely]]
        return allocate_measured(from, bytes);
    measure_of(block).number = 0;
    return block;
}

inline void shr_heap_free(shr_heap*, void* block) {
    using namespace shr::heap_part;
    if (!block) return;
    chunk* chunk = chunk_of(block);
    shelf* home = chunk->home;
    if (home->owner.load(std::memory_order_relaxed) == __builtin_thread_pointer()) [[likely]] {
        free_block*& list = home->free[class_in(chunk, block)];
        auto* freed = static_cast<free_block*>(block);
        freed->next = list;
        list = freed;
        return;
    }
    release(block);
}

inline shr_block_measure shr_heap_measure(void* block) {
    using namespace shr::heap_part;
    if (is_measured(block)) return {&measure_of(block).number, measure_of(block).size};
    unsigned size_class = class_in(chunk_of(block), block);
    return {nullptr, size_class < class_count ? classes.size[size_class] : size_of_large(block)};
}
#endif

namespace shr {

// Holds a block of a heap until it is handed on with release().
template <typename T>
class heap_owner {
  public:
    heap_owner() = default;
    heap_owner(shr_heap* heap, T* block) : heap_(heap), block_(block) {}
    heap_owner(heap_owner&& other) noexcept : heap_(other.heap_), block_(other.release()) {}
    heap_owner& operator=(heap_owner&& other) noexcept {
        if (this != &other) {
            reset();
            heap_ = other.heap_;
            block_ = other.release();
        }
        return *this;
    }
    ~heap_owner() { reset(); }

    T* get() const { return block_; }
    T* operator->() const { return block_; }
    explicit operator bool() const { return block_ != nullptr; }
    [[nodiscard]] T* release() {
        T* block = block_;
        block_ = nullptr;
        return block;
    }
    void reset() {
        if (block_) shr_heap_free(heap_, block_);
        block_ = nullptr;
    }

  private:
    shr_heap* heap_ = nullptr;
    T* block_ = nullptr;
};

}  // namespace shr
