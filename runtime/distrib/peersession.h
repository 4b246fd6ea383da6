// The session at the other end of a connection, as the object manager sees it. Proxies of its objects send
// their calls through it. Only the thread of this end's session uses it.
#pragma once

#include "conversation.h"
#include "distrib/distantsession.h"
#include "engine/pendingexception.h"
#include "objmgr/crossing.h"
#include "sql/transactions.h"
#include "values/value.h"

namespace distrib {

class OV_INTERFACE peer_session : public distant_session {
  public:
    peer_session(COB_THIS* session, std::shared_ptr<conversation> talk,
                 std::weak_ptr<failure_handler> handler);
    ~peer_session();

    conversation& talk() const { return *talk_; }
    void set_id(std::uint32_t id) { id_ = id; }
    bool is_open() const { return is_open_; }
    // From now on the handler gets no more failures.
    void drop_handler() { handler_.reset(); }

    // Sends a request and waits for the reply; calls from the other end are served meanwhile. Returns null
    // and sets `error` after a failure.
    message_pointer ask(message_pointer request, failure& error);

    // Called when an awaited reply has been read.
    void end_wait();
    // Destroys all proxies and disconnects, but not before all waiting calls have their replies.
    failure leave();
    // Disconnects without waiting for an answer, since the script's object is being destroyed. When an error
    // causes that, the server isn't told: it finds the client lost, and rolls back what is not committed.
    void leave_at_once();
    // Ends the session when the other end has gone, and tells the handler why.
    void abandon(const failure& why);
    // Tells the handler that a posted call was refused. An object that no longer exists is no failure.
    void hear_refusal(const message& reply);
    bool may_send_again() const {
        const std::shared_ptr<failure_handler> asked = handler_.lock();
        return asked && asked->may_send_again();
    }

    std::uint32_t getSessionId() override { return id_; }
    ob_status addRequest(OB_REQUEST* request) override;
    void addProxy(OB_OBJECT* object) override { proxies_.add(object); }
    void removeProxy(OB_OBJECT* object) override { proxies_.remove(object); }
    void destroyProxies() override;
    void releaseAllReferences() override { destroyProxies(); }
    OB_IMARSHALING* make_marshaler() override;

  private:
    message farewell();
    void drop();
    void close_talk();

    const std::shared_ptr<conversation> talk_;
    std::uint32_t id_ = 0;
    std::uint32_t waits_ = 0;
    bool is_open_ = true, leaves_later_ = false;
    const std::uint32_t errors_before_ = engine::errors_on_their_way(session_);
    objmgr::proxy_set proxies_;
};

// QueryInterface() of a request returns its message, a message_pointer, for this id.
inline constexpr OVIID IID_request_message{
    0x6F1C52A0, 0x93B4, 0x4E07, {0x8D, 0x21, 0x5A, 0xC3, 0x70, 0x1E, 0xB6, 0x04}};

}  // namespace distrib
