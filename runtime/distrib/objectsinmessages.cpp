#include "objectsinmessages.h"

#include "engine/engine.h"
#include "engine/pendingexception.h"
#include "engine/runstate.h"
#include "objmgr/crossing.h"
#include "objmgr/group.h"
#include "objmgr/linker.h"
#include "objmgr/remoteobject.h"
#include "peersession.h"
#include "systemtypes.h"

namespace distrib {

bool may_travel(COB_THIS* session, const OB_RUNTIME_CLASS* its_class) {
    return its_class &&
           ob_get_system_class(session, class_handle(its_class->group->id, its_class->class_id)) ==
               system_type::nonvisualobject::id;
}

OB_OBJECT* make_for_others(COB_THIS* session, const std::u16string& class_name, value_record& holder) {
    holder = {0, value_word::heap, system_type::kernobject::id};
    const OB_RUNTIME_CLASS* const its_class =
        ob_get_local_session(session)->getRuntimeClass(class_name.c_str());
    if (!may_travel(session, its_class) || is_system_class(its_class->class_id)) return nullptr;
    value_record made{};
    if (ob_create_object_using(session, &made, nullptr, class_name.c_str()) < 0 || !made.bits) return nullptr;
    objmgr::hold_received(&holder, made.pointer<OB_OBJECT>(), false);
    return holder.pointer<OB_OBJECT>();
}

failure take_script_error(COB_THIS* session) {
    if (!session->run->current_error && !session->pending_exception) return {};
    rt_error_record* error = std::exchange(session->run->current_error, nullptr);
    if (!error && session->pending_exception)
        error = rt_exception_error_struct(session, session->pending_exception);
    failure told = failure_of(error);
    rt_free_error_struct(session, error);
    rt_set_pending_exception(session, nullptr);
    return told;
}

std::uint32_t objects_in_messages::hand_out(OB_OBJECT* object) {
    if (!may_travel(session_, ob_get_obinst_record(object))) return 0;
    return where_.hand_out(ob_get_local_session(session_), object);
}

OB_OBJECT* objects_in_messages::take_in(std::uint32_t number, const std::u16string& class_name,
                                        const std::u16string& declared_class) {
    OB_ILOCAL_SESSION* const local = ob_get_local_session(session_);
    OB_RUNTIME_CLASS* its_class = local->getRuntimeClass(class_name.c_str());
    if (!its_class && !declared_class.empty()) its_class = local->getRuntimeClass(declared_class.c_str());
    if (!where_.peer() || !may_travel(session_, its_class)) return nullptr;
    return OB_OBJECT_REMOTE::create(local, where_.peer(), number, its_class, class_name.c_str(),
                                    declared_class.empty() ? nullptr : declared_class.c_str());
}

}  // namespace distrib
