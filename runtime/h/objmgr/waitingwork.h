// Messages and requests that wait for a session's thread.
#pragma once

struct COB_THIS;

namespace objmgr {

// Lets the session's handler take one message; false when there was none.
bool take_message(COB_THIS* session);

// Whether a script has failed and its caller is still to be told, or the run is to end.
bool is_interrupted(const COB_THIS* session);
// Runs the waiting requests, all or the session's own, until the session is interrupted. Requests that arrive
// meanwhile wait for the next call, since an event may post itself. Returns false when there were none.
enum class whose_requests : bool { all, own };
bool run_waiting_requests(COB_THIS* session, whose_requests which);

}  // namespace objmgr
