// What the environment says about errors in components.
#pragma once

namespace appserver {

// Whether the transaction that a component works in is given up after a runtime error: unless
// OVRollbackOnRTError is "false", "no" or "n".
bool gives_up_after_errors();

// After a fault in native code, by OVOnFatalError: goes on for "continue", has the server started anew for
// "restart", and ends it otherwise.
void answer_fault();

}  // namespace appserver
