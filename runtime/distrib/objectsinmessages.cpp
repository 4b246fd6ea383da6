#include "objectsinmessages.h"

#include "objmgr/attachments.h"
#include "objmgr/crossing.h"
#include "objmgr/group.h"
#include "objmgr/linker.h"
#include "objmgr/remoteobject.h"
#include "peersession.h"

namespace distrib {

std::u16string proxied_classes::told(std::u16string signature) const {
    for (const auto& [name, proxy] : all) {
        const std::u16string theirs = u"C" + name + u".", ours = u"C" + proxy + u".";
        for (std::size_t at = 0; (at = signature.find(ours, at)) != signature.npos; at += theirs.size())
            signature.replace(at, ours.size(), theirs);
    }
    return signature;
}

std::uint32_t objects_in_messages::hand_out(OB_OBJECT* object) {
    if (!may_travel(session_, ob_get_obinst_record(object))) return 0;
    return where_.hand_out(ob_get_local_session(session_), object);
}

OB_RUNTIME_CLASS* objects_in_messages::find_class(const std::u16string& name) const {
    OB_ILOCAL_SESSION* const local = ob_get_local_session(session_);
    if (OB_RUNTIME_CLASS* const found = local->getRuntimeClass(name.c_str())) return found;
    const auto& proxies = session_->attached->get<proxied_classes>().all;
    const auto proxy = proxies.find(name);
    return proxy == proxies.end() ? nullptr : local->getRuntimeClass(proxy->second.c_str());
}

OB_OBJECT* objects_in_messages::take_in(std::uint32_t number, const std::u16string& class_name,
                                        const std::u16string& declared_class) {
    OB_ILOCAL_SESSION* const local = ob_get_local_session(session_);
    OB_RUNTIME_CLASS* its_class = find_class(class_name);
    if (!its_class && !declared_class.empty()) its_class = find_class(declared_class);
    if (!where_.peer() || !may_travel(session_, its_class)) return nullptr;
    return OB_OBJECT_REMOTE::create(local, where_.peer(), number, its_class, class_name.c_str(),
                                    declared_class.empty() ? nullptr : declared_class.c_str());
}

}  // namespace distrib
