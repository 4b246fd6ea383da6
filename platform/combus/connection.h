// A connection to a bus. sd-bus is not safe for several threads: each use of it holds the connection's lock.
// A thread of the connection reads what arrives; it calls no component and waits for no other thread.
#pragma once

#include <systemd/sd-bus.h>

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace combus {

struct opened_bus {
    sd_bus* bus = nullptr;  // null when it can't be reached
    int input = -1, output = -1;
};

class server;

class connection : public std::enable_shared_from_this<connection> {
  public:
    // Takes the bus over, and keeps `needed`, such as the program that carries the messages, until the
    // connection ends.
    static std::shared_ptr<connection> start(opened_bus opened, std::shared_ptr<void> needed = nullptr);
    ~connection();
    connection(const connection&) = delete;
    connection& operator=(const connection&) = delete;

    // Gives the bus to the work, which may begin a call but not wait for it. Does nothing without the bus.
    template <class Work>
    void use(Work work) {
        const std::scoped_lock holding(lock_);
        if (!opened_.bus) return;
        work(opened_.bus);
        look_for_room();
    }
    bool has_ended();

    // The objects and classes that other programs may call over this bus.
    server& served();
    // Runs the work when the bus is free again. For functions that sd-bus calls with a message.
    void run_after(std::function<void()> work) { work_.push_back(std::move(work)); }
    // Releases a message that was kept after sd-bus had delivered it.
    void let_go(sd_bus_message* message);

  private:
    explicit connection(opened_bus opened);
    void run();
    bool process();
    void wait();
    void look_for_room();

    // Recursive, since objects that end while messages are read may use the bus.
    std::recursive_mutex lock_;
    opened_bus opened_;
    const int wake_up_;
    std::vector<std::function<void()>> work_;
    std::unique_ptr<server> served_;
};

}  // namespace combus
