// Conversion of arrays: to other bounds, to an array that grows, or to other items. The result owns all it
// holds.
#include "arrayconvert.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/nocollection.h"
#include "objmgr/objects.h"
#include "values/any.h"
#include "values/arrays.h"
#include "values/assign.h"
#include "values/convert.h"

namespace values {
namespace {

constexpr std::uint32_t numeric = 1;

bool is_numeric(std::uint16_t type) { return ot_type_attr(type) == numeric; }

std::uint32_t item_handle(COB_THIS* session, std::uint16_t type) {
    ob_group* group = group_of_items(session, type);
    return class_handle(group ? group->id : no_index, type);
}

void hold_text(value_record* item, char16_t* text) {
    item->set_pointer(text);
    item->flags = value_word::heap | (text ? 0 : value_flag::null);
}

// Makes a number of another type. The old cell is not freed, since the source owns it.
void convert_number(COB_THIS* session, value_record* item, std::uint16_t type) {
    numbers::visit(type, [=](auto wanted) {
        const auto number = numbers::read_as<wanted>(session, *item);
        *item = {0, numbers::storage_of<wanted>::flags, wanted};
        store_number<wanted>(session, item, number, false);
        return 0;
    });
}

struct item_converter {
    COB_THIS* session;
    std::uint16_t group_id;  // the group that the class id of the source's items belongs to
    std::uint16_t type;
    std::uint16_t flags;

