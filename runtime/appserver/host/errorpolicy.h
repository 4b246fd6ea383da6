// What the environment says about errors in components.
#pragma once

#include "objmgr/session.h"

namespace appserver {

// After a runtime error that no script has caught: what the component has done in databases is rolled back,
// in a common transaction at its end, unless OVRollbackOnRTError is "false", "no" or "n".
void answer_error(COB_THIS* session);

// After a fault in native code, by OVOnFatalError: goes on for "continue", has the server started anew for
// "restart", and ends it otherwise.
void answer_fault();

}  // namespace appserver
