// The session service: what the sessions of two programs say to each other over a connection.
//
// Each request that arrives, and each reply that the session waits for, is added to the queue of this end's
// session. Scripts and objects are only touched on the session's thread.
//
// Each end keeps a table of the objects that it has handed out, and serves requests for these alone. It
// counts how often each was handed out, since each proxy at the other end gives back one count.
#pragma once

#include <atomic>
#include <mutex>
#include <unordered_map>
#include <unordered_set>

#include "connection.h"
#include "objmgr/localsession.h"
#include "objmgr/request.h"
#include "sessionmessage.h"

namespace distrib {

class peer_session;

class conversation : public service {
  public:
    explicit conversation(connection& link) : link_(link) {}

    connection& link() const { return link_; }
    // The pointer also keeps the connection alive.
    std::shared_ptr<conversation> share() { return {link_.shared_from_this(), this}; }

    // The session at the other end; null while there is none. Only for the thread of this end's session.
    peer_session* peer() const { return peer_; }
    void set_peer(peer_session* peer) { peer_ = peer; }

    // Lets the session's thread read from the link itself while it waits.
    void receive_while_waiting(COB_THIS* session);

    // Any thread may call the functions from here on.

    [[nodiscard]] failure send(message_pointer sent);
    // Sends a request. The session gets a received_reply in any case, also when sending fails.
    void ask(message_pointer sent);
    // Closes the connection. All calls that still wait for a reply fail.
    void close();
    void answer(message reply);
    void answer_error(const failure& why, std::uint32_t sequence);
    // False when the session takes no more requests.
    bool add_to_session(OB_REQUEST* request);

    std::uint32_t hand_out(OB_ILOCAL_SESSION* owner, OB_OBJECT* object);
    slots::counted<OB_IREMOTE_REFERENCE> find(std::uint32_t number);
    void take_back(std::uint32_t number);
    void take_all_back();

    void serve(message_pointer request) final;
    void take_reply(message_pointer reply) final;
    void connection_lost() final;
    bool is_busy() override;
    // Whether the connection is lost, even if the session has not been told yet.
    bool is_lost() const { return is_lost_; }
    // Called right before a call runs: a caller that has gone would never get the answer, and may have called
    // another server since.
    bool has_lost_caller() const { return is_lost_ || link_.has_lost_other_end(); }

  protected:
    // The caller owns the session, and sets null here before the session ends.
    void set_session(OB_ILOCAL_SESSION* session);
    [[nodiscard]] virtual failure serve_kind(request_kind kind, const message_pointer& request,
                                             message_reader& body) = 0;
    [[nodiscard]] failure serve_object_request(request_kind kind, const message_pointer& request,
                                               message_reader& body);
    // Called when the other end has gone, after all waiting calls have failed.
    virtual void end_after_loss() = 0;

  private:
    peer_session* peer_ = nullptr;

    bool forget(std::uint32_t sequence);
    void end_waits(const failure& why);
    void deliver(std::uint32_t sequence, message_pointer reply, failure error = {});

    connection& link_;
    std::atomic<bool> is_lost_{false};

    std::mutex session_lock_;
    OB_ILOCAL_SESSION* session_ = nullptr;

    struct handed_out {
        slots::counted<OB_IREMOTE_REFERENCE> reference;
        std::uint32_t count;
    };
    std::mutex lock_;  // guards the members below; not held while other objects are called
    std::unordered_map<std::uint32_t, handed_out> objects_;
    std::unordered_set<std::uint32_t> awaited_;
};

// Hands a reply, or the reason why there is none, to the session's thread.
class OV_INTERFACE received_reply : public OB_REPLY_REQUEST {
  public:
    received_reply(message_pointer reply, failure error)
        : reply_(std::move(reply)), error_(std::move(error)) {}

    // The cast is safe: the replies that a conversation delivers are all of this class.
    static received_reply& of(OB_REQUEST* reply) { return *static_cast<received_reply*>(reply); }
    const message_pointer& reply() const { return reply_; }
    const failure& error() const { return error_; }

  private:
    const message_pointer reply_;
    const failure error_;
};

// Writes the id of the session's current call, with which most requests begin.
void write_call_id(message& to, COB_THIS* session);

}  // namespace distrib
