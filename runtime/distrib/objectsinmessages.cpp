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

std::u16string objects_in_messages::name_there(std::u16string name) const {
    for (const auto& [theirs, proxy] : session_->attached->get<proxied_classes>().all)
        if (same_name(proxy, name)) return theirs;
    return name;
}

std::u16string objects_in_messages::name_here(std::u16string name) const {
    const auto& proxies = session_->attached->get<proxied_classes>().all;
    const auto proxy = proxies.find(name);
    const bool is_own = proxy == proxies.end() ||
                        (!prefers_proxies_ && ob_get_local_session(session_)->getRuntimeClass(name.c_str()));
    return is_own ? name : proxy->second;
}

void objects_in_messages::prefer_proxies_for(const OB_RUNTIME_CLASS& called) {
    prefers_proxies_ = name_there(called.class_name) != called.class_name;
}

OB_OBJECT* objects_in_messages::take_in(std::uint32_t number, const std::u16string& class_name,
                                        const std::u16string& declared_class) {
    OB_ILOCAL_SESSION* const local = ob_get_local_session(session_);
    OB_RUNTIME_CLASS* its_class = local->getRuntimeClass(name_here(class_name).c_str());
    if (!its_class && !declared_class.empty())
        its_class = local->getRuntimeClass(name_here(declared_class).c_str());
    if (!where_.peer() || !may_travel(session_, its_class)) return nullptr;
    return OB_OBJECT_REMOTE::create(local, where_.peer(), number, its_class, class_name.c_str(),
                                    declared_class.empty() ? nullptr : declared_class.c_str());
}

}  // namespace distrib
