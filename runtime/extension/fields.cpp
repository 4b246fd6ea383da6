// Fields of objects.
//
// The number of a field is its place in the object. An indirect field has no place: functions of its class
// read and write it. Its number has the highest bit set and counts the indirect fields from the root ancestor
// on. Extensions can only read it; the result of its function belongs to the innermost frame.
#include "objmgr/fields.h"

#include "located.h"
#include "objmgr/backing.h"
#include "objmgr/objects.h"
#include "shr/text.h"
#include "values/assign.h"

using namespace extension;

namespace {

constexpr OVId indirect = 0x8000;
constexpr int reader = 1;  // index in ob_field_info::functions

// Calls take() with each field that objects have, and its number, until it returns true.
template <typename Take>
void look_through(COB_THIS* session, OVClass its_class, Take take) {
    OVId next = 0, next_indirect = indirect;
    for (const ob_field_info& each : objmgr::fields_of(session, *its_class, false)) {
        if (each.flags & field_is_constant) continue;
        if (take(each, each.flags & field_is_indirect ? next_indirect++ : next++)) return;
    }
}

bool is_indirect(OVId field) { return field & indirect && field != ov_no_id; }

// Returns the field as the class declares it.
value_record declared(COB_THIS* session, OVClass its_class, OVId field) {
    value_record found{0, value_flag::null, type_void};
    if (!its_class) return found;
    if (is_indirect(field)) {
        look_through(session, its_class, [&](const ob_field_info& each, OVId number) {
            if (number == field) found = each.initial;
            return number == field;
        });
    } else if (its_class->instance_image && field < its_class->field_count) {
        found = its_class->instance_image[field];
    }
    return found;
}

// Returns the result of the function that reads the field; null when the class has none, or when it fails.
value_record* read_indirect(COV_Session& extension_session, OVObject object, OVId field) {
    COB_THIS* session = extension_session.session;
    OVClass its_class = ob_get_obinst_record(object);
    std::u16string function;
    look_through(session, its_class, [&](const ob_field_info& each, OVId number) {
        if (number == field && each.functions[reader]) function = each.functions[reader];
        return number == field;
    });
    value_record result{};
    if (function.empty() ||
        its_class->invoke(session, object, {no_index, function.c_str()}, 0, nullptr, &result) < 0)
        return nullptr;
    value_record* kept =
        extension_session.own({0, value_word::inline32 | value_flag::null | value_flag::takes_any, type_any});
    const bool is_kept = kept && ot_set_lvalue(session, its_class->group->id, kept, &result, 0);
    // The caller of a function owns numbers and texts in the result, but no object.
    if (!is_kept && !holds_object(result)) ot_free_out_node(session, &result);
    return is_kept ? kept : nullptr;
}

located find(COV_Session& session, OVObject object, OVId field) {
    OVClass its_class = object ? ob_get_obinst_record(object) : nullptr;
    value_record* record = nullptr;
    if (its_class && is_indirect(field))
        record = read_indirect(session, object, field);
    else if (its_class && field < its_class->field_count)
        object->getFieldAddress(field, &record);
    return {session.session, record, its_class ? its_class->group->id : no_index};
}

located find_stored(COV_Session& session, OVObject object, OVId field) {
    return is_indirect(field) ? located(session.session, nullptr, no_index) : find(session, object, field);
}

}  // namespace

OVId COV_Session::GetFieldID(OVClass its_class, text name) {
    OVId found = ov_no_id;
    if (!its_class || !name) return found;
    look_through(session, its_class, [&](const ob_field_info& each, OVId number) {
        if (shr_text_same_name(each.name, name)) found = number;
        return found != ov_no_id;
    });
    return found;
}

OVType COV_Session::GetFieldType(OVClass its_class, OVId field) {
    return declared(session, its_class, field).type;
}
std::uint32_t COV_Session::GetNumOfFields(OVClass its_class) {
    return its_class ? its_class->field_count : 0;
}

COV_Session::text COV_Session::GetFieldName(OVClass its_class, OVId field) {
    text found = nullptr;
    if (!its_class || is_indirect(field)) return found;
    look_through(session, its_class, [&](const ob_field_info& each, OVId number) {
        if (number == field) found = each.name;
        return found != nullptr;
    });
    return found;
}

OVBool COV_Session::IsFieldNull(OVObject object, OVId field) {
    return !is_indirect(field) && find(*this, object, field).is_null();
}
void COV_Session::SetFieldToNull(OVObject object, OVId field) { find_stored(*this, object, field).clear(); }
OVBool COV_Session::IsFieldArray(OVClass its_class, OVId field) {
    return declared(session, its_class, field).is_array();
}
OVBool COV_Session::IsFieldObject(OVClass its_class, OVId field) {
    return is_class_type(declared(session, its_class, field).type);
}

OVStatus COV_Session::UpdateField(OVObject object, OVId field) {
    if (object && !is_indirect(field)) FN_FieldUpdate(session, object, field, 0);
    return ov_ok;
}

#define OV_GET(name, type)                                                             \
    type COV_Session::Get##name##Field(OVObject object, OVId field, OVBool* is_null) { \
        return find(*this, object, field).read(&value::Get##name, is_null);            \
    }
#define OV_SET(name, type)                                                            \
    OVStatus COV_Session::Set##name##Field(OVObject object, OVId field, type given) { \
        return find_stored(*this, object, field).write(&value::Set##name, given);     \
    }
#define OV_ARRAYS
#include "typedslots.def"

IOV_Value* COV_Session::GetAnyField(OVObject object, OVId field, OVBool* is_null) {
    // Functions of indirect fields give a place of type any, so the field's own type is checked here.
    if (is_indirect(field) && GetFieldType(GetClass(object), field) != ov_any) field = ov_no_id;
    return find(*this, object, field).show(*this, is_null);
}
