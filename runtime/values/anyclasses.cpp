// The class of the value in an any.
//
// The type of a record is a number that only one group understands, and an any travels between groups. An
// object knows its own class. An item of an enumeration has only 16 bits, so the handle of its enumeration is
// written into the upper half of the value field when it becomes an any.
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "values/any.h"

namespace {

constexpr unsigned handle_shift = 32;

}  // namespace

bool values::is_enumerated(const value_record& value) {
    return is_class_type(value.type) && !value.is_array() && value.kind() != storage_kind::heap &&
           !value.is_packet();
}

bool values::tells_class(const value_record& value) {
    return is_enumerated(value) && value.bits >> handle_shift && !is_system_class(value.type);
}

ob_class_hndl values::class_in_any(COB_THIS* session, const value_record& value, std::uint16_t group_id) {
    if (!is_class_type(value.type)) return class_handle(no_index, value.type);
    if (tells_class(value)) return static_cast<ob_class_hndl>(value.bits >> handle_shift);
    ob_group* group = nullptr;
    ob_class_id class_id = value.type;
    if (holds_object(value) && value.bits) {
        class_id =
            static_cast<ob_class_id>(ob_get_obinst_class_id(session, value.pointer<OB_OBJECT>(), &group));
    } else {
        group = group_id == no_index ? session->current_group : find_group(session, group_id);
        ob_class_indirect(session, &group, &class_id);
    }
    return group ? class_handle(group->id, class_id) : no_class_handle;
}

void values::name_enumeration(COB_THIS* session, value_record& value, std::uint16_t group_id) {
    if (!is_enumerated(value) || is_system_class(value.type) || value.is_null()) return;
    value.bits = value.as_uint() | std::uint64_t{class_in_any(session, value, group_id)} << handle_shift;
}

const char16_t* values::type_name(COB_THIS* session, const value_record& value) {
    const char16_t* name = nullptr;
    if (!is_class_type(value.type))
        name = ot_get_class_name(session, nullptr, value.type);
    else if (ob_class_hndl held = class_in_any(session, value); class_of(held) != no_class)
        name = ob_class_name(session, held);
    return name ? name : u"";
}
