// One end of a connection between processes: sends messages, and passes those that arrive to its service.
//
// It can be connected only once. Sending takes no lock that receiving waits for, so two ends that send much
// to each other both finish. Failures are returned and not stored, so requests of the other end never change
// the results of this end's calls.
#pragma once

#include <atomic>
#include <memory>

#include "driver.h"
#include "service.h"

namespace distrib {

class listener;

class connection final : public link_owner, public std::enable_shared_from_this<connection> {
  public:
    static std::shared_ptr<connection> make(std::shared_ptr<connection_trace> trace,
                                            const service_maker& maker,
                                            std::weak_ptr<listener> accepted_by = {});

    // The properties name the driver, the location and the application.
    [[nodiscard]] failure connect(const connect_properties& properties);
    [[nodiscard]] failure start(std::unique_ptr<link> opened);
    [[nodiscard]] failure send(message_pointer sent);
    [[nodiscard]] bool wait_until_taken(std::size_t rest) { return link_ && link_->wait_until_taken(rest); }
    // Called when the other end has been admitted: from now on the larger limits hold for its messages.
    void trust() { link_->trust(); }
    // Messages that have been sent still arrive. The service is not notified.
    void close();
    bool has_lost_other_end() const { return link_ && link_->has_lost_other_end(); }
    // Ends the connection as if the other end had gone, unless data from there is still unread.
    void drop_if_silent() {
        if (link_) link_->drop_if_silent();
    }

    std::shared_ptr<win::waiting_reader> reader() const { return link_ ? link_->reader() : nullptr; }
    std::uint32_t number() const { return number_; }
    connection_trace& trace() const { return *trace_; }
    service& its_service() const { return *service_; }
    // Returns null for a client's connection, and when the listener has gone.
    std::shared_ptr<listener> accepted_by() const { return accepted_by_.lock(); }
    // The milliseconds since something was sent or received.
    std::uint32_t idle_time() const;
    // The milliseconds since the connection was made.
    std::uint32_t age() const;

    void received(message_pointer arrived) override;
    void link_lost() override;

  private:
    connection(std::shared_ptr<connection_trace> trace, std::weak_ptr<listener> accepted_by);
    void refuse(std::uint32_t sequence);

    const std::uint32_t number_;
    const std::shared_ptr<connection_trace> trace_;
    const std::weak_ptr<listener> accepted_by_;
    const std::uint32_t made_at_;
    std::atomic<std::uint32_t> last_activity_;
    std::unique_ptr<service> service_;
    std::unique_ptr<link> link_;  // set by start(); must be destroyed first
};

}  // namespace distrib
