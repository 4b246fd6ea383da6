#include "win/codememory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

namespace win {

code_memory::~code_memory() {
    for (const block& each : blocks_) munmap(each.start, each.size);
}

const std::byte* code_memory::add(std::span<const std::byte> code) {
    constexpr std::size_t usual_size = 1 << 16;
    const auto page = static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
    const std::size_t needed = (code.size() + page - 1) / page * page;
    if (blocks_.empty() || blocks_.back().size - blocks_.back().used < needed) {
        const std::size_t size = std::max(needed, usual_size);
        void* made = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (made == MAP_FAILED) return nullptr;
        blocks_.push_back({static_cast<std::byte*>(made), size, 0});
    }
    block& last = blocks_.back();
    std::byte* start = last.start + last.used;
    std::memcpy(start, code.data(), code.size());
    if (mprotect(start, needed, PROT_READ | PROT_EXEC) != 0) return nullptr;
    last.used += needed;
    return start;
}

}  // namespace win
