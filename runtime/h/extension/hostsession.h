// The session that a host application gets, the same one that extensions see. Its host chooses the width of
// the texts when it is made.
#pragma once

#include "objmgr/session.h"
#include "ovx.h"

namespace extension {

IOV_Session* session_of_host(COB_THIS* session);
IOV_SessionA* narrow_session_of_host(COB_THIS* session);

}  // namespace extension
