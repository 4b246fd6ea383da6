#include "automation/objectgate.h"

#include "automation/dispatcher.h"
#include "automation/recordsets.h"
#include "systemtypes.h"

namespace automation {

com::reference<IDispatch> component_objects::to_component(COB_THIS* session, OB_OBJECT* object) {
    dispatcher* const its = dispatcher_of(session, object);
    if (!its) return records_in(session, object);
    return com::reference<IDispatch>(its->reach() ? its->interface() : nullptr);
}

OB_OBJECT* component_objects::to_script(COB_THIS* session, IUnknown& object, OB_OBJECT* present) {
    const auto interface = com::reference<IUnknown>(&object).as<IDispatch>();
    dispatcher* its = dispatcher_of(session, present);
    if (!its || its->owner) {
        if (!ob_instantiate_system_object(session, system_type::oleobject::id, &present)) return nullptr;
        its = dispatcher_of(session, present);
    }
    if (its && its->interface() != interface.get() && is_failure(its->assign(interface.get())))
        its->disconnect();
    return present;
}

}  // namespace automation
