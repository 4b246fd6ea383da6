// Functions that copy, make and free arrays, and tell what an array (ob_array) or its declaration
// (ob_arraydef) contains. Native code calls them, too.
#include "objmgr/arrays.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/objects.h"
#include "values/arrays.h"
#include "values/convert.h"
#include "values/lastingtexts.h"

// Makes, copies, resets and frees arrays, and reads facts from an array or its declaration. New
// arrays come from the two create functions near the end or, for a copy, from a duplicate whose
// items then get data of their own; both ways use the session's value sub-pool. Functions that
// take a record follow its storage kind or pointer to the array, and may clear the record or point
// it at a new array. The small getters read the array or declaration without a null check, so
// their callers must pass a real one.
ob_array* ot_copy_array(COB_THIS* session, ob_array* array) {
    if (!array) {
        rt_error(session, error::null_array);
        return nullptr;
    }
    ob_array* copy = ob_narray_duplicate(session, session->value_subpool, array);
    if (!copy) return nullptr;
    copy->owns_items = 1;
    for (std::uint32_t i = 0; i < copy->size(); ++i) {
        value_record* item = array_item(copy, i);
        // A lasting text stays shared: the copied item keeps the same pointer, and only other heap
        // or constant data is duplicated below.
        if (item->type == type_string && values::owns_text(*item) &&
            values::is_lasting(item->pointer<char16_t>()))
            continue;
        if (item->kind() == storage_kind::heap || item->kind() == storage_kind::constant)
            ot_dup_value_data(session, copy->item_group, item, 1, 0, 1);
    }
    return copy;
}

void ot_free_array(COB_THIS* session, value_record* record) {
    // The record's bits are zeroed in the same step that hands the array over, so the record can't
    // lead to the freed array afterwards. Records of other storage kinds are left as they are.
    if (record->kind() == storage_kind::heap)
        ob_free_array(session, reinterpret_cast<ob_array*>(std::exchange(record->bits, 0)));
}

ob_array* ot_get_array_values(COB_THIS*, ob_array** array, std::uint32_t* count) {
    *count = *array ? (*array)->size() : 0;
    // This is the array itself, not a copy, and it is null when the count is 0 for want of an
    // array.
    return *array;
}

std::uint32_t ot_reset_array(COB_THIS* session, value_record* record, std::uint32_t count) {
    auto* old = record->pointer<ob_array>();
    if (!old) {
        rt_error(session, error::null_array);
        return 1;
    }
    // The new array takes its item type and item flags from the old one, so the old one must still
    // be readable here.
    ob_array* array =
        ot_array_create_unbounded(session, class_handle(old->item_group, old->item_type), old->item_flags);
    if (!array) return 1;
    // Growing comes before the record is touched. If it fails, the new array is freed and the
    // record still points to the old one.
    if (!ob_dynarray_grow(session, array->elements(), count, 1)) {
        ob_free_array(session, array);
        return 1;
    }
    record->set_pointer(array);
    record->flags = value_word::array;
    record->type = array->item_type;
    return 1;
}

value_record* ot_get_field_item_lv(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                   std::uint32_t item) {
    if (!object) {
        rt_error(session, error::null_object);
        return nullptr;
    }
    value_record value{};
    const bool has_array =
        object->getField(field, &value) >= 0 && value.is_array() && !value.is_null() && value.bits;
    // The result points into the array, so writing through it changes that item. A failed read, a
    // null field or one that is no array gives null without raising an error; only a null object
    // raises one.
    return has_array ? array_item(value.pointer<ob_array>(), item) : nullptr;
}

value_record* ot_array_index(COB_THIS*, ob_array* array, std::uint32_t item) {
    return array_item(array, item);
}

ob_class_hndl ot_array_class_hndl(COB_THIS*, const ob_array* array) {
    return class_handle(array->item_group, array->item_type);
}
std::uint16_t ot_array_class_id(COB_THIS*, const ob_array* array) { return array->item_type; }
std::uint16_t ot_array_num_dimensions(COB_THIS*, const ob_array* array) { return array->dimensions; }
std::uint32_t ot_array_num_items(COB_THIS*, const ob_array* array) { return array->size(); }
ob_flag ot_is_array_unbounded(COB_THIS*, const ob_array* array) { return array->is_unbounded(); }
std::int16_t ot_array_free_data(COB_THIS*, const ob_array* array) {
    return static_cast<std::int16_t>(array->owns_items);
}
void ot_array_set_free_data(COB_THIS*, ob_array* array, std::uint16_t flag) { array->owns_items = flag; }

std::uint32_t ot_get_arraydef_no_dims(COB_THIS*, const ob_arraydef* definition) {
    return definition->dimensions();
}
std::uint32_t ot_get_arraydef_style(COB_THIS*, const ob_arraydef* definition) { return definition->kind(); }
std::uint16_t ot_get_arraydef_varinfo(COB_THIS*, const ob_arraydef* definition) {
    return definition->item_flags;
}
ob_array_bound* ot_get_arraydef_bounds(COB_THIS*, ob_arraydef* definition) { return definition->bounds; }
std::int32_t ot_get_arraydef_lower_bound(COB_THIS*, const ob_arraydef* definition, std::uint32_t dimension) {
    // Dimensions count from 1 while the bounds are stored from 0, so dimension 2 reads bounds[1].
    // Dimension 0, or one beyond those declared, isn't caught here.
    return definition->bounds[dimension - 1].lower;
}
std::int32_t ot_get_arraydef_upper_bound(COB_THIS*, const ob_arraydef* definition, std::uint32_t dimension) {
    return definition->bounds[dimension - 1].upper;
}

ob_array* ot_array_create_bounded(COB_THIS* session, std::uint32_t count, std::uint32_t type_handle,
                                  std::uint16_t item_flags, std::uint16_t dimensions,
                                  const ob_array_bound* bounds) {
    // The count is passed on beside the bounds and isn't compared with them here, so the caller
    // must keep the two in step.
    return ob_narray_create_static(session, session->value_subpool, count, type_handle, sizeof(value_record),
                                   dimensions, bounds, item_flags, 0, 1, ob_array_item_init_callback);
}

ob_array* ot_array_create_unbounded(COB_THIS* session, std::uint32_t type_handle, std::uint16_t item_flags) {
    // No count or bounds are given; ot_reset_array, for one, grows the array to its size
    // afterwards.
    return ob_narray_create_dynamic(session, session->value_subpool, type_handle, sizeof(value_record),
                                    item_flags, 0, 1, ob_array_item_init_callback);
}
