// The hidden window through which another component's message loop reaches a request queue.
#pragma once

#include "objmgr/requestqueue.h"
#include "win/types.h"

namespace objmgr {

// Call it on the thread whose loop is to serve the queue. Returns null when the window can't be made.
HWND create_notify_window(OB_REQUEST_QUEUE* queue);
// Can be called on any thread. The queue is not called any more then.
void destroy_notify_window(HWND window);
bool post_notify_message(HWND window);

}  // namespace objmgr
