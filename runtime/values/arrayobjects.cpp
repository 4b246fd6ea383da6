// Objects whose fields take the items of an array, in order, from the first field that the user's class
// declares.
#include "arrayconvert.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/libraryfault.h"
#include "objmgr/loader.h"
#include "objmgr/nocollection.h"
#include "objmgr/objects.h"
#include "values/any.h"
#include "values/arrays.h"
#include "values/assign.h"
#include "values/convert.h"

namespace values {
namespace {

bool is_object_type(COB_THIS* session, ob_group* group, std::uint16_t type) {
    return is_class_type(type) && type < no_class && !ob_is_type_enum(session, group, type);
}

bool is_date(std::uint16_t type) { return type == type_date || type == type_datetime; }

bool fits_field(COB_THIS* session, ob_group* group, const value_record& field, std::uint16_t item_group,
                const value_record& item) {
    // Date and datetime may stand for each other, which is settled before the general type check.
    // Both sides must be arrays, or both single values.
    if (is_date(field.type) && is_date(item.type) && field.is_array() == item.is_array()) return true;
    std::int32_t relation = 0;
    const ob_array* inner = item.is_array() ? item.pointer<ob_array>() : nullptr;
    ob_class_hndl held =
        inner ? ot_array_class_hndl(session, inner) : class_in_any(session, item, item_group);
    return ot_check_types(session, group, field.type, field.is_array(), find_group(session, group_of(held)),
                          class_of(held), item.is_array(), &relation) == 0;
}

// Converts the array to the item type and bounds of the field. If that type is a class id, it belongs to
// `group`. After a failure the array is gone.
bool convert_for_field(COB_THIS* session, ob_group* group, const value_record& field, value_record& array) {
    // The array that the field holds now gives the bounds; a field without one gets an array that
    // grows.
    const ob_array* form = field.pointer<ob_array>();
    // The converters look up class ids in the session's current group, so the field's group takes
    // its place during the call.
    ob_group* outer = std::exchange(session->current_group, group);
    ob_array* made = !form || form->is_unbounded()
                         ? ot_convert_any_to_unbounded(session, &array, field.type)
                         : ot_convert_any_to_bounded(session, &array, field.type, form->size(),
                                                     form->dimensions, form->bounds());
    session->current_group = outer;
    // Both converters free the array they are given, so the record must take the new pointer even
    // when that is null.
    array = {reinterpret_cast<std::uint64_t>(made), value_word::array, field.type};
    return made;
}

// Converts a copy of the item to the field's type, and moves it into the field.
bool fill_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t number, ob_array& array,
                const value_record& item) {
    OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object);
    const value_record& declared = runtime_class->instance_image[number];
    // This check comes before the copy, so a refusal has nothing to free.
    if (!fits_field(session, runtime_class->group, declared, array.item_group, item)) return false;
    value_record copy = item, value;
    ot_dup_value_data(session, array.item_group, &copy, 1, 0, 0);
    // An array is first brought to the bounds of the field's present array. getField fetches that
    // one into `value`, which is set up afresh below.
    if (declared.is_array() && copy.is_array() && !copy.is_null() &&
        !(object->getField(number, &value) >= 0 &&
          convert_for_field(session, runtime_class->group, value, copy)))
        return false;
    ot_init_data_node(session, &value, declared.type, ob_flags_in_instance(declared) & ~value_flag::null);
    return ot_set_lvalue(session, runtime_class->group->id, &value, &copy, 1) &&
           objmgr::store_in_field(session, object, number, &value);
}

// The count is checked before anything is written: with first field 2 and field_count 5, three
// items fill fields 2 to 4, while four are refused. Fewer items leave the remaining fields as they
// were. A failure midway leaves the earlier fields filled, so both callers discard the object.
bool fill_object(COB_THIS* session, OB_OBJECT* object, ob_array& array) {
    const OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object);
    std::uint32_t first = runtime_class ? ob_get_first_user_field(session, object) : 0;
    // The sum has 64 bits so that a very large array cannot make it wrap round and pass.
    bool filled = runtime_class && first + std::uint64_t{array.size()} <= runtime_class->field_count;
    for (std::uint32_t i = 0; filled && i < array.size(); ++i)
        filled = fill_field(session, object, first + i, array, *array_item(&array, i));
    if (!filled) rt_error(session, error::type_mismatch);
    return filled;
}

}  // namespace

