// What waits for a session's thread.
#pragma once

struct COB_THIS;

namespace objmgr {

// Lets the session's handler take one message; false when there was none.
bool take_message(COB_THIS* session);

// Whether a script has failed and its caller is still to be told, or the run is to end.
bool is_interrupted(const COB_THIS* session);
// Runs the requests that wait, those of the session itself or all, until it is interrupted. What comes
// meanwhile is left for the next time: beside an event that posts itself, the caller would never go on. False
// when there were none.
enum class whose_requests : bool { all, own };
bool run_waiting_requests(COB_THIS* session, whose_requests which);

}  // namespace objmgr
