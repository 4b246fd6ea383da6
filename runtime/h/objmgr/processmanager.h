// The process manager knows the primary session of the process, makes sessions with a runtime of their own,
// and ends them before the session that they share the system classes with.
//
// A session that is told to end first runs what it was sent. When that takes longer than two seconds, the
// rest is dropped and its waits for replies fail. A script that goes on even then is left behind.
#pragma once

#include "objmgr/localsession.h"
#include "objmgr/slots.h"

struct CRITICAL_SECTION;

class OV_INTERFACE OB_IPROCESS {
  public:
    // Only makes the manager forget the primary session.
    virtual void* destroy(std::uint32_t flags) = 0;
    virtual ob_status setInstance(HMODULE host) = 0;
    // Make a session without a thread, and give the caller a reference. The first makes it like the primary
    // one.
    virtual ob_status createSession(OB_ILOCAL_SESSION** session) = 0;
    virtual ob_status createSessionWith(const char16_t* application, const char16_t* const* libraries,
                                        std::uint32_t count, std::uint32_t flags,
                                        OB_ILOCAL_SESSION** session) = 0;
    // Called when the session has ended. The manager forgets it, and no longer waits for its end.
    virtual void removeSession(OB_ILOCAL_SESSION* session) = 0;
    // To be called on the session's thread. Fails while there is another primary session.
    virtual ob_status registerPrimary(OB_ILOCAL_SESSION* session) = 0;
    // Closes the primary session to others, and ends all that the manager made. Fails when one is left
    // behind.
    virtual ob_status shutdown() = 0;
    // The lock for making other objects that exist once in the process.
    virtual CRITICAL_SECTION* getCriticalSection() = 0;

  protected:
    ~OB_IPROCESS() = default;
};

OV_EXPORT ob_status ob_get_process_mgr(OB_IPROCESS** manager);
// Shuts the manager down.
OV_EXPORT ob_status ob_destroy_process_mgr();
OV_EXPORT void ob_free_process_mgr();
// Binds the session to the calling thread and makes it the primary one.
OV_EXPORT ob_flag ob_register_session_with_process(COB_THIS* session);

namespace objmgr {
// Makes a session like the primary one for callers that descend from that, else like the caller.
ob_status make_session_for(COB_THIS* caller, OB_ILOCAL_SESSION** session);

// The first step of a session's end: it takes no more requests, and its proxies, its shared objects and the
// sessions that depend on it end; for the primary session the process manager, too. Returns false when a
// script in one of them still runs. It may be called again.
bool leave_process(COB_THIS* session);
}  // namespace objmgr
