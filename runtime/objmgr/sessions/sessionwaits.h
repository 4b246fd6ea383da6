// Which sessions of the process wait for which others. A waiting session serves only requests of the same
// call. So a call to a session that waits for the caller, directly or through others, would keep all of them
// waiting for ever, and is refused.
#pragma once

#include "objmgr/localsession.h"
#include "objmgr/request.h"
#include "objmgr/status.h"

namespace objmgr {

inline constexpr ob_status endless_wait = status::code(0x80040C71);  // the status of a refused call

class session_wait {
  public:
    // Call it after ob_push_reply_frame() for the request: until then the session does not count as waiting.
    session_wait(COB_THIS* session, OB_ISESSION* target, OB_REQUEST* request);
    ~session_wait();
    session_wait(const session_wait&) = delete;
    session_wait& operator=(const session_wait&) = delete;

    bool may_end() const { return may_end_; }

  private:
    const OB_ILOCAL_SESSION* const waiting_;
    // Null when the target is in another program, or is the session itself.
    const OB_ILOCAL_SESSION* target_ = nullptr;
    session_wait* outer_ = nullptr;  // of the same session
    COB_THIS* const session_;
    const std::uint32_t sequence_;
    OVIID call_id_;
    bool may_end_ = true;

    friend struct session_waits;
};

}  // namespace objmgr
