// Proxies whose calls go to an extension.
#include "answer.h"
#include "engine/errornumbers.h"
#include "objmgr/extensionproxy.h"
#include "objmgr/remoteobject.h"

using namespace extension;

namespace {

// The marshaler of an extension, as the runtime calls it. It ends with the proxy.
class marshaler_side final : public ob_marshaler {
  public:
    // The shared pointer keeps the library's entry alive for as long as this side exists.
    marshaler_side(void* marshaler, std::shared_ptr<library> its_library)
        : marshaler_(marshaler), library_(std::move(its_library)) {}

    void* marshaler() const { return marshaler_; }

    bool invoke(COB_THIS* session, const ob_marshaled_call& call) override {
        COV_Session& seen = *ob_get_extension_session(session);
        // The proxy may get another marshaler meanwhile.
        const std::shared_ptr<library> its_library = library_;
        // The marshaler is stored untyped because its interface depends on the kind of session.
        // The lambda is instantiated for the kind that fits the library, and only there is the
        // pointer cast.
        return in_its_kind(seen, *its_library, call.name,
                           [&]<typename Session>(Session* its_session, typename Session::text name) {
                               auto* marshaler = static_cast<OVMarshaler<Session>*>(marshaler_);
                               // Members are read before the call is made. Once Invoke runs, it
                               // may call SetMarshaler, which deletes this object, so nothing
                               // after it may touch a member.
                               return answered_call(seen, library_->is_wide, call.routine,
                                                    static_cast<std::uint32_t>(call.arguments.size()))
                                   .run([&](OVCallInfo* info) {
                                       return marshaler->Invoke(its_session, call.proxy, name, info);
                                   });
                           });
    }
    void destroy() override {
        static_cast<IOVX_Marshaler*>(marshaler_)->Destroy();
        delete this;
    }

  private:
    void* marshaler_;
    std::shared_ptr<library> library_;
};

// Gives null for no object, for a local one, and for a remote one that as_proxy recognizes. The
// casts to marshaler_side below depend on this choice.
OB_OBJECT_PROXY* proxy_in(OB_OBJECT* object) {
    return object && object->isRemote() && !as_proxy(object) ? static_cast<OB_OBJECT_PROXY*>(object)
                                                             : nullptr;
}

}  // namespace

OVObject COV_Session::NewProxyObject(OVClass its_class) {
    OB_OBJECT* made = nullptr;
    // own() hands the proxy to the innermost frame. Without a frame it destroys the proxy and
    // gives null.
    return OB_OBJECT_PROXY::create(session, its_class, &made) < 0 ? nullptr : own(made);
}

COV_Session::marshaler* COV_Session::GetMarshaler(OVObject proxy) {
    OB_OBJECT_PROXY* its_proxy = proxy_in(proxy);
    auto* side = its_proxy ? static_cast<marshaler_side*>(its_proxy->getNativeObject()) : nullptr;
    return side ? static_cast<marshaler*>(side->marshaler()) : nullptr;
}

OVBool COV_Session::SetMarshaler(OVObject proxy, marshaler* its_marshaler) {
    OB_OBJECT_PROXY* its_proxy = proxy_in(proxy);
    if (!its_proxy || !its_marshaler) return 0;
    // The library is looked up before the old side is deleted, so a refused call leaves the proxy
    // with the marshaler it had.
    std::shared_ptr<library> found = library::find(its_marshaler->GetModuleHandle());
    if (!found) return 0;
    delete static_cast<marshaler_side*>(its_proxy->getNativeObject());
    its_proxy->setNativeObject(new marshaler_side(its_marshaler, std::move(found)));
    return 1;
}
