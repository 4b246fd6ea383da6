// What waits for a session's thread.
#pragma once

struct COB_THIS;

namespace objmgr {

// Lets the session's handler take one message; false when there was none.
bool take_message(COB_THIS* session);

}  // namespace objmgr
