// How errors in components are handled, by variables of the environment.
#pragma once

#include "objmgr/session.h"

namespace appserver {

// Called after a runtime error that no script has caught. Rolls back what the component has done in
// databases, unless OVRollbackOnRTError is "false", "no" or "n". A transaction that it shares with others is
// rolled back when it ends.
void answer_error(COB_THIS* session);

// Called after a fault in native code. The variable OVOnFatalError decides: "continue" goes on, "restart"
// exits with 2 to be started anew, all else ends the server.
void answer_fault();

}  // namespace appserver
