// The parameter blocks of external calls. Their usable area starts 8 bytes after the start of their
// allocation.
#include "objmgr/session.h"

namespace {

constexpr std::size_t block_head = 8;
constexpr std::size_t block_overhead = 16;

void* allocation_of(void* block) { return block ? static_cast<std::byte*>(block) - block_head : nullptr; }

}  // namespace

void* ot_realloc_extcall_block(COB_THIS* session, void* block, std::uint32_t size, std::uint64_t subpool) {
    void* allocation = shr_heap_realloc(session->heap, allocation_of(block), size + block_overhead, subpool);
    return allocation ? static_cast<std::byte*>(allocation) + block_head : nullptr;
}

void ot_free_extcall_block(COB_THIS* session, void* block) {
    if (block) shr_heap_free(session->heap, allocation_of(block));
}
