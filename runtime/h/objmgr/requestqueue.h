// The request queue of a session.
//
// Any thread adds requests; only the session's own thread takes them out and runs them. Four lists by kind,
// in this order: nested, synchronous, local asynchronous, remote asynchronous. The queue also keeps the call
// id of the synchronous request being served, and one frame for each reply that the session's thread waits
// for.
//
// Adding a request wakes the owner through an event and, while no dispatch loop of ours runs, through a
// message to a hidden window, so that a host's own message loop reaches the queue.
//
// Locks: the queue's, then the session's. Requests run outside both.
#pragma once

#include <array>
#include <deque>
#include <memory>
#include <vector>

#include "objmgr/request.h"
#include "win/reading.h"
#include "win/sync.h"

// The thread that a session belongs to; read and written in its critical section.
struct ob_session_thread {
    std::uint32_t owner;  // no_thread for none
    std::uint32_t is_active;
    std::uint32_t deletes_session;  // the thread destroys the session when it leaves it
};

// Which lists an operation looks at.
enum queue_mode : std::uint32_t { queue_all = 0, queue_nested_and_local = 1, queue_nested = 2 };

class OV_INTERFACE OB_REQUEST_QUEUE {
  public:
    explicit OB_REQUEST_QUEUE(COB_THIS* session);

    virtual void* destroy(std::uint32_t flags) { return slots::destroy(this, flags); }
    virtual void setCurrentCallId(const OVIID* id);
    virtual void getCurrentCallId(OVIID* id);
    virtual std::uint32_t hasRequests(std::uint32_t mode);
    virtual std::uint32_t isBusy();
    virtual std::uint32_t isExitingOrShutDown();
    // Waits until there may be work. 0 says that the caller must stop.
    virtual std::uint32_t waitForRequest(std::uint32_t mode);
    virtual ob_status addRequest(OB_REQUEST* request);
    virtual void markQueuedObjects();
    // Null when there is none. The queue's count passes to the caller.
    virtual ob_status nextRequest(std::uint32_t mode, OB_REQUEST** request);
    virtual void pushReplyFrame(std::uint32_t sequence);
    virtual std::uint32_t isReplyReady();
    virtual ob_status popReply(OB_REQUEST** reply);
    // From another thread: returns when the session's thread has left its loop.
    virtual ob_status shutdown();
    virtual void signal();
    virtual void cancelAllRequests();
    virtual void abortReplyWaits();
    virtual std::uint32_t setDispatchState(std::uint32_t state);
    virtual void drainOnOwnerThread();
    virtual void setExternalMessageLoop(std::uint32_t flag);

    std::size_t waiting();
    // Whether the reply is still to come.
    bool awaits(std::uint32_t sequence);
    // Takes no more requests and drops those that are there.
    void close();
    // While the session's thread waits for requests, it also reads what arrives at the reader.
    void read_while_waiting(std::weak_ptr<win::waiting_reader> reader) { reader_ = std::move(reader); }
    // Gives up the wait for the innermost reply. A reply that still comes finds no frame.
    void dropReplyFrame();
    // Does the work of shutdown(). `unowned` becomes whether no thread owned the session.
    ob_status stop(bool* unowned);
    // The session's thread ends: the session has no owner any more and shutdown stops waiting. True when the
    // thread has to destroy the runtime; otherwise the session may be gone when this returns.
    bool release_owner();

  private:
    template <typename T>
    friend void* slots::destroy(T* object, std::uint32_t flags);

    enum list_kind { nested, synchronous, local_async, remote_async, list_count };
    struct reply_frame {
        std::uint32_t sequence;
        slots::counted<OB_REQUEST> reply;
        bool aborted;
    };
    struct done_event;

    ~OB_REQUEST_QUEUE();
    // Whether a caller that waits for a reply can run the requests whose keepsBooks() is true, which would
    // pile up while a script calls in a loop. It runs them up to the first other request, which may need an
    // object that is released after it.
    bool can_keep_books() const;
    bool is_nested(OB_REQUEST* synchronous) const;
    // Puts a request in its list. False for a synchronous one of the owner itself, which runs at once.
    bool file(OB_REQUEST* request);
    void append(list_kind list, OB_REQUEST* request);
    ob_status deliver_reply(OB_REQUEST* reply);
    // To be called inside the queue's critical section.
    void wake_owner();
    void trace(const char* format, const OB_REQUEST* request) const;

    COB_THIS* session_;
    std::array<std::deque<OB_REQUEST*>, list_count> lists_;
    OVIID queue_id_{};
    OVIID current_call_id_{};
    bool exit_requested_ = false;
    bool shut_down_ = false;
    std::shared_ptr<done_event> shutdown_done_;
    HANDLE request_event_;
    std::vector<reply_frame> frames_;
    std::uint32_t dispatch_state_ = 0;
    HWND notify_window_ = nullptr;
    bool notify_posted_ = false;
    std::weak_ptr<win::waiting_reader> reader_;
    CRITICAL_SECTION section_;
};

OV_EXPORT ob_status ob_add_request(COB_THIS* session, OB_REQUEST* request);
OV_EXPORT void ob_push_reply_frame(COB_THIS* session, std::uint32_t sequence);
OV_EXPORT std::uint32_t ob_get_current_call_id(COB_THIS* session, OVIID* id);
OV_EXPORT void ob_set_external_message_loop(COB_THIS* session, std::uint32_t flag);
OV_EXPORT std::uint32_t ob_abort_reply_waits(COB_THIS* session);
// True as well when no thread owns the session.
OV_EXPORT std::uint32_t ob_is_owner_thread(COB_THIS* session);
