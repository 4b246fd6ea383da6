// Calls of components. Those from shared libraries may crash or throw, also within a script that they have
// called back. Then the call ends, and the session's calls and stacks are as they were before it.
#pragma once

#include "objmgr/currentsession.h"
#include "objmgr/nativecalls.h"
#include "shr/trace.h"
#include "win/guard.h"

namespace automation {

// False after a crash. The session may be null. The thread has the same current session as before.
template <typename Call>
bool call_outside(COB_THIS* session, Call&& call) {
    const kept_current_session kept;
    std::optional<objmgr::call_mark> mark;
    if (session) mark.emplace(session);
    const std::optional<win_exception> crash = win::guard(call);
    if (!crash) return true;
    shr_log_exception(&*crash, "a component's object");
    if (mark) mark->restore();
    return false;
}

}  // namespace automation
