// Vectors for many numbers, whose large arrays use large pages.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <new>
#include <span>
#include <vector>

#include "shr/largepages.h"

namespace gridlet {

template <typename T>
class large_pages {
  public:
    using value_type = T;
    using is_always_equal = std::true_type;

    large_pages() = default;
    template <typename Other>
    large_pages(const large_pages<Other>&) {}

    T* allocate(std::size_t count) {
        const std::size_t size = count * sizeof(T);
        if (size < shr::large_page) return std::allocator<T>().allocate(count);
        void* block = std::aligned_alloc(shr::large_page,
                                         (size + shr::large_page - 1) / shr::large_page * shr::large_page);
        if (!block) throw std::bad_alloc();
        shr::want_large_pages(block, size);
        return static_cast<T*>(block);
    }
    void deallocate(T* block, std::size_t count) {
        if (count * sizeof(T) < shr::large_page)
            std::allocator<T>().deallocate(block, count);
        else
            std::free(block);
    }
    friend bool operator==(large_pages, large_pages) { return true; }
};

template <typename T>
using numbers = std::vector<T, large_pages<T>>;

// An allocator for arrays that are written before they are read: resize() leaves new numbers uninitialised.
template <typename T>
class uncleared : public large_pages<T> {
  public:
    template <typename Other>
    struct rebind {
        using other = uncleared<Other>;
    };
    uncleared() = default;
    template <typename Other>
    uncleared(const uncleared<Other>&) {}
    template <typename Made, typename... From>
    void construct(Made* place, From&&... from) {
        if constexpr (sizeof...(from) == 0)
            ::new (static_cast<void*>(place)) Made;
        else
            ::new (static_cast<void*>(place)) Made(std::forward<From>(from)...);
    }
};

template <typename T>
using scratch = std::vector<T, uncleared<T>>;

// Prefetches the cell of a later row. The cells of sorted rows are scattered in memory; fetching them ahead
// halves the time.
template <typename Cells>
void fetch_ahead(const Cells& cells, std::span<const std::uint32_t> rows, std::size_t at) {
    constexpr std::size_t ahead = 24;
    if (at + ahead < rows.size()) __builtin_prefetch(cells.data() + rows[at + ahead]);
}

}  // namespace gridlet
