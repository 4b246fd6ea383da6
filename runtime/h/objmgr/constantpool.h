// Constant pools: growable blocks that hold names and constants. Everything else names an item by its offset,
// so a pool is stored and read as one block. A pool made at run time shares equal texts and blobs. Adding may
// move the block: keep offsets, not addresses.
//
// Zeros follow the last item, so every even offset below the used size is a text that ends. Code that reads
// offsets from an entry checks them once with the functions below; after that they are used as they are.
#pragma once

#include <atomic>

#include "objmgr/session.h"

// Set in references to a group's pool, clear in references to a routine's. It is not part of the offset.
inline constexpr std::uint32_t group_pool_reference = 0x80000000;
inline constexpr std::uint32_t no_offset = 0xFFFF;

enum conpool_kind : std::uint16_t {
#define POOL_ITEM(name, alignment, size, told) conpool_##name,
#include "objmgr/poolitems.def"
#undef POOL_ITEM
};

// An item or several of one kind in a pool. Texts are not listed.
struct ob_conpool_mapping {
    std::uint32_t offset;
    std::uint16_t kind;
    std::uint16_t count;
};
static_assert(sizeof(ob_conpool_mapping) == 8);

// The constant of an array; behind it stand the bounds of each dimension, then the items.
struct ob_array_constant {
    std::uint16_t item_group;  // 65535 for items of a simple type
    std::uint16_t item_type;
    std::uint16_t shape;  // 1 unbounded
    std::uint16_t item_flags;
    std::uint32_t count;
    std::uint16_t item_size;
    std::uint16_t dimensions;
    std::uint32_t spare[7];

    std::uint64_t size() const {
        return sizeof *this + dimensions * std::uint64_t{8} + count * std::uint64_t{sizeof(value_record)};
    }
    // Two 32-bit numbers for each dimension: lower and upper bound.
    const std::int32_t* bounds() const { return reinterpret_cast<const std::int32_t*>(this + 1); }
    const value_record* items() const {
        return reinterpret_cast<const value_record*>(bounds() + 2 * dimensions);
    }
};
static_assert(sizeof(ob_array_constant) == 44);

struct ob_pool_index;
struct ob_symtab;

struct ob_conpool {
    std::uint32_t capacity;
    std::uint32_t mapping_capacity;
    std::byte* data;
    ob_conpool_mapping* mapping;
    std::uint32_t grow_by;
    std::uint32_t used;
    std::uint32_t mapping_used;
    shr_subpool subpool;
    ob_pool_index* strings;  // finds equal texts and blobs; null in a pool read from an entry
    // The index of the names that the pool holds for a table, made at the first lookup (namedtable.h).
    std::atomic<ob_symtab*> symbols;

    std::byte* item(std::uint32_t offset) const { return data + (offset & ~group_pool_reference); }
    const char16_t* text(std::uint32_t offset) const {
        return reinterpret_cast<const char16_t*>(item(offset));
    }

    bool holds(std::uint32_t offset, std::uint64_t size) const {
        offset &= ~group_pool_reference;
        return offset <= used && size <= used - offset;
    }
    bool holds_text(std::uint32_t offset) const {
        offset &= ~group_pool_reference;
        return offset < used && offset % sizeof(char16_t) == 0;
    }
    // Null when the array does not lie whole in the pool.
    const ob_array_constant* array(std::uint32_t offset) const {
        if (!holds(offset, sizeof(ob_array_constant))) return nullptr;
        auto* constant = reinterpret_cast<const ob_array_constant*>(item(offset));
        return holds(offset, constant->size()) ? constant : nullptr;
    }
};

// Returns null when memory runs out, as all functions do that make or read a pool.
ob_conpool* ob_init_conpool(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
// Returns the offset of the item, 65535 when it can't be stored.
OV_EXPORT std::uint32_t ob_add_const_data(COB_THIS* session, ob_conpool* pool, const void* data,
                                          std::uint16_t kind, std::uint32_t count, std::uint32_t size);
namespace objmgr {
// Adds a text to a pool of any kind. Returns its offset, 65535 when it can't be stored.
std::uint32_t add_text(COB_THIS* session, ob_conpool* pool, const char16_t* text);
}  // namespace objmgr
void ob_del_conpool(COB_THIS* session, ob_conpool* pool);
std::uint32_t ob_const_write(COB_THIS* session, ob_conpool* pool);
// `checks` has the mapping checked, which otherwise stays as stored.
ob_conpool* ob_const_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool, bool checks);
// Read older forms of pools: with mapping entries whose kind comes first, and without a mapping.
ob_conpool* ob_const_read_chg(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
ob_conpool* ob_old_const_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);

namespace objmgr {

// A value as tables and instance images store it. A pointer has no meaning there, so what is in the heap is
// stored as null. A 64-bit integer is cut to 32 bits, with its sign; what does not fit needs a constant of
// its own.
struct stored_value {
    std::uint32_t bits;
    std::uint16_t flags;
    std::uint16_t type;

    stored_value() = default;
    explicit stored_value(const value_record& value);
    value_record load() const;
};
static_assert(sizeof(stored_value) == 8);
inline bool fits_stored_value(const value_record& value) {
    return value.is_array() || value.kind() != storage_kind::inline64 ||
           value.as_longptr() == static_cast<std::int32_t>(value.bits);
}

// Whether the constant that a value refers to lies whole in its pool. True for values without a constant.
// `routine_pool` is null for values that belong to no routine.
bool constant_fits(const value_record& value, const ob_conpool* group_pool, const ob_conpool* routine_pool);

}  // namespace objmgr
