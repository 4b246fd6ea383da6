// What a script can ask about a value or an object: its class, whether it is there, the bounds of an array.
#include "engine/errornumbers.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/objects.h"
#include "shr/datetime.h"
#include "systemtypes/base.h"
#include "systemtypes/enumerations.h"
#include "textparts.h"
#include "values/moments.h"
#include "values/textnumbers.h"

using namespace sysfunc;

namespace {

// Returns the class's item of the enumeration `object`; 0 when it has none.
std::uint16_t object_item(ob_class_id system_class) {
    switch (system_class) {
#include "objectitems.inc"
        default: return 0;
    }
}

std::uint32_t give_name(COB_THIS* session, const char16_t* name) {
    return give_text(session, name ? name : u"");
}

std::uint32_t give_class_name(COB_THIS* session, OB_OBJECT* object) {
    const char16_t* name = nullptr;
    object->getClassName(&name);
    return give_name(session, name);
}

template <int kind>
bool is_text_of(const char16_t* text) {
    return moments::is_text_of(text, kind);
}

// Gives -1 for a value that is no array, and for a dimension that the array does not have.
std::uint32_t give_bound(COB_THIS* session, std::uint32_t count, std::int32_t ob_array_bound::*which) {
    arguments given(session, count);
    value_record* argument = ot_get_next_evaled_arg_no_convert(session);
    bool is_reference = argument->is_packet();
    value_record value = is_reference ? variable(session, argument).look() : *argument;
    int dimension = count > 1 ? given.int_number() : 1;
    if (given.has_null() || value.is_null()) return give_null(session, type_long);
    const ob_array* array = value.is_array() ? value.pointer<ob_array>() : nullptr;
    if (!array || dimension < 1 || dimension > array->dimensions) return give_long(session, -1);
    ob_array_bound grown{1, static_cast<std::int32_t>(array->size())};
    return give_long(session, (array->is_unbounded() ? grown : array->bounds()[dimension - 1]).*which);
}

}  // namespace

OV_EXPORT std::uint32_t fnTypeOf(COB_THIS* session, std::uint32_t) {
    constexpr std::uint16_t flags = value_word::inline16 | value_flag::enumerated, unknown = 4;
    OB_OBJECT* object = session->current_object;
    std::uint16_t item = object ? object_item(ob_get_obinst_system_class(session, object)) : 0;
    if (!item) return give(session, {unknown, flags | value_flag::null, system_type::object::id});
    return give(session, {item, flags, system_type::object::id});
}

OV_EXPORT std::uint32_t fnObjClassName(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* object = session->current_object;
    return object ? give_class_name(session, object) : give_null(session, type_string);
}

// Gives the name of an object's class, or that of a simple type.
OV_EXPORT std::uint32_t fnClassName(COB_THIS* session, std::uint32_t) {
    const value_record* value = ot_get_next_evaled_arg_no_convert(session);
    if (value->is_null()) return give_null(session, type_string);
    if (!is_class_type(value->type)) return give_name(session, ob_get_type_name(session, value));
    if (!holds_object(*value)) return give_text(session, u"");
    if (value->bits) return give_class_name(session, value->pointer<OB_OBJECT>());
    rt_error(session, error::null_object);
    return give_text(session, u"");
}

OV_EXPORT std::uint32_t fnGetParent(COB_THIS* session, std::uint32_t) {
    return give_object(session, ob_get_parent_obinst(session, session->current_object),
                       system_type::kernobject::id);
}

OV_EXPORT std::uint32_t fnGetApplication(COB_THIS* session, std::uint32_t) {
    return give_object(session, session->appl_object, system_type::application::id);
}

OV_EXPORT std::uint32_t fnIsValid(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* value = given.value();
    if (given.has_null()) return give_null(session, type_boolean);
    return give_boolean(session, holds_object(*value) && value->bits);
}

OV_EXPORT std::uint32_t fnIsNull(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    given.value();
    return give_boolean(session, given.has_null());
}

OV_EXPORT std::uint32_t fnSetNull(COB_THIS* session, std::uint32_t) {
    value_record* argument = ot_get_next_evaled_arg_no_convert(session);
    if (!argument || !argument->is_packet() || !argument->bits) return give_int(session, -1);
    variable(session, argument).set_null();
    return give_int(session, 1);
}

OV_SYSTEM_FUNCTION(fnIsDate, give_text_test, is_text_of<shr_kind_date>)
OV_SYSTEM_FUNCTION(fnIsTime, give_text_test, is_text_of<shr_kind_time>)
OV_SYSTEM_FUNCTION(fnIsNumber, give_text_test, text_numbers::is_number)

// Values have no size that a script could rely on: it is 0 for all.
OV_EXPORT std::uint32_t fnSizeOf(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    given.value();
    return give_number<type_long>(session, 0, given.has_null());
}

OV_SYSTEM_FUNCTION(fnLowerBound, give_bound, &ob_array_bound::lower)
OV_SYSTEM_FUNCTION(fnUpperBound, give_bound, &ob_array_bound::upper)
