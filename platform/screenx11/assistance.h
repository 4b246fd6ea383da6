// Finds out by D-Bus whether the desktop has a screen reader or a similar aid in use, now or later.
#pragma once

#include <poll.h>

#include <functional>

struct sd_bus;
struct sd_bus_message;

namespace x11 {

class assistance {
  public:
    explicit assistance(std::function<void()> in_use);  // `in_use` is called once
    ~assistance();
    assistance(const assistance&) = delete;

    pollfd waits_for() const;
    int milliseconds() const;  // until `handle` must be called in any case; -1: never
    void handle();

  private:
    void ask();
    void read(sd_bus_message* answer);
    void close();

    const std::function<void()> in_use_;
    sd_bus* bus_ = nullptr;
    bool found_ = false;
};

}  // namespace x11
