// The sessions of this process as objects, their exports and their connections to each other.
//
// A session's reference count is that of its users: its maker, connections to it, and values on their way
// from it. Its own exports, connections and proxies do not count, or it could never end. Its memory lasts
// until neither a count nor the context is left.
//
// Locks are taken in this order: the context's, those of queue and session, that of the exports.
#pragma once

#include <mutex>
#include <shared_mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "objmgr/crossing.h"
#include "objmgr/marshaling.h"
#include "objmgr/request.h"

class OB_LOCAL_SESSION;

// A reference to an exported object. Its last count is released on the session's own thread.
class OB_REMOTE_REFERENCE final : public OB_IREMOTE_REFERENCE {
  public:
    OB_REMOTE_REFERENCE(OB_LOCAL_SESSION* owner, OB_OBJECT* object);

    OVRESULT QueryInterface(const OVIID&, void** object) override;
    std::uint32_t AddRef() override { return ++count_; }
    std::uint32_t Release() override;
    std::uint32_t getId() override { return id_; }
    void setId(std::uint32_t id) override;
    OB_OBJECT* getObject() override { return __atomic_load_n(&object_, __ATOMIC_RELAXED); }
    void destroyObject() override;

  private:
    friend class OB_LOCAL_SESSION;

    std::atomic<std::uint32_t> count_{1};
    std::uint32_t id_;
    OB_LOCAL_SESSION* owner_;
    OB_OBJECT* object_;       // counts as a holder of the object
    const OB_OBJECT* known_;  // the key in exported_objects_
};

// A connection to another session, which ends with its last proxy. Only the thread of the session that made
// it uses it.
class OB_REMOTE_SESSION : public OB_IREMOTE_SESSION {
  public:
    OB_REMOTE_SESSION(OB_LOCAL_SESSION* local, OB_ISESSION* target);

    OVRESULT QueryInterface(const OVIID& id, void** object) override {
        return target_->QueryInterface(id, object);
    }
    std::uint32_t AddRef() override { return ++count_; }
    std::uint32_t Release() override;
    std::uint32_t getSessionId() override;
    std::uint32_t isBusy() override { return target_->isBusy(); }
    void close() override;
    ob_status createObject(const char16_t* class_name, OB_OBJECT** object) override {
        return target_->createObject(class_name, object);
    }
    ob_status addRequest(OB_REQUEST* request) override { return target_->addRequest(request); }
    void addProxy(OB_OBJECT* object) override { proxies_.add(object); }
    void removeProxy(OB_OBJECT* object) override { proxies_.remove(object); }
    void destroyProxies() override;
    OB_ISESSION* getTarget() override { return target_.get(); }

  private:
    std::atomic<std::uint32_t> count_{0};
    OB_LOCAL_SESSION* local_;  // null when the connection is closed
    slots::counted<OB_ISESSION> target_;
    objmgr::proxy_set proxies_;
};

// A part of its session, with the same reference count.
class OB_INPROC_MARSHALING_FACTORY final : public OB_IMARSHALING_FACTORY {
  public:
    explicit OB_INPROC_MARSHALING_FACTORY(OB_ILOCAL_SESSION* target) : target_(target) {}

    OVRESULT QueryInterface(const OVIID&, void** object) override;
    std::uint32_t AddRef() override { return target_->AddRef(); }
    std::uint32_t Release() override { return target_->Release(); }
    void* destroy(std::uint32_t) override { return this; }
    ob_status createMarshaler(OB_ILOCAL_SESSION* caller, OB_IMARSHALING** marshaler) override;

  private:
    OB_ILOCAL_SESSION* target_;
};

