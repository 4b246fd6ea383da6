#include "sessionwaits.h"

#include <mutex>
#include <unordered_map>
#include <unordered_set>

#include "objmgr/requestqueue.h"
#include "objmgr/session.h"
#include "sessionobject.h"

namespace objmgr {

// The innermost wait of each session, which leads to the outer ones: a paint event may wait while the script
// does. A session exists as long as it is listed.
struct session_waits {
    std::mutex lock;
    std::unordered_map<const OB_ILOCAL_SESSION*, session_wait*> all;

    const session_wait* of(const OB_ILOCAL_SESSION* session) const {
        const auto found = all.find(session);
        return found == all.end() ? nullptr : found->second;
    }
    using sessions = std::unordered_set<const OB_ILOCAL_SESSION*>;
    // Whether the wait can't end before the other session is free, directly or through others.
    bool needs(const session_wait& wait, const OB_ILOCAL_SESSION* other, sessions& seen) const {
        if (!wait.session_->request_queue->awaits(wait.sequence_)) return false;
        if (wait.target_ == other) return true;
        if (!seen.insert(wait.target_).second) return false;
        for (const session_wait* next = of(wait.target_); next; next = next->outer_)
            if (needs(*next, other, seen)) return true;
        return false;
    }
    // While the target waits within the same call, it serves that call. So only waits that it has begun since
    // then can hold the call up.
    bool would_close_circle(const session_wait& made) const {
        sessions seen;
        for (const session_wait* next = of(made.target_); next && next->call_id_ != made.call_id_;
             next = next->outer_)
            if (needs(*next, made.waiting_, seen)) return true;
        return false;
    }
};

// Never destroyed: scripts that did not end in time may run while the process ends.
static session_waits& waits = *new session_waits;

session_wait::session_wait(COB_THIS* session, OB_ISESSION* target, OB_REQUEST* request)
    : waiting_(session->local_session), session_(session), sequence_(request->getSequenceNo()) {
    request->getCallId(&call_id_);
    const auto local = ask_for<OB_ILOCAL_SESSION>(target, IID_OB_ILOCAL_SESSION);
    if (!waiting_ || local.get() == waiting_) return;
    target_ = local.get();
    const std::scoped_lock lock(waits.lock);
    may_end_ = !target_ || !waits.would_close_circle(*this);
    if (may_end_) outer_ = std::exchange(waits.all[waiting_], this);
}

session_wait::~session_wait() {
    if (!waiting_) return;
    const std::scoped_lock lock(waits.lock);
    if (waits.of(waiting_) != this) return;  // never listed: the call was refused, or stays in its session
    if (outer_)
        waits.all[waiting_] = outer_;
    else
        waits.all.erase(waiting_);
}

}  // namespace objmgr
