// Sessions as other sessions of the process see them.
//
// A local session stands for a session context and lives in its process; a remote session is a connection to
// another one; a remote reference is an object that a session has exported. Operations are called by
// position: their order never changes.
//
// A local session outlives its context while it has references, and refuses requests then. One with a runtime
// of its own closes when its last reference goes: its thread runs the requests sent before, and destroys the
// runtime. Closing a session doesn't wait for that, since its thread may be waiting for the caller.
//
// Any thread may count references to sessions and exports, look up exports, add requests and close a session.
// All other operations are for the session's own thread. An export is valid while its session has references.
#pragma once

#include "interop.h"
#include "objmgr/status.h"

struct COB_THIS;
class OB_OBJECT;
class OB_REQUEST;
class OB_RUNTIME_CLASS;
class OB_IREMOTE_SESSION;
class OB_IREMOTE_REFERENCE;
using HMODULE = struct win_module_handle*;

// A connection within the process answers with the local session at its other end.
inline constexpr OVIID IID_OB_ILOCAL_SESSION{
    0x6F1C52A0, 0x93B4, 0x4E07, {0x8D, 0x21, 0x5A, 0xC3, 0x70, 0x1E, 0xB6, 0x01}};

class OV_INTERFACE OB_ISESSION : public OVIUnknown {
  public:
    virtual void* destroy(std::uint32_t flags) = 0;
    virtual std::uint32_t getSessionId() = 0;
    virtual std::uint32_t isBusy() = 0;
    virtual void close() = 0;
    virtual ob_status createObject(const char16_t* class_name, OB_OBJECT** object) = 0;
    virtual ob_status addRequest(OB_REQUEST* request) = 0;
    // Called when the reply to a call through this connection has arrived.
    virtual void endCall() {}
    virtual void addProxy(OB_OBJECT*) {}
    virtual void removeProxy(OB_OBJECT*) {}
    // A connection destroys the proxies made through it; a local session has all its connections do so,
    // on its own thread.
    virtual void destroyProxies() {}

  protected:
    ~OB_ISESSION() = default;
};

enum session_close_state : std::uint32_t {
    session_open = 0,
    session_closed = 1,
    session_deletion_pending = 2
};

class OV_INTERFACE OB_ILOCAL_SESSION : public OB_ISESSION {
  public:
    // Null when the session has ended.
    virtual COB_THIS* getObThis() = 0;
    virtual ob_status activate() = 0;
    // Called when the session context ends.
    virtual void detach() = 0;
    virtual ob_status getExportedReference(std::uint32_t id, OB_IREMOTE_REFERENCE** reference) = 0;
    virtual ob_status exportObject(OB_OBJECT* object, OB_IREMOTE_REFERENCE** reference) = 0;
    virtual void removeExport(OB_IREMOTE_REFERENCE* reference) = 0;
    virtual void pushReplyFrame(std::uint32_t sequence) = 0;
    virtual ob_status waitForReply(OB_REQUEST** reply) = 0;
    virtual void abortReplyWaits() = 0;
    virtual ob_status connect(OB_ISESSION* target, OB_IREMOTE_SESSION** connection) = 0;
    virtual void removeConnection(OB_IREMOTE_SESSION* connection) = 0;
    virtual void addIncoming(OB_ILOCAL_SESSION* session) = 0;
    virtual void removeIncoming(OB_ILOCAL_SESSION* session) = 0;
    virtual std::uint32_t getCloseState() = 0;
    virtual OB_RUNTIME_CLASS* getRuntimeClass(const char16_t* class_name) = 0;

  protected:
    ~OB_ILOCAL_SESSION() = default;
};

class OV_INTERFACE OB_IREMOTE_SESSION : public OB_ISESSION {
  public:
    // Called when the other end is gone: destroys the proxies without telling it.
    virtual void releaseAllReferences() {}
    virtual OB_ISESSION* getTarget() = 0;

  protected:
    ~OB_IREMOTE_SESSION() = default;
};

class OV_INTERFACE OB_IREMOTE_REFERENCE : public OVIUnknown {
  public:
    virtual std::uint32_t getId() = 0;
    virtual void setId(std::uint32_t id) = 0;
    // Null when the object has been destroyed.
    virtual OB_OBJECT* getObject() = 0;
    virtual void destroyObject() = 0;

  protected:
    ~OB_IREMOTE_REFERENCE() = default;
};

// Returns the session's object, which is made at the first call; null when memory runs out. It lasts as long
// as the session context, also without references.
OV_EXPORT OB_ILOCAL_SESSION* ob_get_local_session(COB_THIS* session);
// Replaces the session's object with a new one. Fails when the old one is in use.
OV_EXPORT ob_status ob_new_local_session(COB_THIS* session, OB_ILOCAL_SESSION** made);

// Make a session with a runtime of its own, but without references and a thread. It shares the system classes
// of its parent, which must outlive it; the process manager sees to that for those it makes.
OV_EXPORT ob_status ob_create_local_session(HMODULE host, const char16_t* application,
                                            const char16_t* const* libraries, std::uint32_t count,
                                            std::uint32_t flags, OB_ILOCAL_SESSION* parent,
                                            OB_ILOCAL_SESSION** made);
// Uses the application and libraries of the parent. To be called on the parent's thread.
OV_EXPORT ob_status ob_create_local_session_like(OB_ILOCAL_SESSION* parent, OB_ILOCAL_SESSION** made);
OV_EXPORT ob_status ob_local_session_init_for_thread(OB_ILOCAL_SESSION* parent, OB_ILOCAL_SESSION** made);