// Only the first item decides; make_objects fails later on one that is not an array. The size must
// be tested before item 0 is read.
bool describes_objects(COB_THIS* session, ob_array& source, const array_form& form) {
    return source.item_type == type_any && source.dimensions == 1 &&
           (!form.bounded || form.bounds.size() == 1) && source.size() > 0 &&
           array_item(&source, 0)->is_array() &&
           is_object_type(session, group_of_items(session, form.item_type), form.item_type);
}

ob_array* make_objects(COB_THIS* session, ob_array& source, const array_form& form) {
    ob_group* group = group_of_items(session, form.item_type);
    constexpr std::uint16_t flags = value_word::heap | value_flag::autoinstantiated;
    std::uint32_t handle = class_handle(group ? group->id : no_index, form.item_type);
    ob_array* result = make_form(session, form, handle, flags, source.size());
    if (!result) return nullptr;
    // make_form leaves the items uninitialised. All are set up before the first object is made,
    // because a failure below frees the whole array, including items not reached yet.
    for (std::uint32_t i = 0; i < result->size(); ++i)
        ot_init_data_node(session, array_item(result, i), form.item_type, flags);
    for (std::uint32_t i = 0; i < result->size(); ++i) {
        value_record* item = array_item(result, i);
        // A bounded result may differ in length from the source. With 3 source items and 5 places,
        // the last two get objects with initial values; with 2 places the third source item is not
        // used.
        const value_record* fields = i < source.size() ? array_item(&source, i) : nullptr;
        bool made = !fields || fields->is_array();
        if (!made) rt_error(session, error::type_mismatch);
        OB_OBJECT* object = made ? ob_create_obinst(session, handle) : nullptr;
        made = object != nullptr;
        if (made) {
            // The item refers to the object before its fields are filled, so freeing the result
            // after a failure covers this object too.
            item->set_pointer(object);
            ob_add_reference_entry(object, item, 1);
            if (fields && fields->bits) made = fill_object(session, object, *fields->pointer<ob_array>());
        }
        if (made) continue;
        ob_free_array(session, result);
        return nullptr;
    }
    return result;
}

}  // namespace values

OB_OBJECT* ot_convert_array_to_object(COB_THIS* session, ob_array* array, std::uint16_t class_id) {
    using namespace values;
    auto fail = [session](std::uint32_t message) {
        rt_error(session, message);
        return nullptr;
    };
    ob_group* group = session->current_group;
    if (array->item_flags & value_flag::array) return fail(error::array_items);
    // ob_class_indirect may change class_id and group, but known_fields takes the id as the caller
    // gave it, with the current group.
    const ob_class_id named = class_id;
    ob_class_entry* record = nullptr;
    if (ob_class_indirect(session, &group, &class_id)) record = ob_get_class_entry(session, &group, class_id);
    // The size check needs the counts in ext. With image_length 7 and first_user_field 4, three
    // items are expected; another size passes only if it is not 0 and equals known_fields.
    if (!record || !record->ext) return fail(error::size_mismatch);
    // The class may have got more fields since the code was compiled. These keep their initial values.
    if (array->size() != std::uint32_t{record->ext->image_length} - record->ext->first_user_field &&
        (!array->size() || array->size() != objmgr::known_fields(session, session->current_group, named)))
        return fail(error::size_mismatch);
    // No variable holds the object yet, and making further objects could collect it as garbage.
    objmgr::no_collection meanwhile(session);
    OB_OBJECT* object = ob_create_obinst(session, class_handle(group->id, class_id));
    if (!object || fill_object(session, object, *array)) return object;
    // Nothing else holds the object yet, and fill_object has already raised the error.
    ob_destroy_rtinst(session, object);
    return nullptr;
}
