#include "listener.h"
#include "engine/errornumbers.h"

#include <sys/resource.h>

#include <algorithm>
#include <system_error>

namespace distrib {

namespace {

// The milliseconds within which a new connection must begin its session. Otherwise it would keep others out.
constexpr std::uint32_t time_to_begin = 30000;
// Returns how many connections without a session may be open: at most half of the files that the process may
// open. Beyond that, the oldest makes room for a new one.
std::ptrdiff_t most_strangers() {
    constexpr rlim_t most = 256;
    rlimit files{};
    return getrlimit(RLIMIT_NOFILE, &files) == 0
               ? static_cast<std::ptrdiff_t>(std::min(files.rlim_cur / 2, most))
               : most;
}

// Whether the connection has been idle, or without a session, for too long.
bool has_expired(const connection& each, std::uint32_t idle_limit) {
    return (idle_limit && each.idle_time() >= idle_limit) ||
           (!each.its_service().has_begun() && each.age() >= time_to_begin);
}

}  // namespace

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
    properties.write_to(*trace_);
    // Weak, since the driver may still accept a link while the listener is destroyed.
    outcome<door> found =
        listen_by(driver, request, [self = weak_from_this()](std::unique_ptr<link> arrived) {
            if (const std::shared_ptr<listener> living = self.lock()) living->accept(std::move(arrived));
        });
    door_ = std::move(found.opened);
    trace_->message(
        trace_messages, error::listener_begins,
        {0u, request.location, request.application, driver, found.error.outcome(), found.error.bits()});
    if (!door_) set_open(false);
    if (door_) begin_to_watch(idle_limit);
    return std::move(found.error);
}

// When no thread can be started, the listener works all the same, but ends no idle connections.
void listener::begin_to_watch(std::uint32_t idle_limit) try {
    watchdog_ = std::thread([this, idle_limit] { watch(idle_limit); });
} catch (const std::system_error&) {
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
    trace_->message(trace_messages, error::listener_ends, {0u, failure().outcome(), 0u});
    if (watchdog_.joinable()) watchdog_.join();
}

void listener::accept(std::unique_ptr<link> arrived) {
    const std::shared_ptr<connection> made = connection::make(trace_, maker_, weak_from_this());
    connection_list strangers;
    {
        // Added before it starts, since it may end at once.
        const std::scoped_lock guard(lock_);
        if (!is_open_) return;
        std::ranges::copy_if(connections_, std::back_inserter(strangers),
                             [](const auto& each) { return !each->its_service().has_begun(); });
        connections_.push_back(made);
    }
    for (std::ptrdiff_t i = 0; i < std::ssize(strangers) - most_strangers(); ++i)
        strangers[i]->drop_if_silent();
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
    {
        const std::scoped_lock guard(lock_);
        const auto found = std::ranges::find(connections_, &ended, &std::shared_ptr<connection>::get);
        if (found == connections_.end()) return;
        dropped = std::move(*found);
        connections_.erase(found);
    }
    trace_->message(trace_messages, error::listener_forgets_connection,
                    {0u, ended.number(), failure().outcome(), 0u});
}

void listener::shut_connections_down() {
    for (const std::shared_ptr<connection>& each : connections()) {
        trace_->message(trace_messages, error::listener_leaves_connection, {0u, each->number()});
        each->its_service().shut_down();
    }
}

// Looks for expired connections every 10 seconds, and ends them.
void listener::watch(std::uint32_t idle_limit) {
    std::unique_lock guard(lock_);
    while (!closing_.wait_for(guard, std::chrono::seconds(10), [&] { return !is_open_; })) {
        guard.unlock();
        for (const std::shared_ptr<connection>& each : connections())
            if (!each->its_service().is_busy() && has_expired(*each, idle_limit))
                each->its_service().shut_down();
        guard.lock();
    }
}

}  // namespace distrib
