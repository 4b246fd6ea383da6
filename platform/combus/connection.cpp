#include "combus/connection.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <thread>

#include "combus/server.h"
#include "win/signals.h"

namespace combus {

connection::connection(opened_bus opened)
    : opened_(opened), wake_up_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

connection::~connection() { close(wake_up_); }

std::shared_ptr<connection> connection::start(opened_bus opened, std::shared_ptr<void> needed) {
    const std::shared_ptr<connection> started(new connection(opened));
    // The thread runs as long as the bus does, and at most as long as the program.
    if (opened.bus)
        std::thread([started, needed = std::move(needed)] {
            win::keep_signals_away();
            started->run();
        }).detach();
    return started;
}

void connection::run() {
    while (process()) wait();
    const std::scoped_lock holding(lock_);
    sd_bus_close_unref(std::exchange(opened_.bus, nullptr));
    if (served_) served_->end();
}

// Reads the messages that have arrived before any call among them begins: a later one may tell that the
// caller has left the bus. False when the bus has gone.
bool connection::process() {
    constexpr int most_at_once = 64;
    std::vector<std::function<void()>> work;
    {
        const std::scoped_lock holding(lock_);
        int done = 1;
        for (int i = 0; i < most_at_once && done > 0; ++i) done = sd_bus_process(opened_.bus, nullptr);
        if (done < 0) return false;
        work.swap(work_);
    }
    // This runs without the lock, since a thread that wakes up uses the bus at once.
    for (const auto& each : work) each();
    return true;
}

void connection::wait() {
    std::uint64_t limit = UINT64_MAX;
    int wanted;
    {
        const std::scoped_lock holding(lock_);
        sd_bus_get_timeout(opened_.bus, &limit);
        wanted = sd_bus_get_events(opened_.bus);
    }
    if (limit == 0) return;  // there are messages already
    pollfd waited[]{{opened_.input, static_cast<short>(wanted & POLLIN), 0},
                    {opened_.output, static_cast<short>(wanted & POLLOUT), 0},
                    {wake_up_, POLLIN, 0}};
    constexpr int look_again = 100;
    poll(waited, std::size(waited), limit == UINT64_MAX ? -1 : look_again);
    eventfd_t count;
    if (waited[2].revents) eventfd_read(wake_up_, &count);
}

// Wakes the connection's thread when a message did not go out whole: the thread may be waiting for answers
// alone, and has to send the rest.
void connection::look_for_room() {
    if (sd_bus_get_events(opened_.bus) & POLLOUT) eventfd_write(wake_up_, 1);
}

server& connection::served() {
    const std::scoped_lock holding(lock_);
    if (!served_) served_ = std::make_unique<server>(*this, opened_.bus);
    return *served_;
}

void connection::let_go(sd_bus_message* message) {
    const std::scoped_lock holding(lock_);
    sd_bus_message_unref(message);
}

bool connection::has_ended() {
    const std::scoped_lock holding(lock_);
    return !opened_.bus;
}

}  // namespace combus
