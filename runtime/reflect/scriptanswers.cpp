/*
 * Hands definitions to scripts as function results: one object, an array of them, or one item
 * chosen by subscript. A definition passes through definition_behind and getInstanceForReturn to
 * become a script object, and where either gives nothing the script receives a null.
 */
#include "scriptanswers.h"

#include "objmgr/nocollection.h"
#include "objmgr/objects.h"
#include "values/arrays.h"

namespace reflection {

std::uint32_t give_object(COB_THIS* session, std::uint16_t type, OVIUnknown* definition) {
    OVLocalDef* told = definition_behind(definition);
    OB_OBJECT* object = told ? QuillonLevelObject::getInstanceForReturn(told, session) : nullptr;
    if (!object) return sysfunc::give(session, {0, value_word::heap | value_flag::null, type});
    return sysfunc::give_object(session, object, object->runtime_class->class_id);
}

std::uint32_t give_list(COB_THIS* session, std::uint16_t type, std::uint32_t count, const item_reader& item) {
    // The scope must last until the array is handed over, since until then only local variables
    // know the array and its new objects.
    objmgr::no_collection scope(session);
    const std::uint32_t handle = class_handle(session->system_typedef_group_id, type);
    ob_array* array = ot_array_create_unbounded(session, handle, value_word::heap);
    for (std::uint32_t i = 0; array && i < count; ++i) {
        slots::counted<OVIUnknown> shown = item(i);
        OVLocalDef* told = definition_behind(shown.get());
        OB_OBJECT* object = told ? QuillonLevelObject::getInstanceForReturn(told, session) : nullptr;
        value_record* place = array_item(array, i);
        if (!place) break;
        // An item without an object is stored as a null, so the items after it keep their
        // positions.
        ot_assign_lvalue_obinst(session, place, object, !object);
    }
    constexpr std::uint16_t null_array = value_word::array | value_flag::null;
    return sysfunc::give(
        session, {reinterpret_cast<std::uint64_t>(array), array ? value_word::array : null_array, type});
}

std::uint32_t give_item(COB_THIS* session, std::uint32_t count, std::uint16_t type, const item_reader& item) {
    // The arguments are read in order: first the number of subscripts, then their array.
    sysfunc::arguments given(session, count);
    const std::uint16_t subscripts = given.uint_number();
    const value_record* values = given.value();
    auto* array = values && values->is_array() ? values->pointer<ob_array>() : nullptr;
    if (given.has_null() || !array) return give_object(session, type, nullptr);
    std::uint32_t index = 0;
    // Scripts count from 1, the reader from 0, so subscript 3 becomes index 2. Subscript 0 wraps
    // to 4294967295, which the reader has to cope with.
    if (subscripts == 1 && array->size()) index = array_item(array, 0)->as_ulong() - 1;
    return give_object(session, type, item(index).get());
}

std::uint32_t give_bound(COB_THIS* session, std::uint32_t count, const std::function<std::int32_t()>& bound) {
    sysfunc::arguments given(session, count);
    const std::int32_t dimension = given.has_more() ? given.long_number() : 1;
    if (given.has_null()) return sysfunc::give_null(session, type_long);
    return sysfunc::give_long(session, dimension == 1 ? bound() : -1);
}

}  // namespace reflection
