// The session that a host application gets, the same that extensions see. The function that the host calls
// decides whether texts are UTF-16 or 8-bit.
#pragma once

#include "objmgr/session.h"
#include "ovx.h"

namespace extension {

IOV_Session* session_of_host(COB_THIS* session);
IOV_SessionA* narrow_session_of_host(COB_THIS* session);

}  // namespace extension
