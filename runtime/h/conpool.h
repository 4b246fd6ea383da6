// Constant pools: growable blocks that hold names and constants. Everything else names an item by its offset,
// so a pool is stored and read as one block. A pool made at run time shares equal texts; blobs are shared
// when length and bytes are equal. Adding may move the block: keep offsets, not addresses.
#pragma once

#include "session.h"

// Not part of an offset: set in references to a group's pool, clear in references to a routine's.
inline constexpr std::uint32_t group_pool_reference = 0x80000000;
inline constexpr std::uint32_t no_offset = 0xFFFF;

enum conpool_kind : std::uint16_t {
    conpool_text = 0,
    conpool_array_bounds = 8,
    conpool_argument = 7,
    conpool_stored_value = 15,
    conpool_attribute_functions = 17,
    conpool_array = 19,
    conpool_throws = 22,
    conpool_value64 = 23
};

struct ob_conpool_mapping {
    std::uint32_t offset;
    std::uint16_t kind;
    std::uint16_t count;
};
static_assert(sizeof(ob_conpool_mapping) == 8);

struct ob_conpool {
    std::uint32_t capacity;
    std::uint32_t mapping_capacity;
    std::byte* data;
    ob_conpool_mapping* mapping;
    std::uint32_t grow_by;
    std::uint32_t used;
    std::uint32_t mapping_used;
    shr_subpool subpool;
    struct shr_hash* strings;  // null in a pool read from an entry

    std::byte* item(std::uint32_t offset) const { return data + (offset & ~group_pool_reference); }
    const char16_t* text(std::uint32_t offset) const {
        return reinterpret_cast<const char16_t*>(item(offset));
    }
};

ob_conpool* ob_init_conpool(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
// Offset of the item, 65535 when it can't be stored.
std::uint32_t ob_add_const_data(COB_THIS* session, ob_conpool* pool, const void* data, std::uint16_t kind,
                                std::uint32_t count, std::uint32_t size);
void ob_del_conpool(COB_THIS* session, ob_conpool* pool);
std::uint32_t ob_const_write(COB_THIS* session, ob_conpool* pool);
ob_conpool* ob_const_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool, bool convert);
ob_conpool* ob_const_read_chg(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
ob_conpool* ob_old_const_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
