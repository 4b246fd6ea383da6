#include "proxies.h"

#include "objmgr/linker.h"
#include "systemtypes/remote.h"

namespace appserver {

// Whether the class may have proxies. Native code trusts the fields of all other system classes.
static bool may_stand_for_others(COB_THIS* session, const OB_RUNTIME_CLASS* its_class) {
    const std::uint16_t system_class =
        ob_get_system_class(session, class_handle(its_class->group->id, its_class->class_id));
    return system_class == system_type::nonvisualobject::id || system_class == system_type::corbaobject::id;
}

OB_OBJECT* make_proxy_of(component_session& from, held_reference object, const std::u16string& name,
                         const std::u16string& local_class) {
    OB_ILOCAL_SESSION* const local = ob_get_local_session(from.session());
    OB_RUNTIME_CLASS* its_class = local->getRuntimeClass(name.c_str());
    if (!its_class && !local_class.empty()) its_class = local->getRuntimeClass(local_class.c_str());
    if (!its_class || !may_stand_for_others(from.session(), its_class)) return nullptr;
    return from.make_proxy(std::move(object), its_class, name.c_str());
}

}  // namespace appserver
