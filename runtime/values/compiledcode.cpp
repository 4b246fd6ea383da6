// Functions that applications compiled to machine code call.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "values/arguments.h"
#include "values/convert.h"
#include "values/dynamiccalls.h"

namespace {

template <typename T>
std::uint32_t concatenate(COB_THIS* session, T* (*join)(COB_THIS*, const T*, const T*), const T* a,
                          const T* b, std::uint16_t type) {
    T* joined = a && b ? join(session, a, b) : nullptr;
    if (a && b && !joined) rt_error(session, error::size_exceeded);
    value_record result{0, static_cast<std::uint16_t>(value_word::heap | (joined ? 0 : value_flag::null)),
                        type};
    result.set_pointer(joined);
    ot_set_return_val(session, &result);
    return 1;
}

}  // namespace

std::uint32_t otcg_string_cat(COB_THIS* session, const char16_t* a, std::uint32_t a_null, const char16_t* b,
                              std::uint32_t b_null) {
    return concatenate(session, ot_string_cat, a_null ? nullptr : a, b_null ? nullptr : b, type_string);
}

std::uint32_t otcg_binary_cat(COB_THIS* session, const ob_blob* a, std::uint32_t a_null, const ob_blob* b,
                              std::uint32_t b_null) {
    return concatenate(session, ot_binary_cat, a_null ? nullptr : a, b_null ? nullptr : b, type_blob);
}

void otcg_add_object_argument_reference(COB_THIS*, value_record* argument) {
    if (argument->bits && holds_object(*argument))
        ob_add_reference_entry(argument->pointer<OB_OBJECT>(), argument, 1);
}

ob_group* otcg_embedded_group(COB_THIS* session, ob_group* group, std::uint16_t class_id) {
    ob_class_indirect(session, &group, &class_id);
    return group;
}
