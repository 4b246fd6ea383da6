// Arrays as values: their initial form, the data of their items, and their way into a constant pool and back.
#include "objectparts.h"
#include "objmgr/arrays.h"
#include "objmgr/calls.h"
#include "objmgr/constantpool.h"
#include "objmgr/group.h"
#include "objmgr/plainvalues.h"
#include "objmgr/prepareditems.h"
#include "objmgr/variables.h"
#include "values/arrays.h"
#include "values/convert.h"

namespace {

// Gives an item its own copy of a constant, or the data that its type needs.
void complete_item(COB_THIS* session, ob_group* group, value_record* item) {
    if (!item->is_array()) ot_init_value_storage(session, group, item);
    item->flags &= ~value_flag::declared;
}

// The last release of an object runs its destructor, which may change the array.
void release_items(COB_THIS* session, ob_array* array) {
    for (std::uint32_t i = 0; i < array->size();) {
        std::span<value_record> run = array->run(i);
        auto item = std::find_if(run.begin(), run.end(), [](const value_record& each) {
            return each.kind() == storage_kind::heap && each.bits;
        });
        i += static_cast<std::uint32_t>(item - run.begin());
        if (item == run.end()) continue;
        ot_free_out_node(session, &*item);
        ++i;
    }
}

void reset_items(COB_THIS* session, ob_array* array, bool initialise) {
    ob_group* group = initialise ? find_group(session, array->item_group) : nullptr;
    for (std::uint32_t i = 0; i < array->size(); ++i) {
        value_record* item = array_item(array, i);
        if (!ot_type_loc(session, item)) continue;
        ot_free_out_node(session, item);
        ot_init_data_node(session, item, item->type, item->flags);
        if (initialise) complete_item(session, group, item);
    }
}

ob_array* make_array(COB_THIS* session, const ob_array_constant& constant, std::uint16_t group_id) {
    std::uint32_t handle = objmgr::item_handle(group_id, constant.item_type);
    if (constant.shape == ob_array::unbounded) {
        ob_array* array = ot_array_create_unbounded(session, handle, constant.item_flags);
        if (!array || ob_dynarray_grow(session, array->elements(), constant.count, 0)) return array;
        ob_narray_free(session, array);
        return nullptr;
    }
    auto* bounds = reinterpret_cast<const ob_array_bound*>(constant.bounds());
    std::uint32_t count = constant.count ? constant.count : ob_count_array_items(constant.dimensions, bounds);
    return ob_narray_create_static(session, session->value_subpool, count, handle, sizeof(value_record),
                                   constant.dimensions, bounds, constant.item_flags, 0, 1,
                                   constant.count ? nullptr : ob_array_item_init_callback);
}

// Changes a copy of an item to the form that a pool stores. Objects aren't stored: the item gets a new one
// when it is read. The cell of the original item is not freed.
bool store_item(COB_THIS* session, value_record& item) {
    if (item.kind() != storage_kind::heap || !item.bits) return true;
    if (item.is_array()) return false;
    if (is_class_type(item.type)) {
        item.bits = 0;
        return true;
    }
    std::uint32_t stored = 0;
    ot_set_value_const_ref(session, &item, &stored);
    return stored;
}

std::uint32_t store_array(COB_THIS* session, ob_group* group, const ob_array& array) {
    std::uint32_t count = array.size();
    ob_array_bound all{1, static_cast<std::int32_t>(count)};
    std::span<const ob_array_bound> bounds{array.is_unbounded() ? &all : array.bounds(), array.dimensions};
    ob_array_constant head{array.item_group,     array.item_type,  array.shape, array.item_flags, count,
                           sizeof(value_record), array.dimensions, {}};
    if (head.size() >= group_pool_reference) return no_offset;
    void* block = shr_heap_alloc(session->heap, head.size(), 0);
    shr::heap_owner<void> owner(session->heap, block);
    if (!block) return no_offset;
    auto* constant = new (block) ob_array_constant(head);
    std::memcpy(constant + 1, bounds.data(), bounds.size_bytes());
    auto* items = const_cast<value_record*>(constant->items());
    for (std::uint32_t i = 0; i < count;) {
        std::span<value_record> run = array.run(i);
        std::copy(run.begin(), run.end(), items + i);
        i += static_cast<std::uint32_t>(run.size());
    }
    if (!std::all_of(items, items + count, [&](value_record& item) { return store_item(session, item); }))
        return no_offset;
    return ob_set_const(session, group, constant, static_cast<std::uint32_t>(head.size()), conpool_array, 1);
}

}  // namespace

