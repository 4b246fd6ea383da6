// How errors in components are handled, by variables of the environment.
#pragma once

#include "objmgr/session.h"

namespace appserver {

// Called after a runtime error that no script has caught. Rolls back what the component has done in
// databases, in a common transaction at its end, unless OVRollbackOnRTError is "false", "no" or "n".
void answer_error(COB_THIS* session);

// Called after a fault in native code. By OVOnFatalError, the server goes on for "continue", exits with 2 for
// "restart", and otherwise ends.
void answer_fault();

}  // namespace appserver
