// Array values. A bounded array is one block: descriptor, bounds, items. An unbounded one grows by further
// blocks, each twice as large as the last, so items never move: lvalues, reference packets and holders keep
// their addresses.
//
// A function that makes an array or reaches an item gives null after a runtime error, and its caller returns
// at once: 20503 for reversed bounds and positions past them, 20608 for more items than there can be. Nothing
// has changed then.
#pragma once

#include <span>

#include "objmgr/session.h"

struct ob_array_bound {
    std::int32_t lower;
    std::int32_t upper;
};

// Gives a new item its initial value. When it returns 0, the items after this one are not initialised.
using ob_item_callback = std::uint32_t (*)(COB_THIS* session, ob_array* array, value_record* item);

// The size of all items in bytes must fit into 32 bits.
inline constexpr std::uint32_t largest_item_count = 0xFFFFFFFF / sizeof(value_record);

// The items of an unbounded array; its ob_array lies directly before this. The first block has 8 items and
// each further one twice as many, so the highest bit of an index plus 8 tells the block. Stored for a block
// is its address less the size of (first index + 8) items: one multiplication and one addition then give an
// item. An array with more blocks than fit into `blocks` has a separate table.
struct ob_dynarray {
    static constexpr std::uint32_t first_block = 8;
    static constexpr unsigned first_bit = 3, far_bit = 8, last_bit = 28;
    static constexpr std::uint32_t near_room = (1u << far_bit) - first_block;
    static_assert(std::uint64_t{largest_item_count} + first_block <= 1u << (last_bit + 1));

    std::uint32_t used;
    std::uint32_t room;     // items that fit into the allocated blocks
    std::uintptr_t* table;  // `blocks`, or a longer table of all blocks
    std::uintptr_t blocks[far_bit - first_bit];

    static unsigned block_bit(std::uint32_t index) {
        return 31 - static_cast<unsigned>(__builtin_clz(index + first_block));
    }
    // The caller keeps the index below `room`.
    value_record* at(std::uint32_t index) const {
        std::uintptr_t place = index + first_block;
        const std::uintptr_t* named = blocks;
        if (index >= near_room) [[unlikely]]
            named = table;
        return reinterpret_cast<value_record*>(named[std::size_t{block_bit(index)} - first_bit] +
                                               place * sizeof(value_record));
    }
    ob_array* owner();
};

struct ob_array {
    std::uint16_t item_group;  // 65535 for items of a simple type
    std::uint16_t shape;       // `unbounded`, `lending`, or 0 when bounded
    std::uint16_t item_flags;  // of new items; the null bit also says whether the array is null
    std::uint16_t item_type;   // directly after the flags, as in value_record
    std::uint32_t count;       // of a bounded array, else 0
    std::uint16_t dimensions;
    bool owns_items;
    bool plain_items;  // all new items have the same bytes and own no data
    union {
        value_record* items;  // of a bounded array
        ob_array* partner;    // unbounded: the array that borrows the items, or lends them (lentitems.cpp)
    };
    COB_THIS* session;
    shr_subpool subpool;
    ob_item_callback item_callback;
    // The class of items that are structures, once their objects are known to be plain (objects.h).
    class OB_RUNTIME_CLASS* structure;

    // Code that looks for exactly `unbounded` never touches an array whose items are lent to another.
    static constexpr std::uint16_t unbounded = 1, lending = 3;

    // Items of type any may have got a text after they were made.
    bool may_own_cells() const { return !plain_items || item_type == type_any; }
    bool is_unbounded() const { return shape & unbounded; }
    bool is_lending() const { return shape == lending; }
    bool is_borrowing() const { return shape == unbounded && partner; }
    // Returns the group whose class numbers item_type uses. It belongs to the array: the variable or field
    // that holds the array may be of another group.
    std::uint16_t group_of_items(std::uint16_t otherwise) const {
        return item_group == no_index ? otherwise : item_group;
    }
    // Only for an unbounded array.
    ob_dynarray* elements() { return reinterpret_cast<ob_dynarray*>(this + 1); }
    const ob_dynarray* elements() const { return reinterpret_cast<const ob_dynarray*>(this + 1); }
    std::uint32_t size() const { return is_unbounded() ? elements()->used : count; }
    // Bounds of a bounded array, one for each dimension.
    ob_array_bound* bounds() { return reinterpret_cast<ob_array_bound*>(this + 1); }
    const ob_array_bound* bounds() const { return reinterpret_cast<const ob_array_bound*>(this + 1); }

    // Returns the items from `index` on that are adjacent in memory. This loop visits all items:
    //     for (std::uint32_t i = 0; i < array->size();) { auto run = array->run(i); ...; i += run.size(); }
    std::span<value_record> run(std::uint32_t index) const {
        if (!is_unbounded()) return {items + index, count - index};
        std::uint32_t block_end = (2u << ob_dynarray::block_bit(index)) - ob_dynarray::first_block;
        return {elements()->at(index), (block_end < elements()->used ? block_end : elements()->used) - index};
    }
};

inline ob_array* ob_dynarray::owner() { return reinterpret_cast<ob_array*>(this) - 1; }

namespace objmgr {
// Makes an unbounded array long enough for the index, and returns the item. Ends the lending of its items.
value_record* reach_item(ob_array* array, std::uint32_t index);

// Like reach_item, but runs no script and raises no error: returns false then, and may have added some items.
bool reach_item_quietly(ob_array* array, std::uint32_t index);
}  // namespace objmgr

