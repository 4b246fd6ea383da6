// Array values. A bounded array is one block: descriptor, bounds, items. An unbounded one grows by further
// blocks, each twice as large as the last, so items never move: lvalues, reference packets and holders keep
// their addresses.
#pragma once

#include "session.h"

// Describes array values and declares the functions that make, index, convert and free them.
// Declared bounds live in an ob_arraydef, from which ob_init_array makes an ob_array. Subscripts
// are first turned into one flat number with the help of the bounds; that number then picks an
// item, for an unbounded array through its ob_dynarray. Code that touches a descriptor directly
// has to ask is_unbounded first, since the shape decides whether items or elements leads to the
// values.
struct ob_dynarray;

struct ob_array_bound {
    // Signed, so a range may start at zero or below. The distance to upper can exceed
    // std::int32_t, as from -2147483648 to 2147483647, so widen before subtracting.
    std::int32_t lower;
    std::int32_t upper;
};

using ob_item_callback = std::uint32_t (*)(COB_THIS* session, ob_array* array, value_record* item);

struct ob_array {
    // With item_type, this is the item type handle taken apart: 0x00030001 gives item_type 3 and
    // item_group 1.
    std::uint16_t item_group;
    std::uint16_t item_type;
    std::uint16_t shape;  // 1 unbounded
    std::uint16_t item_flags;
    std::uint32_t count;  // of a bounded array
    std::uint16_t item_size;
    // The descriptor has no pointer to the bounds. They follow it in the block of a bounded array,
    // and this number tells how many there are.
    std::uint16_t dimensions;
    ob_item_callback item_callback;
    value_record* items;    // bounded: the first item
    ob_dynarray* elements;  // unbounded
    void* extra;
    std::uint16_t owns_items;

    // Any shape but 1 counts as bounded, so a further value would send callers to items and count.
    bool is_unbounded() const { return shape == 1; }
};

// Bounds as declared, in a pool.
struct ob_arraydef {
    // For example, 0x4002 is kind 1 with 2 dimensions, and 0x0001 is kind 0, unbounded, with 1.
    std::uint16_t dims;  // two bits of kind, 0 unbounded; then the number of dimensions
    std::uint16_t item_flags;
    // Stands for one bound per dimension, but sizeof covers a single one: 12 bytes, where three
    // dimensions take 4 + 3 * 8 = 28. Copying the structure by value loses the rest.
    ob_array_bound bounds[1];

    // Unbounded is 0 here but 1 in ob_array::shape, so the two numbers can't be compared or copied
    // across.
    unsigned kind() const { return dims >> 14; }
    unsigned dimensions() const { return dims & 0x3FFF; }
};

// An unbounded array's elements.
struct ob_dynarray {
    shr_heap* heap;
    shr_subpool subpool;
    std::uint16_t element_size;
    std::uint32_t used;
    // Room in all blocks together. If the first block holds 4 elements, three hold 4 + 8 + 16 =
    // 28. Index 13 is then in blocks[2], at offset 13 - 12 = 1.
    std::uint32_t allocated;
    std::uint32_t block_count;
    // Points back to the descriptor whose elements member leads here. A bytewise copy of that
    // descriptor would share this store, while owner still named the first array.
    ob_array* owner;
    ob_item_callback callback;
    // Doubling makes 32 blocks enough for every count that fits in used: even from a first block
    // of one element they hold 2^32 - 1.
    std::byte* blocks[32];
};

// The item type handle has the type in its high half and the group id in its low half.
OV_EXPORT ob_array* ob_narray_create_static(COB_THIS* session, shr_subpool subpool, std::uint32_t count,
                                            std::uint32_t item_type, std::uint16_t item_size,
                                            std::uint16_t dimensions, const ob_array_bound* bounds,
                                            std::uint16_t item_flags, std::uint32_t extra,
                                            std::uint16_t owns_items, ob_item_callback callback);
