// The sessions of this process as objects, their exports and their connections to each other.
//
// A session's count is that of its users: its maker, connections to it, and values on their way from it. What
// is its own, exports, connections and proxies, does not count, or it could never end. Its memory lasts until
// neither a count nor the context is left.
//
// Locks: the context's, then those of queue and session. That of the exports is taken last.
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

// The last count goes on the session's own thread: another thread sends it there.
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
    OB_OBJECT* object_;       // a holder
    const OB_OBJECT* known_;  // what it is listed under
};

// A connection to another session, which goes with its last proxy. Only the thread of the session that made
// it uses it.
class OB_REMOTE_SESSION final : public OB_IREMOTE_SESSION {
  public:
    OB_REMOTE_SESSION(OB_LOCAL_SESSION* local, OB_ISESSION* target);

    OVRESULT QueryInterface(const OVIID& id, void** object) override {
        return target_->QueryInterface(id, object);
    }
    std::uint32_t AddRef() override { return ++count_; }
    std::uint32_t Release() override;
    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }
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
    OB_LOCAL_SESSION* local_;  // null when it is closed
    slots::counted<OB_ISESSION> target_;
    objmgr::proxy_set proxies_;
};

// A part of its session, whose count it shares.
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

class OB_LOCAL_SESSION final : public OB_ILOCAL_SESSION {
  public:
    explicit OB_LOCAL_SESSION(COB_THIS* context) : context_(context), factory_(this) {}
    ~OB_LOCAL_SESSION();

    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    std::uint32_t AddRef() override;
    std::uint32_t Release() override;
    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }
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

    // The context's runtime and heap end with this object. The calling thread has made them.
    void own_runtime();
    bool owns_runtime() const { return owns_runtime_; }
    bool is_in_use();
    // Takes no more requests, and answers those that wait with an error. Its proxies go.
    void withdraw();
    // On the session's thread: the runtime ends when the running script has.
    void finish();
    // For one that was closed and is slow to end: it drops its work and stops waiting for replies.
    void interrupt();

  private:
    friend class OB_REMOTE_REFERENCE;

    bool is_own_thread();
    // Has the session's thread run the member: behind what waits there, or before it.
    // One that has ended has nothing left to do.
    void send_task(void (OB_LOCAL_SESSION::*task)(), bool overtakes);
    void destroy_proxies();
    void refuse_requests();
    void drop_hold();
    void release_export(OB_REMOTE_REFERENCE* reference);
    void unlist(OB_REMOTE_REFERENCE* reference);

    std::atomic<std::uint32_t> count_{0};
    std::atomic<std::uint32_t> holds_{1};  // the counts, and the context
    std::atomic<std::uint32_t> state_{session_open};
    std::mutex start_lock_;  // a session gets its thread or is closed without one, not both
    std::atomic<bool> is_told_to_end_{false}, is_activated_{false};
    bool owns_runtime_ = false;

    // Other threads share it while they use the context.
    std::shared_mutex context_lock_;
    std::atomic<COB_THIS*> context_;

    std::mutex exports_lock_;
    std::unordered_map<std::uint32_t, OB_REMOTE_REFERENCE*> exports_;
    std::unordered_map<const OB_OBJECT*, OB_REMOTE_REFERENCE*> exported_objects_;

    std::unordered_map<OB_ISESSION*, OB_IREMOTE_SESSION*> connections_;  // by target
    std::unordered_set<OB_ILOCAL_SESSION*> incoming_;                    // names, not pointers to follow

    OB_INPROC_MARSHALING_FACTORY factory_;
};

namespace objmgr {

inline OB_LOCAL_SESSION* local_session_of(COB_THIS* session) {
    return static_cast<OB_LOCAL_SESSION*>(ob_get_local_session(session));
}
// The interface that an object answers with, counted; none when it has no such.
template <typename Interface>
slots::counted<Interface> ask_for(OVIUnknown* object, const OVIID& id) {
    void* answer = nullptr;
    if (object->QueryInterface(id, &answer) < 0) return {};
    return slots::counted<Interface>::adopt(static_cast<Interface*>(answer));
}

// The session's thread can't go on: a runtime that is its own ends.
void end_own_runtime(COB_THIS* session);

// What a new session needs to be like another. Read on that session's thread.
struct session_settings {
    HMODULE host = nullptr;
    std::u16string application;
    std::vector<std::u16string> libraries;
    std::uint32_t flags = 0;

    static session_settings of(COB_THIS* session);
    ob_status create(OB_ILOCAL_SESSION* parent, OB_ILOCAL_SESSION** made) const;
};

}  // namespace objmgr
