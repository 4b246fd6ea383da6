// Pages of 2 MB for large blocks, instead of thousands of small ones: on virtual machines new pages are slow.
#pragma once

#include <sys/mman.h>

#include <cstddef>
#include <cstdint>

namespace shr {

inline constexpr std::size_t large_page = std::size_t{2} << 20;

// To be called before the block is written. The ends of the block that don't fill a large page get small
// ones.
inline void want_large_pages(void* block, std::size_t size) {
    const auto address = reinterpret_cast<std::uintptr_t>(block);
    const std::uintptr_t start = (address + large_page - 1) / large_page * large_page;
    if (start < address + size)
        (void)madvise(reinterpret_cast<void*>(start), address + size - start, MADV_HUGEPAGE);
}

}  // namespace shr
