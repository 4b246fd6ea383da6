#include "sessionwaits.h"

#include <mutex>
#include <unordered_map>

#include "objmgr/requestqueue.h"
#include "objmgr/session.h"
#include "sessionobject.h"

namespace objmgr {

// The innermost wait of each session. While one stands here, its session exists.
struct session_waits {
    std::mutex lock;
    std::unordered_map<const OB_ILOCAL_SESSION*, session_wait*> all;

    const session_wait* of(const OB_ILOCAL_SESSION* session) const {
        const auto found = all.find(session);
        return found == all.end() ? nullptr : found->second;
    }
    bool would_close_circle(const session_wait& made) const {
        const session_wait* next = of(made.target_);
        if (next && next->call_id_ == made.call_id_)
            return false;  // it waits for what comes out of this call
        // Others may go round without this one.
        for (std::size_t steps = all.size(); next && steps; --steps) {
            if (!next->session_->request_queue->awaits(next->sequence_)) return false;
            if (next->target_ == made.waiting_) return true;
            next = of(next->target_);
        }
        return false;
    }
};

// Scripts that are left behind may go on while the process ends.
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
    if (waits.of(waiting_) != this) return;  // it has not begun
    if (outer_)
        waits.all[waiting_] = outer_;
    else
        waits.all.erase(waiting_);
}

}  // namespace objmgr