    // Converts an item that is a copy, and still shares its data with the source.
    void operator()(value_record* item) const {
        bool changes = item->type != type && !item->is_array();
        if (changes && is_numeric(type)) {
            if (item->is_null())
                ot_init_data_node(session, item, type, flags | value_flag::null);
            else
                convert_number(session, item, type);
        } else if (changes && type == type_string && item->type == type_char) {
            char16_t unit = item->as_uint();
            item->type = type_string;
            hold_text(item, item->is_null() ? nullptr : ot_get_string_from_char(session, unit));
        } else if (changes && type == type_char && item->type == type_string) {
            std::uint16_t null = item->flags & value_flag::null;
            *item = {null ? u'\0' : ot_get_char_value(session, item),
                     static_cast<std::uint16_t>(value_word::inline16 | null), type_char};
        } else if (item->kind() == storage_kind::heap || item->kind() == storage_kind::constant) {
            ot_dup_value_data(session, group_id, item, 1, 0, 1);
        } else if (type == type_any) {
            name_enumeration(session, *item, group_id);
        }
    }
};

// Gives an item from an array of any the type of its new array. One that held nothing gets an initial value.
void declare_item(COB_THIS* session, ob_array* array, value_record* item) {
    if (item->type == type_any) {
        bool null = item->is_null();
        ob_array_item_init_callback(session, array, item);
        if (null && !(item->bits && holds_object(*item))) store_null(session, item);
    }
    item->type = array->item_type;
    item->flags &= ~value_flag::takes_any;
}

// Whether every item may become one of the type; raises an error if not. Whether an object is of a descendant
// class only shows in the object itself.
bool items_fit(COB_THIS* session, ob_array& array, std::uint16_t type) {
    constexpr std::int32_t is_ancestor = 2;
    ob_group* target = group_of_items(session, type);
    for (std::uint32_t i = 0; i < array.size(); ++i) {
        value_record item = *array_item(&array, i);
        if (array.item_type != type_any) item.type = array.item_type;
        bool is_object = item.bits && holds_object(item);
        // An empty item in an array of any may become null of any class.
        if (array.item_type == type_any && is_class_type(item.type) && is_class_type(type) &&
            !item.is_array() && (item.is_null() || (holds_object(item) && !is_object)) &&
            holds_object(item) != (ob_is_type_enum(session, target, type) != 0))
            continue;
        ob_class_hndl held = class_in_any(session, item, array.item_group);
        ob_group* group = find_group(session, group_of(held));
        std::uint16_t item_type = class_of(held);
        std::int32_t relation = 0;
        if (!ot_check_types(session, target, type, 0, group, item_type, item.is_array(), &relation) &&
            !(is_object && relation == is_ancestor))
            continue;
        rt_formatted_error(session, error::mismatched_types, ot_get_class_name(session, target, type),
                           ot_get_class_name(session, group, item_type));
        return false;
    }
    return true;
}

// Converts an array. Structures and items of enumerations stay what they are, so their array keeps group and
// type; arrays of other objects get the new class for all items.
ob_array* convert(COB_THIS* session, ob_array* source, const array_form& form) {
    if (!source) {
        rt_error(session, error::null_array);
        return nullptr;
    }
    objmgr::no_collection meanwhile(session);
    if (describes_objects(session, *source, form)) return make_objects(session, *source, form);
    bool from_any = source->item_type == type_any && form.item_type != type_any;
    if ((from_any || is_class_type(form.item_type)) && !items_fit(session, *source, form.item_type))
        return nullptr;

    std::uint32_t handle = item_handle(session, form.item_type);
    std::uint16_t flags = source->item_flags;
    bool of_classes = is_class_type(form.item_type) && !from_any && source->size();
    bool keeps_class = of_classes && flags & (value_flag::autoinstantiated | value_flag::enumerated);
    if (keeps_class)
        handle = class_handle(source->item_group, source->item_type);
    else if (form.item_type != source->item_type || is_class_type(form.item_type))
        flags = ot_flags_for_type(session, handle) | (flags & value_flag::null);
    ob_array* result = make_form(session, form, handle, flags, source->size());
    if (!result) return nullptr;

    std::uint32_t taken = std::min(source->size(), result->size());
    item_converter convert_item{session, source->item_group, form.item_type, flags};
    for (std::uint32_t i = 0; i < taken; ++i) {
        value_record* item = array_item(result, i);
        *item = *array_item(source, i);
        convert_item(item);
        if (from_any) declare_item(session, result, item);
        if (of_classes && !keeps_class) item->type = result->item_type;
    }
    for (std::uint32_t i = taken; i < result->size(); ++i)
        ob_array_item_init_callback(session, result, array_item(result, i));
    return result;
}

// Converts what an any holds. The record gives up its array or text.
ob_array* convert_any(COB_THIS* session, value_record* record, const array_form& form) {
    if (record->is_null()) {
        if (record->is_array()) ot_free_array(session, record);
        objmgr::no_collection meanwhile(session);
        ob_array* empty = make_form(session, form, item_handle(session, form.item_type),
                                    value_flag::declared | value_flag::null, 0);
        for (std::uint32_t i = 0; empty && i < empty->size(); ++i)
            ob_array_item_init_callback(session, empty, array_item(empty, i));
        return empty;
    }
    if (record->is_array()) {
        // No compiler has checked these item types. convert() itself looks at objects and items of type any.
        auto* source = record->pointer<ob_array>();
        bool may_differ = source && source->item_type != type_any && source->item_type != form.item_type &&
                          !is_class_type(form.item_type);
        bool fits = !may_differ || items_fit(session, *source, form.item_type);
        ob_array* result = fits ? convert(session, source, form) : nullptr;
        ot_free_array(session, record);
        return result;
    }
    if (form.bounded && form.item_type == type_char && record->type == type_string) {
        value_record chars;
        auto* text = static_cast<const char16_t*>(ot_get_valptr(session, record));
        if (form.bounds.size() == 1)
            ot_create_bounded_chararray_from_string(session, text, form.bounds.data(), &chars);
        else
            ot_create_chararray_from_string(session, text, &chars);
        ot_free_out_node(session, record);
        return chars.pointer<ob_array>();
    }
    rt_error(session, error::array_expected);
    return nullptr;
}

array_form bounded_form(std::uint16_t item_type, std::uint32_t count, std::uint32_t dimensions,
                        const ob_array_bound* bounds) {
    return {item_type, true, count, {bounds, dimensions}};
}

}  // namespace

ob_group* group_of_items(COB_THIS* session, std::uint16_t type) {
    if (!is_class_type(type)) return nullptr;
    return is_system_class(type) ? session->system_typedef_group : session->current_group;
}

ob_array* make_form(COB_THIS* session, const array_form& form, std::uint32_t item_handle,
                    std::uint16_t item_flags, std::uint32_t count) {
    if (form.bounded)
        return ob_narray_create_static(session, session->value_subpool, form.count, item_handle,
                                       sizeof(value_record), static_cast<std::uint16_t>(form.bounds.size()),
                                       form.bounds.data(), item_flags, 0, 1, nullptr);
    ob_array* array = ot_array_create_unbounded(session, item_handle, item_flags);
    if (!array || ob_dynarray_grow(session, array->elements(), count, 0)) return array;
    ob_narray_free(session, array);
    return nullptr;
}

}  // namespace values

using namespace values;

ob_array* values::to_bounded(COB_THIS* session, ob_array* source, std::uint16_t item_type,
                             std::uint32_t count, std::uint32_t dimensions, const ob_array_bound* bounds) {
    return convert(session, source, bounded_form(item_type, count, dimensions, bounds));
}

ob_array* values::to_unbounded(COB_THIS* session, ob_array* source, std::uint16_t item_type) {
    return convert(session, source, {item_type, false});
}

ob_array* ot_convert_any_to_bounded(COB_THIS* session, value_record* record, std::uint16_t item_type,
                                    std::uint32_t count, std::uint32_t dimensions,
                                    const ob_array_bound* bounds) {
    return convert_any(session, record, bounded_form(item_type, count, dimensions, bounds));
}

ob_array* ot_convert_any_to_unbounded(COB_THIS* session, value_record* record, std::uint16_t item_type) {
    return convert_any(session, record, {item_type, false});
}
