#include "listener.h"
#include "engine/errornumbers.h"

#include <algorithm>
#include <system_error>

namespace distrib {

listener::listener(std::shared_ptr<connection_trace> trace, service_maker maker,
                   std::function<void()> stop_asked)
    : trace_(std::move(trace)), maker_(std::move(maker)), stop_asked_(std::move(stop_asked)) {}

std::shared_ptr<listener> listener::make(std::shared_ptr<connection_trace> trace, service_maker maker,
                                         std::function<void()> stop_asked) {
    return std::shared_ptr<listener>(new listener(std::move(trace), std::move(maker), std::move(stop_asked)));
}

failure listener::start(const connect_properties& properties, std::uint32_t idle_limit) {
    const std::u16string_view driver = properties.text(property::driver);
    set_open(true);
    const link_request request{std::u16string(properties.text(property::location)),
                               std::u16string(properties.text(property::application)), properties, trace_};
    // The driver may still accept while the listener ends.
    outcome<door> found =
        listen_by(driver, request, [self = weak_from_this()](std::unique_ptr<link> arrived) {
            if (const std::shared_ptr<listener> living = self.lock()) living->accept(std::move(arrived));
        });
    door_ = std::move(found.opened);
    trace_->message(
        trace_messages, error::listener_begins,
        {0u, request.location, request.application, driver, found.error.outcome(), found.error.bits()});
    if (!door_) set_open(false);
    if (door_ && idle_limit) watchdog_ = std::thread([this, idle_limit] { watch(idle_limit); });
    return std::move(found.error);
}

void listener::set_open(bool is_open) {
    const std::scoped_lock guard(lock_);
    is_open_ = is_open;
    closing_.notify_all();
}

void listener::stop() {
    if (!door_) return;
    set_open(false);
    door_.reset();
    if (watchdog_.joinable()) watchdog_.join();
}

void listener::accept(std::unique_ptr<link> arrived) {
    const std::shared_ptr<connection> made = connection::make(trace_, maker_, weak_from_this());
    {
        // Listed first: it may end as soon as it has started.
        const std::scoped_lock guard(lock_);
        if (!is_open_) return;
        connections_.push_back(made);
    }
    const failure error = made->start(std::move(arrived));
    trace_->message(trace_messages, error::listener_takes_connection,
                    {0u, made->number(), 0u, error.outcome(), error.bits()});
    if (error) forget(*made);
}

listener::connection_list listener::connections() const {
    const std::scoped_lock guard(lock_);
    return connections_;
}

std::shared_ptr<connection> listener::find(std::uint32_t number) const {
    for (const std::shared_ptr<connection>& each : connections())
        if (each->number() == number) return each;
    return nullptr;
}

void listener::forget(const connection& ended) {
    std::shared_ptr<connection> dropped;
    const std::scoped_lock guard(lock_);
    const auto found = std::ranges::find(connections_, &ended, &std::shared_ptr<connection>::get);
    if (found == connections_.end()) return;
    dropped = std::move(*found);
    connections_.erase(found);
}

void listener::shut_connections_down() {
    for (const std::shared_ptr<connection>& each : connections()) {
        trace_->message(trace_messages, error::listener_leaves_connection, {0u, each->number()});
        each->its_service().shut_down();
    }
}

// Looks as soon as the first of them may have been idle for long enough, but no more often than it must.
void listener::watch(std::uint32_t idle_limit) {
    constexpr std::uint32_t shortest_wait = 10000;
    std::uint32_t wait = idle_limit;
    std::unique_lock guard(lock_);
    while (!closing_.wait_for(guard, std::chrono::milliseconds(std::max(wait, shortest_wait)),
                              [&] { return !is_open_; })) {
        guard.unlock();
        wait = idle_limit;
        for (const std::shared_ptr<connection>& each : connections()) {
            const std::uint32_t idle = each->idle_time();
            if (idle < idle_limit)
                wait = std::min(wait, idle_limit - idle);
            else if (!each->its_service().is_busy())
                each->its_service().shut_down();
        }
        guard.lock();
    }
}

}  // namespace distrib
