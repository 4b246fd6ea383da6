#include "combus/connection.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <thread>

#include "win/signals.h"

namespace combus {

connection::connection() : wake_up_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

connection::~connection() { close(wake_up_); }

std::shared_ptr<connection> connection::start(bus_opener open) {
    const std::shared_ptr<connection> started(new connection);
    // It goes on as long as the bus does, and at most as long as the program.
    std::thread([started, open = std::move(open)] {
        win::keep_signals_away();
        started->run(open);
    }).detach();
    return started;
}

void connection::run(const bus_opener& open) {
    bus_ = open();
    for (int result = bus_ ? 1 : -1; result >= 0;) {
        while ((result = sd_bus_process(bus_, nullptr)) > 0) {
        }
        if (result < 0) break;
        wait();
        do_work();
    }
    std::vector<std::function<void(sd_bus*)>> left;
    {
        const std::scoped_lock holding(lock_);
        has_ended_ = true;
        left.swap(work_);
    }
    sd_bus_close_unref(bus_);
}

void connection::wait() {
    std::uint64_t limit = UINT64_MAX;
    sd_bus_get_timeout(bus_, &limit);
    pollfd waited[]{{sd_bus_get_fd(bus_), static_cast<short>(sd_bus_get_events(bus_)), 0},
                    {wake_up_, POLLIN, 0}};
    constexpr int look_again = 100;
    poll(waited, std::size(waited), limit == UINT64_MAX ? -1 : look_again);
}

void connection::do_work() {
    eventfd_t count;
    eventfd_read(wake_up_, &count);
    std::vector<std::function<void(sd_bus*)>> work;
    {
        const std::scoped_lock holding(lock_);
        work.swap(work_);
    }
    for (const auto& each : work) each(bus_);
}

void connection::post(std::function<void(sd_bus*)> work) {
    const std::scoped_lock holding(lock_);
    if (has_ended_) return;
    work_.push_back(std::move(work));
    if (work_.size() == 1) eventfd_write(wake_up_, 1);
}

bool connection::has_ended() {
    const std::scoped_lock holding(lock_);
    return has_ended_;
}

}  // namespace combus
