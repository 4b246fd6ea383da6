#include "objectsinmessages.h"

#include "objmgr/crossing.h"
#include "objmgr/group.h"
#include "objmgr/linker.h"
#include "objmgr/remoteobject.h"
#include "peersession.h"

namespace distrib {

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
