#include "session.h"

#include "../binding/call.h"
#include "../binding/exceptions.h"
#include "objmgr/linker.h"
#include "objmgr/remoteobject.h"
#include "objmgr/request.h"
#include "systemtypes/remote.h"

namespace appserver {

namespace {

// QueryInterface() of a component_session returns itself for this id.
constexpr OVIID IID_component_session{
    0x6F1C52A0, 0x93B4, 0x4E07, {0x8D, 0x21, 0x5A, 0xC3, 0x70, 0x1E, 0xB6, 0x05}};

orb::outcome ask(orb::handle target, const char* operation, const std::vector<std::string>& texts,
                 const orb::reader& read) {
    const auto write = [&](orb::stream& to) {
        for (const std::string& each : texts) to.write_string(each);
    };
    return orb::open_adapter()->invoke(
        target,
        {.operation = operation, .arguments = write, .reply = read, .time_limit = orb::client_timeout});
}

}  // namespace

orb::outcome ask_for_object(orb::handle target, const char* operation, const std::vector<std::string>& texts,
                            held_reference& answer, std::u16string* why) {
    orb::outcome done = ask(target, operation, texts, [&](const orb::outcome& so_far, orb::stream& from) {
        if (so_far)
            answer = held_reference(from.read_object());
        else if (why && so_far.exception_id == script_error_id)
            *why = error_in_text(from.read_string()).text;
    });
    if (done && !answer) done = {orb::failure::inv_objref};
    return done;
}

orb::handle component_session::reference_of(OB_OBJECT* object) {
    OB_OBJECT_REMOTE* const proxy = object ? as_proxy(object) : nullptr;
    void* its_session = nullptr;
    if (!proxy || proxy->getRemoteSession()->QueryInterface(IID_component_session, &its_session) < 0)
        return 0;
    static_cast<component_session*>(its_session)->Release();
    return proxy->getRemoteObjectId();
}

orb::outcome component_session::look_up(const std::string& name, held_reference& found) const {
    return ask_for_object(log_in_.get(), "lookup", {name}, found);
}

OB_OBJECT* component_session::make_proxy(held_reference object, OB_RUNTIME_CLASS* its_class,
                                         const char16_t* name) {
    OB_OBJECT* const made = OB_OBJECT_REMOTE::create(ob_get_local_session(session_), this, object.get(),
                                                     its_class, name ? name : its_class->class_name, nullptr);
    if (made) object.release();
    return made;
}

// Only these classes may have proxies: native code trusts the fields of all other system classes.
OB_OBJECT* component_session::make_proxy(held_reference object, const std::u16string& name,
                                         const std::u16string& local_class) {
    OB_ILOCAL_SESSION* const local = ob_get_local_session(session_);
    OB_RUNTIME_CLASS* its_class = local->getRuntimeClass(name.c_str());
    if (!its_class && !local_class.empty()) its_class = local->getRuntimeClass(local_class.c_str());
    const std::uint16_t system_class =
        its_class ? ob_get_system_class(session_, class_handle(its_class->group->id, its_class->class_id))
                  : no_index;
    const bool may_have_proxies =
        system_class == system_type::nonvisualobject::id || system_class == system_type::corbaobject::id;
    return may_have_proxies ? make_proxy(std::move(object), its_class, name.c_str()) : nullptr;
}

void component_session::removeProxy(OB_OBJECT* object) {
    orb::open_adapter()->release(as_proxy(object)->getRemoteObjectId());
}

// Servers of version 5 keep their instances. One that does not tell its version is a newer one.
bool component_session::ends_instances() {
    if (!log_in_) return false;
    if (ends_instances_) return *ends_instances_;
    std::string version;
    held_reference management;
    if (look_up("Mirrel/Management", management))
        static_cast<void>(
            ask(management.get(), "getServerVersion", {}, [&](const orb::outcome& so_far, orb::stream& from) {
                if (so_far) version = from.read_string();
            }));
    ends_instances_ = !version.starts_with('5');
    return *ends_instances_;
}

OVRESULT component_session::QueryInterface(const OVIID& id, void** object) {
    if (id != IID_component_session) return distant_session::QueryInterface(id, object);
    *object = this;
    AddRef();
    return status::ok;
}

// send() waits for the answer. The empty reply only tells the session that it can be read.
ob_status component_session::addRequest(OB_REQUEST* request) {
    void* found = nullptr;
    if (request->QueryInterface(IID_sendable_call, &found) < 0) return status::fail;
    static_cast<sendable_call*>(found)->send();
    if (!request->isSynchronous()) return status::ok;
    const slots::counted<OB_REPLY_REQUEST> reply(slots::make<OB_REPLY_REQUEST>());
    if (!reply) return status::out_of_memory;
    reply->setSequenceNo(request->getSequenceNo());
    return ob_get_local_session(session_)->addRequest(reply.get());
}

}  // namespace appserver