// The item at a position from 0. An unbounded array grows to reach it.
inline value_record* array_item(ob_array* array, std::uint32_t index) {
    if (array->shape == ob_array::unbounded) {
        if (index < array->elements()->used) [[likely]]
            return array->elements()->at(index);
    } else if (!array->is_unbounded() && index < array->count) [[likely]] {
        return array->items + index;
    }
    return objmgr::reach_item(array, index);
}

// The declared bounds of an array, as constant pools hold them.
struct ob_arraydef {
    std::uint16_t dims;  // upper 2 bits: kind, 0 unbounded; the others: number of dimensions
    std::uint16_t item_flags;
    ob_array_bound bounds[1];

    unsigned kind() const { return dims >> 14; }
    unsigned dimensions() const { return dims & 0x3FFF; }
};

// `item_type` has the type in its high half and the group id in its low half. `item_flags` without a storage
// kind get that of the type. `item_size` is always 12, `extra` unused. Without a callback items are zero.
OV_EXPORT ob_array* ob_narray_create_static(COB_THIS* session, shr_subpool subpool, std::uint32_t count,
                                            std::uint32_t item_type, std::uint16_t item_size,
                                            std::uint16_t dimensions, const ob_array_bound* bounds,
                                            std::uint16_t item_flags, std::uint32_t extra,
                                            std::uint16_t owns_items, ob_item_callback callback);
OV_EXPORT ob_array* ob_narray_create_dynamic(COB_THIS* session, shr_subpool subpool, std::uint32_t item_type,
                                             std::uint16_t item_size, std::uint16_t item_flags,
                                             std::uint32_t extra, std::uint16_t owns_items,
                                             ob_item_callback callback);
// These three neither free nor copy the data that the items own.
OV_EXPORT void ob_narray_free(COB_THIS* session, ob_array* array);
void ob_narray_clear(COB_THIS* session, ob_array* array);
ob_array* ob_narray_duplicate(COB_THIS* session, shr_subpool subpool, const ob_array* array);
// Returns null for an index past the end, unless `grow` is set.
OV_EXPORT value_record* ob_dynarray_index(COB_THIS* session, ob_dynarray* elements, std::uint32_t index,
                                          std::uint32_t grow);
// Make the array long enough for `count` items or for the index. New items are zero unless `init` is set.
OV_EXPORT ob_flag ob_dynarray_grow(COB_THIS* session, ob_dynarray* elements, std::uint32_t count,
                                   std::uint32_t init);
OV_EXPORT ob_flag ob_dynarray_extend(ob_dynarray* elements, std::uint32_t index, std::uint32_t init);

// Returns 0 for reversed bounds, and 0xFFFFFFFF, which no array can have, for numbers beyond 32 bits.
OV_EXPORT std::uint32_t ob_count_array_items(std::uint32_t dimensions, const ob_array_bound* bounds);
void ob_set_arraydef(COB_THIS* session, ob_arraydef* definition, std::uint32_t dimensions, std::int16_t kind,
                     const ob_array_bound* bounds);
OV_EXPORT std::uint32_t ob_get_array_len(COB_THIS* session, const ob_arraydef* definition);
ob_status ob_copy_array_bounds(COB_THIS* session, ob_arraydef** copy, const ob_arraydef* definition);
// The first subscript varies fastest.
std::uint32_t ob_array_calc_index(COB_THIS* session, std::uint32_t dimensions, const ob_array_bound* bounds,
                                  const std::int32_t* subscripts);
std::uint32_t ob_array_index_from_subscripts(COB_THIS* session, const ob_array* array,
                                             const std::int32_t* subscripts);
char16_t* ob_format_array_bounds(COB_THIS* session, std::uint32_t dimensions, const ob_array_bound* bounds,
                                 std::uint32_t unbounded);

ob_array* ob_init_array(COB_THIS* session, const ob_arraydef* definition, ob_group* group,
                        std::uint16_t item_type, std::uint32_t initialise);
void ob_init_array_field(COB_THIS* session, value_record* record, std::uint16_t group_id);
std::uint32_t ob_store_array_as_const(COB_THIS* session, ob_group* group, value_record* record);
std::uint32_t ob_array_item_init_callback(COB_THIS* session, ob_array* array, value_record* item);
OV_EXPORT void ob_remove_array_data(COB_THIS* session, ob_array* array, std::uint16_t null);
void ob_reset_array_elements(COB_THIS* session, ob_array* array, std::uint32_t clear);
OV_EXPORT std::uint16_t ob_array_varinfo_nullval(COB_THIS* session, const ob_array* array);
OV_EXPORT void ob_array_set_varinfo_nullval(COB_THIS* session, ob_array* array, std::uint16_t null);

// `item` counts from 1.
OV_EXPORT value_record* ob_array_index(COB_THIS* session, ob_array* array, std::uint32_t item,
                                       std::uint16_t* type);
OV_EXPORT value_record* ob_array_item(COB_THIS* session, ob_array* array, std::uint32_t item);
OV_EXPORT std::uint32_t ob_array_get_index_from_subs(COB_THIS* session, const ob_array* array,
                                                     const std::int32_t* subscripts);
OV_EXPORT void ob_free_array(COB_THIS* session, ob_array* array);
OV_EXPORT ob_flag ob_convert_chararray_to_string(COB_THIS* session, value_record* record);
