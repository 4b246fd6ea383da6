// Whether a value of type any may be taken out as a declared type, for code compiled to machine code.
#include "anyoperands.h"
#include "arrays.h"
#include "classes.h"
#include "convert.h"
#include "errornumbers.h"
#include "loader.h"
#include "objects.h"

using namespace values;

namespace {

// Raises the error unless the caller has accepted the type. Arrays are refused even then, so
// callers can judge by the type number alone, which an array shares with its items.
std::uint32_t check(COB_THIS* session, const value_record* record, std::uint16_t expected, bool accepted) {
    if (record->is_array()) return rt_error(session, error::non_array_expected);
    if (accepted) return 1;
    const char16_t* wanted = ot_get_class_name(session, nullptr, expected);
    return rt_formatted_error(session, error::cannot_convert, type_name(session, *record),
                              wanted ? wanted : u"");
}

std::uint32_t refuse_class(COB_THIS* session, ob_group* held_group, std::uint16_t held, ob_group* group,
                           std::uint16_t expected) {
    // A type number has a meaning only within its group. The held one is looked up in the group it
    // came from, and in the expected group when there is none.
    const char16_t* name = ot_get_class_name(session, held_group ? held_group : group, held);
    const char16_t* wanted = ot_get_class_name(session, group, expected);
    return rt_formatted_error(session, error::cannot_convert, name ? name : u"", wanted ? wanted : u"");
}

}  // namespace

std::uint32_t ot_check_any_exact_type(COB_THIS* session, value_record* record, std::uint16_t expected) {
    return check(session, record, expected, record->type == expected);
}

std::uint32_t ot_check_any_string_type(COB_THIS* session, value_record* record, std::uint16_t expected) {
    // A char passes where a string is wanted; the record itself is not converted here. expected
    // only serves to name the type in the error.
    return check(session, record, expected, record->type == type_string || record->type == type_char);
}

std::uint32_t ot_check_any_binary_type(COB_THIS* session, value_record* record, std::uint16_t expected) {
    // An array of bytes counts as binary data. This must come before check, which refuses every
    // array.
    if (record->is_array() && record->type == type_byte) return 1;
    return check(session, record, expected, record->type == type_blob || record->type == type_string);
}

std::uint32_t ot_check_any_math_type(COB_THIS* session, value_record* record, std::uint16_t expected) {
    return check(session, record, expected, is_number(*record));
}

std::uint32_t ot_check_any_enum_type(COB_THIS* session, value_record* record, ob_group* group,
                                     std::uint16_t expected) {
    if (record->is_array()) return rt_error(session, error::non_array_expected);
    // Handles are compared instead of type numbers, because the value and the expected type can
    // come from different groups.
    ob_class_hndl held = class_in_any(session, *record);
    if (is_enumerated(*record) && ot_class_compare(session, held, class_handle(group->id, expected)))
        return 1;
    return refuse_class(session, find_group(session, group_of(held)), class_of(held), group, expected);
}

std::uint32_t ot_check_any_object_type(COB_THIS* session, value_record* record, ob_group* group,
                                       std::uint16_t expected) {
    if (record->is_array()) {
        // Replaces group and expected by the group and number that the class really has, as the
        // entry is looked up with them.
        if (is_class_type(expected)) ob_class_indirect(session, &group, &expected);
        auto* array = record->pointer<ob_array>();
        ob_class_entry* entry =
            expected == no_class ? nullptr : ob_get_class_entry(session, &group, expected);
        // The one array that passes has a single dimension and an expected class that is
        // autoinstantiated.
        if (array && array->dimensions == 1 && entry && entry->header->is_autoinstantiated()) return 1;
        return rt_error(session, error::non_array_expected);
    }
    ob_group* held_group = nullptr;
    std::uint16_t held = record->type;
    if (is_class_type(record->type) && record->kind() == storage_kind::heap) {
        auto* object = record->pointer<OB_OBJECT>();
        // A null reference fits every class.
        if (!object) return 1;
        // The object's own class replaces the type of the record, so an object of a descendant
        // passes even if its variable was declared otherwise.
        held = static_cast<ob_class_id>(ob_get_obinst_class_id(session, object, &held_group));
        if (ob_find_type_ancestor(session, group, expected, held_group, held) > 0) return 1;
    }
    return refuse_class(session, held_group, held, group, expected);
}
