// One end of a connection between processes.
//
// It sends messages, hands each request that arrives to the service that it is for, and each reply to whoever
// waits for it. Failures are results: a request of the other end never touches what this end's own calls
// tell.
//
// Locks. Sending has a lock of its own, which the receiving thread never takes to receive; so two ends that
// send much to each other never wait for each other. No lock is held while a service runs.
#pragma once

#include <memory>

#include "driver.h"
#include "service.h"

namespace distrib {

class listener;

struct reply_outcome {
    message_pointer reply;  // null after a failure
    failure error;          // connection_lost when the other end has gone
};

// Where replies go, in place of the connection's own waiting: a session serves calls back meanwhile.
class reply_receiver {
  public:
    virtual ~reply_receiver() = default;
    virtual void expect(std::uint32_t sequence) = 0;
    // The request has not been sent.
    virtual void forget(std::uint32_t sequence) = 0;
    // False when nobody waits for it.
    virtual bool deliver(message_pointer reply) = 0;
    virtual reply_outcome wait(std::uint32_t sequence) = 0;
    // Everybody who waits gets a failure.
    virtual void abort_all() = 0;
};

class connection : public link_owner, public std::enable_shared_from_this<connection> {
  public:
    static std::shared_ptr<connection> make(std::shared_ptr<connection_trace> trace);
    ~connection() override;

    // Driver, location and application are properties.
    [[nodiscard]] failure connect(const connect_properties& properties);
    // The end of a server.
    [[nodiscard]] failure accept(std::unique_ptr<link> arrived, std::weak_ptr<listener> from);
    bool is_accepted() const;
    std::uint32_t number() const;

    // With `wants_reply` somebody must wait for it afterwards, if this succeeds.
    [[nodiscard]] failure send(message_pointer sent, bool wants_reply);
    [[nodiscard]] reply_outcome wait_for_reply(std::uint32_t sequence);
    void receive_replies_by(std::shared_ptr<reply_receiver> receiver);

    // Requests are refused from now on.
    void stop_accepting();
    void shut_services_down(std::optional<std::u16string_view> reason);
    // The link and the services go.
    void close();
    // True when nothing has happened for so long and no service objects; else `left` is what is left of it.
    bool is_idle(std::uint32_t milliseconds, std::uint32_t& left);

    service* find_service(std::uint8_t number) const;
    connection_trace& trace() const;

    void received(message_pointer arrived) override;
    void link_lost() override;
};

}  // namespace distrib