OV_EXPORT ob_array* ob_narray_create_dynamic(COB_THIS* session, shr_subpool subpool, std::uint32_t item_type,
                                             std::uint16_t item_size, std::uint16_t item_flags,
                                             std::uint32_t extra, std::uint16_t owns_items,
                                             ob_item_callback callback);
OV_EXPORT void ob_narray_free(COB_THIS* session, ob_array* array);
void ob_narray_clear(COB_THIS* session, ob_array* array);
ob_array* ob_narray_duplicate(COB_THIS* session, shr_subpool subpool, const ob_array* array);
// Null when the index is past the end and the array does not grow, or when memory runs out.
OV_EXPORT value_record* ob_dynarray_index(COB_THIS* session, ob_dynarray* elements, std::uint32_t index,
                                          std::uint32_t grow);
OV_EXPORT ob_flag ob_dynarray_grow(COB_THIS* session, ob_dynarray* elements, std::uint32_t count,
                                   std::uint32_t init);

// Packs kind and dimensions into dims: kind 2 with 3 dimensions becomes 0x8003. The caller
// provides the definition, which needs room for all bounds, not just for the one in the structure.
void ob_set_arraydef(COB_THIS* session, ob_arraydef* definition, std::uint32_t dimensions, std::int16_t kind,
                     const ob_array_bound* bounds);
OV_EXPORT std::uint32_t ob_get_array_len(COB_THIS* session, const ob_arraydef* definition);
ob_status ob_copy_array_bounds(COB_THIS* session, ob_arraydef** copy, const ob_arraydef* definition);
// The first subscript varies fastest.
std::uint32_t ob_array_calc_index(COB_THIS* session, std::uint32_t dimensions, const ob_array_bound* bounds,
                                  const std::int32_t* subscripts);
// No count of subscripts is passed, so there has to be one for each dimension of the array. With 3
// items along the first of two dimensions, subscripts one above each lower bound lead to the item
// 1 + 1 * 3 = 4 places after the first.
std::uint32_t ob_array_index_from_subscripts(COB_THIS* session, const ob_array* array,
                                             const std::int32_t* subscripts);
char16_t* ob_format_array_bounds(COB_THIS* session, std::uint32_t dimensions, const ob_array_bound* bounds,
                                 std::uint32_t unbounded);

ob_array* ob_init_array(COB_THIS* session, const ob_arraydef* definition, ob_group* group,
                        std::uint16_t item_type, std::uint32_t initialise);
void ob_init_array_field(COB_THIS* session, value_record* record, std::uint16_t group_id);
std::uint32_t ob_store_array_as_const(COB_THIS* session, ob_group* group, value_record* record);
// Has the signature of ob_item_callback, so it can be given to the create functions as their
// callback.
std::uint32_t ob_array_item_init_callback(COB_THIS* session, ob_array* array, value_record* item);
OV_EXPORT void ob_remove_array_data(COB_THIS* session, ob_array* array, std::uint16_t null);
void ob_reset_array_elements(COB_THIS* session, ob_array* array, std::uint32_t clear);
OV_EXPORT std::uint16_t ob_array_varinfo_nullval(COB_THIS* session, const ob_array* array);
OV_EXPORT void ob_array_set_varinfo_nullval(COB_THIS* session, ob_array* array, std::uint16_t null);

// Item numbers from 1, and from 0.
OV_EXPORT value_record* ob_array_index(COB_THIS* session, ob_array* array, std::uint32_t item,
                                       std::uint16_t* type);
// The first item is 0 here and 1 for ob_array_index; a number carried from one to the other is off
// by one.
OV_EXPORT value_record* ob_array_item(COB_THIS* session, ob_array* array, std::uint32_t item);
OV_EXPORT value_record* ot_array_index(COB_THIS* session, ob_array* array, std::uint32_t item);
OV_EXPORT std::uint32_t ob_array_get_index_from_subs(COB_THIS* session, const ob_array* array,
                                                     const std::int32_t* subscripts);
OV_EXPORT void ob_free_array(COB_THIS* session, ob_array* array);
OV_EXPORT ob_flag ob_convert_chararray_to_string(COB_THIS* session, value_record* record);

