// The functions of the class adoresultset, which holds a tabular result in its first field.
#include "automation/objectgate.h"
#include "automation/recordsets.h"
#include "extension/resultsets.h"
#include "objmgr/linker.h"
#include "sysfunc/arguments.h"
#include "systemtypes/gridlet.h"

using sysfunc::arguments, sysfunc::give_null, sysfunc::give_success;

namespace {

using system_type::adoresultset;

// The object's result, which stays the object's. Null when it has none, and for objects of other classes.
IOV_ResultSet* held_by(COB_THIS* session, OB_OBJECT* object) {
    if (!object || object->isRemote() || ob_get_obinst_system_class(session, object) != adoresultset::id)
        return nullptr;
    const std::int64_t address = ob_get_longptr_field(session, object, adoresultset::field::adapter);
    return reinterpret_cast<IOV_ResultSet*>(static_cast<std::intptr_t>(address));
}

// Replaces the object's result, and takes over the reference to the new one.
void hold(COB_THIS* session, OB_OBJECT* object, IOV_ResultSet* result) {
    const auto former = slots::counted<IOV_ResultSet>::adopt(held_by(session, object));
    ob_set_longptr_field(session, object, adoresultset::field::adapter,
                         reinterpret_cast<std::intptr_t>(result));
}

}  // namespace

com::reference<IDispatch> automation::records_in(COB_THIS* session, OB_OBJECT* object) {
    if (IOV_ResultSet* const held = held_by(session, object)) return records_behind(*held);
    IOV_ResultSet* const result = extension::result_set_of(session, object);
    return result ? records_of(*result) : nullptr;
}

slots::counted<IOV_ResultSet> automation::result_in(COB_THIS* session, OB_OBJECT* object) {
    component_objects objects;
    auto records = object ? objects.to_component(session, object) : nullptr;
    return records ? result_of(std::move(records)) : slots::counted<IOV_ResultSet>();
}

OV_EXPORT std::uint32_t OVADO_Destroy_Object(COB_THIS* session, std::uint32_t) {
    if (!session->current_object) return 0;
    hold(session, session->current_object, nullptr);
    ot_no_return_val(session);
    return 1;
}

OV_EXPORT std::uint32_t OVADO_SetRecordSet(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    OB_OBJECT* const from = given.object();
    if (given.has_null()) return give_null(session, type_int);
    auto result = automation::result_in(session, from);
    const bool is_there = static_cast<bool>(result);
    hold(session, session->current_object, result.release());
    return give_success(session, is_there);
}

OV_EXPORT std::uint32_t OVADO_GetRecordSet(COB_THIS* session, std::uint32_t count) {
    const sysfunc::variable variable = arguments(session, count).reference();
    const value_record held = variable.look();
    const auto records = automation::records_in(session, session->current_object);
    if (!records) return give_success(session, false);
    automation::component_objects objects;
    auto* const present = holds_object(held) ? held.pointer<OB_OBJECT>() : nullptr;
    OB_OBJECT* const object = objects.to_script(session, *records, present);
    if (object && object != present) variable.set_object(object);
    return give_success(session, object != nullptr);
}

OV_EXPORT std::uint32_t OVADO_SetResultSet(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    IOV_ResultSet* const from = extension::result_set_of(session, given.object());
    if (given.has_null()) return give_null(session, type_int);
    auto records = from ? automation::records_of(*from) : nullptr;
    const bool is_there = static_cast<bool>(records);
    hold(session, session->current_object,
         is_there ? automation::result_of(std::move(records)).release() : nullptr);
    return give_success(session, is_there);
}