class OB_LOCAL_SESSION : public OB_ILOCAL_SESSION {
  public:
    explicit OB_LOCAL_SESSION(COB_THIS* context) : context_(context), factory_(this) {}
    ~OB_LOCAL_SESSION();

    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t AddRef() override;
    std::uint32_t Release() override;
    std::uint32_t getSessionId() override;
    std::uint32_t isBusy() override;
    void close() override;
    ob_status createObject(const char16_t* class_name, OB_OBJECT** object) override;
    ob_status addRequest(OB_REQUEST* request) override;
    void destroyProxies() override;
    COB_THIS* getObThis() override { return context_; }
    ob_status activate() override;
    void detach() override;
    ob_status getExportedReference(std::uint32_t id, OB_IREMOTE_REFERENCE** reference) override;
    ob_status exportObject(OB_OBJECT* object, OB_IREMOTE_REFERENCE** reference) override;
    void removeExport(OB_IREMOTE_REFERENCE* reference) override;
    void pushReplyFrame(std::uint32_t sequence) override;
    ob_status waitForReply(OB_REQUEST** reply) override;
    void abortReplyWaits() override;
    ob_status connect(OB_ISESSION* target, OB_IREMOTE_SESSION** connection) override;
    void removeConnection(OB_IREMOTE_SESSION* connection) override;
    void addIncoming(OB_ILOCAL_SESSION* session) override;
    void removeIncoming(OB_ILOCAL_SESSION* session) override;
    std::uint32_t getCloseState() override { return state_; }
    OB_RUNTIME_CLASS* getRuntimeClass(const char16_t* class_name) override;

    // Makes this object the owner of the context's runtime and heap, which the calling thread has made.
    void own_runtime();
    bool owns_runtime() const { return owns_runtime_; }
    bool is_in_use();
    // Refuses new requests, answers waiting ones with an error, and destroys the session's proxies.
    void withdraw();
    // Ends the runtime as soon as the running script has ended. Call it on the session's thread.
    void finish();
    // Makes a session that is slow to close drop its work and stop waiting for replies.
    void interrupt();

  private:
    friend class OB_REMOTE_REFERENCE;

    bool is_own_thread();
    // Has the session's thread call the member, after the requests that wait there or before them. Does
    // nothing when the session has ended.
    void send_task(void (OB_LOCAL_SESSION::*task)(), bool overtakes);
    void destroy_proxies();
    void refuse_requests();
    void drop_hold();
    void release_export(OB_REMOTE_REFERENCE* reference);
    void unlist(OB_REMOTE_REFERENCE* reference);

    std::atomic<std::uint32_t> count_{0};
    std::atomic<std::uint32_t> holds_{1};  // one for each count, one for the context
    std::atomic<std::uint32_t> state_{session_open};
    std::mutex start_lock_;  // a session gets its thread or is closed without one, not both
    std::atomic<bool> is_told_to_end_{false}, is_activated_{false};
    bool owns_runtime_ = false;

    // Other threads hold it shared while they use the context.
    std::shared_mutex context_lock_;
    std::atomic<COB_THIS*> context_;

    std::mutex exports_lock_;
    std::unordered_map<std::uint32_t, OB_REMOTE_REFERENCE*> exports_;
    std::unordered_map<const OB_OBJECT*, OB_REMOTE_REFERENCE*> exported_objects_;

    std::unordered_map<OB_ISESSION*, OB_IREMOTE_SESSION*> connections_;  // by target
    std::unordered_set<OB_ILOCAL_SESSION*> incoming_;                    // only compared, never called

    OB_INPROC_MARSHALING_FACTORY factory_;
};

namespace objmgr {

inline OB_LOCAL_SESSION* local_session_of(COB_THIS* session) {
    return static_cast<OB_LOCAL_SESSION*>(ob_get_local_session(session));
}
// Asks an object for an interface; null when it has none.
template <typename Interface>
slots::counted<Interface> ask_for(OVIUnknown* object, const OVIID& id) {
    void* answer = nullptr;
    if (object->QueryInterface(id, &answer) < 0) return {};
    return slots::counted<Interface>::adopt(static_cast<Interface*>(answer));
}

// Ends the session's runtime if it owns that. Call it when the session's thread can't go on.
void end_own_runtime(COB_THIS* session);

// What a new session takes over from another one. Call of() on that session's thread.
struct session_settings {
    HMODULE host = nullptr;
    std::u16string application;
    std::vector<std::u16string> libraries;
    std::uint32_t flags = 0;

    static session_settings of(COB_THIS* session);
    ob_status create(OB_ILOCAL_SESSION* parent, OB_ILOCAL_SESSION** made) const;
};

}  // namespace objmgr
