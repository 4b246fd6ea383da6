// The link of an interop object to its session.
//
// Components may release the object after the run of its runtime has ended: its data there is gone already.
#pragma once

#include "definition.h"
#include "interopsession.h"
#include "objmgr/interopobject.h"
#include "objmgr/requestqueue.h"

class session_link {
  public:
    // Starts the session's runtime if need be. False when there is none.
    explicit session_link(OVISession* session) : session_(session) {
        COB_THIS* runtime = nullptr;
        auto inner = interop::query<OVISessionRuntime>(session, OVIID_OVISessionRuntime);
        if (inner && inner->GetRuntimeContext(&runtime) >= 0 && runtime) known_ = OVSession::of(runtime);
    }
    session_link(const session_link& other) : session_(other.session()), known_(other.definitions()) {}
    session_link& operator=(const session_link&) = delete;
    explicit operator bool() const { return runtime() != nullptr; }

    // Null when the runtime's run has ended.
    COB_THIS* runtime() const { return known_ ? known_->runtime() : nullptr; }
    OVSession* definitions() const { return known_.get(); }
    OVISession* session() const { return session_.get(); }
    OVRESULT give(OVISession** result) const {
        if (!result) return OVRESULT_FAIL;
        *result = session_.get();
        session_->AddRef();
        return 0;
    }

  private:
    slots::counted<OVISession> session_;  // released last
    reflection_session known_;
};

// Reserves the runtime for the calling thread. False if it belongs to another thread, or its run has ended.
class runtime_use {
  public:
    explicit runtime_use(const session_link& link) {
        if (!link) return;
        lock_ = std::unique_lock(link.definitions()->lock());
        if (!link || !ob_is_owner_thread(link.runtime())) return;
        runtime_ = link.runtime();
        former_ = rt_get_current_this();
        rt_set_current_this(runtime_);
    }
    ~runtime_use() {
        if (runtime_) rt_set_current_this(former_);
    }
    runtime_use(const runtime_use&) = delete;
    runtime_use& operator=(const runtime_use&) = delete;

    explicit operator bool() const { return runtime_ != nullptr; }
    operator COB_THIS*() const { return runtime_; }

  private:
    std::unique_lock<std::recursive_mutex> lock_;
    COB_THIS *runtime_ = nullptr, *former_ = nullptr;
};
