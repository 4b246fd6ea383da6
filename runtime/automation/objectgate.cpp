/*
 * Passes objects between scripts and COM components, trying the kinds of objects in a fixed order
 * and wrapping one only when nothing else fits. Script objects that come back from a component are
 * unwrapped, so both directions fit together. Objects of components and of .NET go through their
 * own dispatcher or instance.
 */
#include "automation/objectgate.h"

#include "automation/dispatcher.h"
#include "automation/recordsets.h"
#include "comserver/callables.h"
#include "net/instance.h"
#include "systemtypes/ole.h"

namespace automation {

com::reference<IDispatch> component_objects::to_component(COB_THIS* session, OB_OBJECT* object) {
    // A dispatcher decides alone: if it can't be reached the result is null, without trying the
    // other kinds.
    if (dispatcher* const its = dispatcher_of(session, object))
        return com::reference<IDispatch>(its->reach() ? its->interface() : nullptr);
    if (const com::reference<IDispatch> of_net = net::instance_in(session, object)) return of_net;
    const com::reference<IDispatch> records = records_in(session, object);
    return records ? records : comserver::callable_for(session, object);
}

OB_OBJECT* component_objects::to_script(COB_THIS* session, IUnknown& object, OB_OBJECT* present) {
    if (OB_OBJECT* const own = comserver::object_behind(session, object)) return own;
    const auto interface = com::reference<IUnknown>(&object).as<IDispatch>();
    if (net::connect_again(session, present, interface)) return present;
    dispatcher* its = dispatcher_of(session, present);
    // Worked out before `present` may be replaced, since the new object's dispatcher would hide
    // the change.
    const bool comes_now = !its || its->owner || its->interface() != interface.get();
    if (!its || its->owner) {
        if (!ob_instantiate_system_object(session, system_type::oleobject::id, &present)) return nullptr;
        its = dispatcher_of(session, present);
    }
    if (its && its->interface() != interface.get() && is_failure(its->assign(interface.get())))
        its->disconnect();
    if (its && comes_now && giver_) its->comes_from(*giver_);
    return present;
}

}  // namespace automation
