// A connection to a bus, with a thread of its own. sd-bus is not safe for several threads: nothing of it
// leaves this one, which never calls an interface and never waits for anybody.
#pragma once

#include <systemd/sd-bus.h>

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace combus {

// How a bus is reached. Null when it can't be.
using bus_opener = std::function<sd_bus*()>;

class connection {
  public:
    // The opener runs on the connection's thread. Without a bus the connection ends at once.
    static std::shared_ptr<connection> start(bus_opener open);
    ~connection();
    connection(const connection&) = delete;
    connection& operator=(const connection&) = delete;

    // Runs the work on the connection's thread. When the bus has gone, the work is destroyed instead.
    void post(std::function<void(sd_bus*)> work);
    bool has_ended();

  private:
    connection();
    void run(const bus_opener& open);
    void wait();
    void do_work();

    sd_bus* bus_ = nullptr;
    int wake_up_;

    std::mutex lock_;
    std::vector<std::function<void(sd_bus*)>> work_;
    bool has_ended_ = false;
};

}  // namespace combus
