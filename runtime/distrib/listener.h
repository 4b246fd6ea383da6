// Lets clients connect, and ends the connections of those that are idle for too long.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "connection.h"

namespace distrib {

class listener final : public std::enable_shared_from_this<listener> {
  public:
    // `stop_asked` is called when a client asks to stop the server, on a thread that must not wait.
    static std::shared_ptr<listener> make(std::shared_ptr<connection_trace> trace, service_maker maker,
                                          std::function<void()> stop_asked = {});

    // The properties name the driver, the location and the application. Connections may be idle for
    // `idle_limit` milliseconds (0: for ever); those without a session end after a while.
    [[nodiscard]] failure start(const connect_properties& properties, std::uint32_t idle_limit);
    // Accepts no more connections; the open ones stay. The owner must call this before it releases the
    // listener.
    void stop();
    void shut_connections_down();
    void ask_to_stop() {
        if (stop_asked_) stop_asked_();
    }

    using connection_list = std::vector<std::shared_ptr<connection>>;
    connection_list connections() const;
    // Returns null when there is no connection of that number.
    std::shared_ptr<connection> find(std::uint32_t number) const;
    // Called by a service when its connection has ended. Until then the listener keeps the connection alive.
    void forget(const connection& ended);

  private:
    listener(std::shared_ptr<connection_trace> trace, service_maker maker, std::function<void()> stop_asked);
    void set_open(bool is_open);
    void accept(std::unique_ptr<link> arrived);
    void begin_to_watch(std::uint32_t idle_limit);
    void watch(std::uint32_t idle_limit);

    const std::shared_ptr<connection_trace> trace_;
    const service_maker maker_;
    const std::function<void()> stop_asked_;
    std::unique_ptr<door> door_;

    mutable std::mutex lock_;  // guards the members below; nothing waits under it
    connection_list connections_;
    std::condition_variable closing_;
    bool is_open_ = false;
    std::thread watchdog_;
};

}  // namespace distrib
