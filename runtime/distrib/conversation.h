// The session service: what the sessions of two programs say to each other over a connection.
//
// A message that arrives becomes a request of this end's session, and so does a reply that the session waits
// for. Scripts and objects are only touched on the session's thread.
//
// Each end knows which objects it has handed to the other one, and serves requests for these alone. It counts
// them as often as they were handed out, since each proxy gives back its own count.
#pragma once

#include <atomic>
#include <mutex>
#include <unordered_map>
#include <unordered_set>

#include "connection.h"
#include "objmgr/localsession.h"
#include "objmgr/request.h"
#include "sessionmessage.h"

struct rt_error_record;

namespace distrib {

class peer_session;

class conversation : public service {
  public:
    explicit conversation(connection& link) : link_(link) {}

    connection& link() const { return link_; }
    // It lasts as long as its connection.
    std::shared_ptr<conversation> share() { return {link_.shared_from_this(), this}; }

    // The session at the other end, for this end's session's thread; null while there is none.
    peer_session* peer() const { return peer_; }
    void set_peer(peer_session* peer) { peer_ = peer; }

    // The session's thread receives itself what arrives while it waits.
    void receive_while_waiting(COB_THIS* session);

    // For any thread.

    [[nodiscard]] failure send(message_pointer sent);
    // The session gets a received_reply in any case.
    void ask(message_pointer sent);
    // All calls that still wait for a reply fail.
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
    // Also before the session has been told.
    bool is_lost() const { return is_lost_; }
    // Asked right before a call runs: a caller that has gone would never get the answer, and may have called
    // another server since.
    bool has_lost_caller() const { return is_lost_ || link_.has_lost_other_end(); }

  protected:
    // The session stays the caller's, who takes it away again before it ends.
    void set_session(OB_ILOCAL_SESSION* session);
    [[nodiscard]] virtual failure serve_kind(request_kind kind, const message_pointer& request,
                                             message_reader& body) = 0;
    [[nodiscard]] failure serve_object_request(request_kind kind, const message_pointer& request,
                                               message_reader& body);
    // The other end has gone, and all who waited for it have been told.
    virtual void end_after_loss() = 0;

  private:
    peer_session* peer_ = nullptr;  // see peer()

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
    std::mutex lock_;  // for what follows; nothing is called under it
    std::unordered_map<std::uint32_t, handed_out> objects_;
    std::unordered_set<std::uint32_t> awaited_;
};

// Hands a reply, or the reason why there is none, to the session's thread.
class OV_INTERFACE received_reply final : public OB_REPLY_REQUEST {
  public:
    received_reply(message_pointer reply, failure error)
        : reply_(std::move(reply)), error_(std::move(error)) {}

    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }

    // What waits for a number of a conversation gets no other kind.
    static received_reply& of(OB_REQUEST* reply) { return *static_cast<received_reply*>(reply); }
    const message_pointer& reply() const { return reply_; }
    const failure& error() const { return error_; }

  private:
    const message_pointer reply_;
    const failure error_;
};

// The call id of the session's present call, as requests begin with it.
void write_call_id(message& to, COB_THIS* session);

}  // namespace distrib
