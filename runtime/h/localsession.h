// Sessions as other sessions of the process see them.
//
// A local session stands for a session context and lives in its process; a remote session is a connection to
// another one; a remote reference is an object that a session has exported. The operations keep their places.
#pragma once

#include "interop.h"
#include "status.h"

struct COB_THIS;
class OB_OBJECT;
class OB_REQUEST;
class OB_RUNTIME_CLASS;
class OB_IREMOTE_SESSION;
class OB_IREMOTE_REFERENCE;

class OV_INTERFACE OB_ISESSION : public OVIUnknown {
  public:
    virtual void* destroy(std::uint32_t flags) = 0;
    virtual std::uint32_t getSessionId() = 0;
    virtual std::uint32_t isBusy() = 0;
    virtual ob_status close() = 0;
    virtual ob_status createObject(const char16_t* class_name, OB_OBJECT** object) = 0;
    virtual ob_status addRequest(OB_REQUEST* request) = 0;
    virtual ob_status unused() = 0;
    virtual ob_status addProxy(OB_OBJECT* object) = 0;
    virtual ob_status removeProxy(OB_OBJECT* object) = 0;
    // A connection destroys the proxies made through it; a local session has all its connections do so.
    virtual ob_status destroyProxies() { return 0; }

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
    virtual COB_THIS* getObThis() = 0;
    virtual ob_status activate() = 0;
    // The session context is going.
    virtual void detach() = 0;
    virtual ob_status getExportedReference(std::uint32_t id, OB_IREMOTE_REFERENCE** reference) = 0;
    virtual ob_status exportObject(OB_OBJECT* object, OB_IREMOTE_REFERENCE** reference) = 0;
    virtual ob_status removeExport(OB_IREMOTE_REFERENCE* reference) = 0;
    virtual ob_status pushReplyFrame(std::uint32_t sequence) = 0;
    virtual ob_status waitForReply(OB_REQUEST** reply) = 0;
    virtual ob_status abortReplyWaits() = 0;
    virtual ob_status connect(OB_ISESSION* target, OB_IREMOTE_SESSION** connection) = 0;
    virtual ob_status removeConnection(OB_IREMOTE_SESSION* connection) = 0;
    virtual ob_status addIncoming(OB_ILOCAL_SESSION* session) = 0;
    virtual ob_status removeIncoming(OB_ILOCAL_SESSION* session) = 0;
    virtual std::uint32_t getCloseState() = 0;
    virtual ob_status getRuntimeClass(const char16_t* class_name, OB_RUNTIME_CLASS** descriptor) = 0;

  protected:
    ~OB_ILOCAL_SESSION() = default;
};

class OV_INTERFACE OB_IREMOTE_SESSION : public OB_ISESSION {
  public:
    virtual void unused_too() = 0;
    virtual OB_ISESSION* getTarget() = 0;

  protected:
    ~OB_IREMOTE_SESSION() = default;
};

class OV_INTERFACE OB_IREMOTE_REFERENCE : public OVIUnknown {
  public:
    virtual std::uint32_t getId() = 0;
    virtual void setId(std::uint32_t id) = 0;
    virtual OB_OBJECT* getObject() = 0;
    virtual void destroyObject() = 0;

  protected:
    ~OB_IREMOTE_REFERENCE() = default;
};

// The session's object, made when there is none. The session context holds one count of it.
OB_ILOCAL_SESSION* ob_get_local_session(COB_THIS* session);