OV_EXPORT ob_class_hndl ot_array_class_hndl(COB_THIS* session, const ob_array* array);
OV_EXPORT std::uint16_t ot_array_class_id(COB_THIS* session, const ob_array* array);
OV_EXPORT std::uint16_t ot_array_num_dimensions(COB_THIS* session, const ob_array* array);
// Ask this rather than read ob_array::count, which holds for bounded arrays; an unbounded one
// keeps its numbers in its ob_dynarray.
OV_EXPORT std::uint32_t ot_array_num_items(COB_THIS* session, const ob_array* array);
OV_EXPORT ob_flag ot_is_array_unbounded(COB_THIS* session, const ob_array* array);
OV_EXPORT std::int16_t ot_array_free_data(COB_THIS* session, const ob_array* array);
OV_EXPORT void ot_array_set_free_data(COB_THIS* session, ob_array* array, std::uint16_t flag);
OV_EXPORT std::uint32_t ot_get_arraydef_no_dims(COB_THIS* session, const ob_arraydef* definition);
OV_EXPORT std::uint32_t ot_get_arraydef_style(COB_THIS* session, const ob_arraydef* definition);
OV_EXPORT std::uint16_t ot_get_arraydef_varinfo(COB_THIS* session, const ob_arraydef* definition);
OV_EXPORT ob_array_bound* ot_get_arraydef_bounds(COB_THIS* session, ob_arraydef* definition);
OV_EXPORT std::int32_t ot_get_arraydef_lower_bound(COB_THIS* session, const ob_arraydef* definition,
                                                   std::uint32_t dimension);
OV_EXPORT std::int32_t ot_get_arraydef_upper_bound(COB_THIS* session, const ob_arraydef* definition,
                                                   std::uint32_t dimension);
// count comes beside the bounds and has to agree with them: dimensions of 3 and 5 items need 15.
OV_EXPORT ob_array* ot_array_create_bounded(COB_THIS* session, std::uint32_t count, std::uint32_t type_handle,
                                            std::uint16_t item_flags, std::uint16_t dimensions,
                                            const ob_array_bound* bounds);
OV_EXPORT ob_array* ot_array_create_unbounded(COB_THIS* session, std::uint32_t type_handle,
                                              std::uint16_t item_flags);

OV_EXPORT ob_array* ot_copy_array(COB_THIS* session, ob_array* array);
OV_EXPORT void ot_free_array(COB_THIS* session, value_record* record);
OV_EXPORT ob_array* ot_get_array_values(COB_THIS* session, ob_array** array, std::uint32_t* count);
OV_EXPORT std::uint32_t ot_reset_array(COB_THIS* session, value_record* record, std::uint32_t count);

// To another item type or other bounds; the source is the caller's unless free_source is set. Null after an
// error.
ob_array* ot_convert_bounded_to_bounded(COB_THIS* session, ob_array* source, std::uint16_t item_type,
                                        std::uint32_t count, std::uint32_t dimensions,
                                        const ob_array_bound* bounds, std::uint32_t free_source);
// There is no free_source here, so the source stays the caller's, after a failure too.
ob_array* ot_convert_bounded_to_unbounded(COB_THIS* session, ob_array* source, std::uint16_t item_type);
ob_array* ot_convert_unbounded_to_bounded(COB_THIS* session, ob_array* source, std::uint16_t item_type,
                                          std::uint32_t count, std::uint32_t dimensions,
                                          const ob_array_bound* bounds);
ob_array* ot_convert_unbounded_to_unbounded(COB_THIS* session, ob_array* source, std::uint16_t item_type);
ob_array* ot_convert_any_to_bounded(COB_THIS* session, value_record* record, std::uint16_t item_type,
                                    std::uint32_t count, std::uint32_t dimensions,
                                    const ob_array_bound* bounds);
ob_array* ot_convert_any_to_unbounded(COB_THIS* session, value_record* record, std::uint16_t item_type);
OB_OBJECT* ot_convert_array_to_object(COB_THIS* session, ob_array* array, std::uint16_t class_id);
