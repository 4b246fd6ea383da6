// The session that a host application gets, the same that extensions see. By making one of the two, the host
// chooses between UTF-16 and 8-bit texts.
#pragma once

#include "objmgr/session.h"
#include "ovx.h"

namespace extension {

IOV_Session* session_of_host(COB_THIS* session);
IOV_SessionA* narrow_session_of_host(COB_THIS* session);

}  // namespace extension
