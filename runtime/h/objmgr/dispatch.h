// The dispatch loop, in which a session's thread runs requests and lets the session's handler take window
// messages in between, and the threads of sessions that have none of their own.
#pragma once

#include "objmgr/requestqueue.h"

class OV_INTERFACE OB_DISPATCH_HANDLER {
  public:
    virtual void* destroy(std::uint32_t flags) = 0;
    virtual OB_DISPATCH_HANDLER* setSession(COB_THIS* session) {
        session_ = session;
        return this;
    }
    // Takes at most one message. `exit` asks the loop to end.
    virtual ob_status dispatchMessage(std::uint32_t* message_taken, std::uint32_t* exit) = 0;
    virtual void onIdle() = 0;

  protected:
    ~OB_DISPATCH_HANDLER() = default;

    COB_THIS* session_ = nullptr;
};

// Gives the previous handler.
OV_EXPORT OB_DISPATCH_HANDLER* ob_set_windows_dispatch_handler(COB_THIS* session,
                                                               OB_DISPATCH_HANDLER* handler);
// Returns the status of the last step; 0x80004005 on a thread that does not own the session.
OV_EXPORT ob_minor_status ob_run_dispatch_loop(COB_THIS* session, std::uint32_t local_only,
                                               std::uint32_t exit_on_idle);
ob_status ob_dispatch_next_request(COB_THIS* session, OB_REQUEST_QUEUE* queue, std::uint32_t mode,
                                   std::uint32_t pump, std::uint32_t* more, std::uint32_t* exit);
OV_EXPORT ob_status ob_execute_single_message(COB_THIS* session, std::uint32_t local_only, std::uint32_t pump,
                                              std::uint32_t* more);
// Waits for the reply that belongs to the reply frame pushed last; meanwhile only nested requests run. The
// caller releases the reply. The frame is removed also after a failure.
OV_EXPORT ob_status ob_wait_for_reply(COB_THIS* session, OB_REQUEST** reply);

// Starts a thread that serves the session. Until it is deactivated, the caller uses the session only through
// requests.
OV_EXPORT ob_status ob_activate_session(COB_THIS* session);
// Ends the session's thread and waits for it to leave its loop. With `delete_runtime` the thread then
// destroys the runtime, and the caller must not touch the session again.
OV_EXPORT ob_status ob_deactivate_session(COB_THIS* session, std::uint32_t delete_runtime);
