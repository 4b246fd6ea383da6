// Requests: the only way in which sessions hand each other work.
//
// The creator makes a request, adds a reference, adds the request to a session (ob_add_request) and releases
// its reference. The session's queue files it by kind, and the session's thread runs it:
//   - reply: goes to the frame that waits for it, never into a list;
//   - synchronous: the sender waits for a reply with the same sequence number. A request with the call id
//     of the call just served is nested and overtakes everything;
//   - local asynchronous: posted from the session's own side (events, posted calls, window messages);
//   - remote asynchronous: all others.
// Only the reference count may be changed by two threads at a time.
#pragma once

#include <atomic>

#include "interop.h"
#include "objmgr/localsession.h"
#include "objmgr/slots.h"
#include "objmgr/status.h"

struct COB_THIS;

class OV_INTERFACE OB_REQUEST : public OVIUnknown {
  public:
    OB_REQUEST();

    OVRESULT QueryInterface(const OVIID&, void**) override { return status::no_interface; }
    std::uint32_t AddRef() override { return ++count_; }
    // Always gives 0.
    std::uint32_t Release() override;
    virtual void* destroy(std::uint32_t flags) = 0;
    // A text that is no id leaves the call id zero.
    virtual OB_REQUEST* setCallIdFromText(const char16_t* text);
    virtual OVIID* setCallId(const OVIID* id);
    virtual std::uint32_t getCallId(OVIID* id);
    virtual OB_REQUEST* setSequenceNo(std::uint32_t number);
    virtual std::uint32_t getSequenceNo() { return sequence_; }
    virtual ob_status execute(COB_THIS* session) = 0;
    // After a crash in execute: gives back what the request holds in the session.
    virtual ob_status abort(COB_THIS*) { return status::fail; }
    // Called when the request is dropped without having run.
    virtual void cancel(COB_THIS*) {}
    virtual std::uint32_t isSynchronous() { return 1; }
    virtual std::uint32_t isLocalAsync() { return 0; }
    virtual std::uint32_t isReply() { return 0; }
    // Marks the objects that the request holds, for the garbage collection.
    virtual void markObjects(COB_THIS*) {}
    // Whether it only notes who is connected to a session, or which of its objects are held.
    virtual std::uint32_t keepsBooks() { return 0; }

  protected:
    ~OB_REQUEST() = default;

  private:
    std::atomic<std::uint32_t> count_{0};
    std::uint32_t sequence_;
    OVIID call_id_{};
};

// Another name, for requests that stay within the process.
using OB_LOCAL_REQUEST = OB_REQUEST;

class OV_INTERFACE OB_REPLY_REQUEST : public OB_REQUEST {
  public:
    ob_status execute(COB_THIS*) override { return status::fail; }
    std::uint32_t isReply() override { return 1; }
};

// Creates a shared object in the target session and tells the requester its id, 0 for failure.
class OV_INTERFACE OB_SHAREDCREATE_REQUEST : public OB_LOCAL_REQUEST {
  public:
    OB_SHAREDCREATE_REQUEST(const char16_t* class_name, OB_ILOCAL_SESSION* target,
                            OB_ILOCAL_SESSION* requester);
    ~OB_SHAREDCREATE_REQUEST() { shr_delete(class_name_); }

    ob_status execute(COB_THIS* session) override;
    ob_status abort(COB_THIS*) override { return answer(); }
    // A failure to answer is ignored: the requester has ended then.
    void cancel(COB_THIS*) override { (void)answer(); }
    std::uint32_t object_id() const { return object_id_; }

  private:
    ob_status answer();

    char16_t* class_name_;
    std::uint32_t object_id_ = 0;
    slots::counted<OB_ILOCAL_SESSION> target_;
    slots::counted<OB_ILOCAL_SESSION> requester_;
};

// Gives up one count of an exported reference on its session's thread. The request takes the count over.
class OV_INTERFACE OB_SHAREDDESTROY_REQUEST : public OB_LOCAL_REQUEST {
  public:
    explicit OB_SHAREDDESTROY_REQUEST(OB_IREMOTE_REFERENCE* reference) : reference_(reference) {}

    ob_status execute(COB_THIS* session) override;
    std::uint32_t isSynchronous() override { return 0; }

  private:
    OB_IREMOTE_REFERENCE* reference_;
};

// Tell a session that another one has connected to it, or has left. They don't count the other session, which
// would keep it running until they are served.
class OV_INTERFACE OB_INPROCCONNECT_REQUEST : public OB_LOCAL_REQUEST {
  public:
    explicit OB_INPROCCONNECT_REQUEST(OB_ILOCAL_SESSION* connecting) : connecting_(connecting) {}

    ob_status execute(COB_THIS* session) override;
    std::uint32_t isSynchronous() override { return 0; }
    std::uint32_t keepsBooks() override { return 1; }

  private:
    OB_ILOCAL_SESSION* connecting_;
};

class OV_INTERFACE OB_INPROCDISCONNECT_REQUEST : public OB_LOCAL_REQUEST {
  public:
    explicit OB_INPROCDISCONNECT_REQUEST(OB_ILOCAL_SESSION* leaving) : leaving_(leaving) {}

    ob_status execute(COB_THIS* session) override;
    std::uint32_t isSynchronous() override { return 0; }
    std::uint32_t keepsBooks() override { return 1; }

  private:
    OB_ILOCAL_SESSION* leaving_;
};
