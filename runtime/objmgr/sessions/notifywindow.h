// The hidden window through which another component's message loop reaches a request queue.
#pragma once

#include "objmgr/requestqueue.h"
#include "win/types.h"

namespace objmgr {

// On the thread whose loop is to serve the queue. Null when it can't be made.
HWND create_notify_window(OB_REQUEST_QUEUE* queue);
// From any thread. The queue is not called again.
void destroy_notify_window(HWND window);
bool post_notify_message(HWND window);

}  // namespace objmgr
