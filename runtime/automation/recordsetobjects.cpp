// The functions of the class adoresultset, which holds a tabular result.
#include "automation/objectgate.h"
#include "automation/recordsets.h"
#include "extension/resultsets.h"
#include "sysfunc/arguments.h"
#include "systemtypes/gridlet.h"

using sysfunc::arguments, sysfunc::give_null, sysfunc::give_success;

com::reference<IDispatch> automation::records_in(COB_THIS* session, OB_OBJECT* object) {
    IOV_ResultSet* const result = extension::result_set_of(session, object);
    return result ? records_behind(*result) : nullptr;
}

slots::counted<IOV_ResultSet> automation::result_in(COB_THIS* session, OB_OBJECT* object) {
    component_objects objects;
    auto records = object ? objects.to_component(session, object) : nullptr;
    return records ? result_of(std::move(records)) : slots::counted<IOV_ResultSet>();
}

OV_EXPORT std::uint32_t OVADO_SetRecordSet(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    OB_OBJECT* const from = given.object();
    if (given.has_null()) return give_null(session, type_int);
    auto result = automation::result_in(session, from);
    const bool is_there = static_cast<bool>(result);
    extension::hold_result(session, session->current_object, std::move(result));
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
    slots::counted<IOV_ResultSet> result;
    if (records) result = automation::result_of(std::move(records));
    const bool is_there = static_cast<bool>(result);
    extension::hold_result(session, session->current_object, std::move(result));
    return give_success(session, is_there);
}

OB_OBJECT* OVADO_CreateResultSetFromDISPATCH(COB_THIS* session, IDispatch* records) {
    OB_OBJECT* made = nullptr;
    if (ob_instantiate_system_object(session, system_type::adoresultset::id, &made))
        extension::hold_result(session, made, automation::result_of(com::reference<IDispatch>(records)));
    return made;
}

OVRESULT OVADO_CreateRecordSetFromResultSet(IOV_ResultSet* result, IDispatch** records) {
    *records = result ? automation::records_of(*result).release() : nullptr;
    if (!*records) return E_FAIL;
    (*records)->AddRef();
    return S_OK;
}