ob_array* ob_init_array(COB_THIS* session, const ob_arraydef* definition, ob_group* group,
                        std::uint16_t item_type, std::uint32_t initialise) {
    std::uint32_t handle = objmgr::item_handle(group ? group->id : no_index, item_type);
    if (definition->kind() == 0) return ot_array_create_unbounded(session, handle, definition->item_flags);
    return ob_narray_create_static(
        session, session->value_subpool, initialise ? ob_get_array_len(session, definition) : 0, handle,
        sizeof(value_record), static_cast<std::uint16_t>(definition->dimensions()), definition->bounds,
        definition->item_flags, 0, 1, ob_array_item_init_callback);
}

void ob_init_array_field(COB_THIS* session, value_record* record, std::uint16_t group_id) {
    if (record->kind() != storage_kind::constant) return;
    auto* constant =
        static_cast<const ob_array_constant*>(ob_get_group_const(session, group_id, record->as_ulong()));
    ob_array* array = constant ? make_array(session, *constant, group_id) : nullptr;
    record->set_pointer(array);
    record->flags = (record->flags & ~value_flag::storage) | 0x0C00;
    if (!array) return;
    ob_group* group = constant->count ? find_group(session, group_id) : nullptr;
    for (std::uint32_t i = 0; i < constant->count; ++i) {
        value_record* item = array_item(array, i);
        *item = constant->items()[i];
        complete_item(session, group, item);
    }
}

std::uint32_t ob_store_array_as_const(COB_THIS* session, ob_group* group, value_record* record) {
    if (record->kind() != storage_kind::heap || !record->bits) return 1;
    auto* array = record->pointer<ob_array>();
    std::uint32_t reference = store_array(session, group, *array);
    if (reference == no_offset) return 0;
    ob_free_array(session, array);
    record->bits = reference;
    record->flags = (record->flags & ~value_flag::storage) | value_word::constant;
    return 1;
}

std::uint32_t ob_array_item_init_callback(COB_THIS* session, ob_array* array, value_record* item) {
    item->type = array->item_type;
    item->flags = array->item_flags;
    complete_item(session, find_group(session, array->item_group), item);
    if (!array->structure) values::learn_structure(session, *array);
    return 1;
}

void ob_remove_array_data(COB_THIS* session, ob_array* array, std::uint16_t null) {
    if (!array) return;
    if (array->is_lending()) values::end_lending_now(*array);
    ob_array_set_varinfo_nullval(session, array, null);
    if (array->is_unbounded()) {
        release_items(session, array);
        ob_narray_clear(session, array);
    } else {
        reset_items(session, array, true);
    }
}

void ob_reset_array_elements(COB_THIS* session, ob_array* array, std::uint32_t clear) {
    reset_items(session, array, false);
    if (clear) ob_narray_clear(session, array);
}

std::uint16_t ob_array_varinfo_nullval(COB_THIS*, const ob_array* array) {
    return array->item_flags & value_flag::null;
}

void ob_array_set_varinfo_nullval(COB_THIS*, ob_array* array, std::uint16_t null) {
    array->item_flags = (array->item_flags & ~value_flag::null) | (null ? value_flag::null : 0);
    if (null && array->is_unbounded()) objmgr::drop_prepared_items(*array);
}

value_record* ob_array_index(COB_THIS*, ob_array* array, std::uint32_t item, std::uint16_t* type) {
    value_record* record = array_item(array, item - 1);
    if (record && type) *type = record->type;
    return record;
}

value_record* ob_array_item(COB_THIS* session, ob_array* array, std::uint32_t item) {
    return ot_array_index(session, array, item - 1);
}

void ob_free_array(COB_THIS* session, ob_array* array) {
    if (!array || (session->shared_operands && objmgr::leave_array_to_operand(session, array))) return;
    if (array->is_lending()) values::end_lending_now(*array);
    if (array->owns_items) release_items(session, array);
    ob_narray_free(session, array);
}

ob_flag ob_convert_chararray_to_string(COB_THIS* session, value_record* record) {
    bool packet = record->is_packet();
    if (!record->is_array() || record->type != type_char || packet) return 0;
    char16_t* text = ot_get_string_from_chararray(session, record->pointer<ob_array>());
    ot_free_out_node(session, record);
    record->set_pointer(text);
    record->flags = value_word::heap;
    record->type = type_string;
    return 1;
}
