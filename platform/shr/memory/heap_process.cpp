// The process allocator, and the switch with which tests make an allocation fail.
#include <cstdlib>
#include <cstring>
#include <string>

#include "heap_pool.h"

namespace shr::heap_part {

std::atomic<bool> failing{false};
static std::atomic<std::int64_t> left_to_go{0};

bool fails_now() {
    return failing.load(std::memory_order_relaxed) && left_to_go.fetch_sub(1, std::memory_order_relaxed) == 1;
}

}  // namespace shr::heap_part

std::uint64_t shr_fail_allocation(std::uint64_t nth) {
    using namespace shr::heap_part;
    std::int64_t left = left_to_go.exchange(static_cast<std::int64_t>(nth), std::memory_order_relaxed);
    failing.store(nth != 0, std::memory_order_relaxed);
    return left > 0 ? static_cast<std::uint64_t>(left) : 0;
}

void* shr_new(std::size_t bytes) {
    if (shr::heap_part::fails_now()) return nullptr;
    return std::malloc(bytes ? bytes : 1);
}

void* shr_realloc(void* block, std::size_t bytes) {
    if (shr::heap_part::fails_now()) return nullptr;
    return std::realloc(block, bytes ? bytes : 1);
}

void shr_delete(void* block) { std::free(block); }

char16_t* shr_strdup(const char16_t* text) {
    if (!text) return nullptr;
    std::size_t bytes = (std::char_traits<char16_t>::length(text) + 1) * sizeof(char16_t);
    void* copy = shr_new(bytes);
    return copy ? static_cast<char16_t*>(std::memcpy(copy, text, bytes)) : nullptr;
}
