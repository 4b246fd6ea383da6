// Heaps with sub-pools, and the process allocator.
//
// A heap belongs to one session. Its owner thread allocates and frees without a lock; other threads may do both
// too, at the price of one. Blocks come in size classes with free lists; a sub-pool is freed as a whole. A sub-pool
// selector knows its heap; 0 selects the heap's default pool.
#pragma once

#include <cstddef>
#include <cstdint>

struct shr_heap;
using shr_subpool = std::uint64_t;

shr_heap* shr_heap_create(std::size_t initial_size);
// The parent and the flags of the heap's makers are accepted and mean nothing here.
shr_heap* shr_heap_create_ex(shr_heap* parent, std::uint32_t flags);
void shr_heap_destroy(shr_heap* heap);
// The name shows in statistics and traces. The heap keeps a copy.
void shr_heap_set_name(shr_heap* heap, const char16_t* name);
const char16_t* shr_heap_name(const shr_heap* heap);
// The calling thread becomes the owner; the former owner must not use the heap at that moment.
void shr_heap_adopt(shr_heap* heap);

// Null when memory runs out or the size is absurd; a size of 0 gives a block of its own. Blocks are aligned to 16.
[[nodiscard]] void* shr_heap_alloc(shr_heap* heap, std::size_t bytes, shr_subpool subpool);
// Keeps the contents; on failure gives null and leaves the block. A null block allocates. The block stays in its
// sub-pool, the one given counts for a null block alone.
[[nodiscard]] void* shr_heap_realloc(shr_heap* heap, void* block, std::size_t bytes, shr_subpool subpool);
void shr_heap_free(shr_heap* heap, void* block);
[[nodiscard]] char16_t* shr_heap_strdup(shr_heap* heap, const char16_t* text, shr_subpool subpool);

shr_subpool shr_subpool_create(shr_heap* heap);
shr_subpool shr_subpool_get(shr_heap* heap);
// The size is a hint for how much the sub-pool takes from the system at a time.
shr_subpool shr_subpool_get_sized(shr_heap* heap, std::size_t block_size);
void shr_subpool_free(shr_heap* heap, shr_subpool subpool);
void shr_subpool_set_name(shr_subpool subpool, const char16_t* name);
const char16_t* shr_subpool_name(shr_subpool subpool);

struct shr_heap_statistics {
    std::size_t live_blocks;
    std::size_t live_bytes;  // as asked for
    std::size_t system_bytes;
};
shr_heap_statistics shr_heap_stats(const shr_heap* heap);
// Of one sub-pool, 0 the default pool.
shr_heap_statistics shr_subpool_stats(const shr_heap* heap, shr_subpool subpool);

[[nodiscard]] void* shr_new(std::size_t bytes);
[[nodiscard]] void* shr_realloc(void* block, std::size_t bytes);
void shr_delete(void* block);
[[nodiscard]] char16_t* shr_strdup(const char16_t* text);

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
