// Links within the process. Each end has a queue and a thread that takes messages from it; the message itself
// is shared, so nothing is copied and no sender waits. The threads hold only queues, which outlive the ends.
#include <condition_variable>
#include <deque>
#include <mutex>
#include <system_error>
#include <thread>

#include "driver.h"

namespace distrib {

namespace {

class message_queue {
  public:
    // Returns false when the receiver has closed its end.
    bool add(message_pointer added) {
        const std::scoped_lock guard(lock_);
        if (closed_ || finished_) return false;
        messages_.push_back(std::move(added));
        changed_.notify_one();
        return true;
    }
    // Waits for the next message; returns null when none can come any more.
    message_pointer take() {
        std::unique_lock guard(lock_);
        changed_.wait(guard, [&] { return closed_ || finished_ || !messages_.empty(); });
        if (closed_ || messages_.empty()) return nullptr;
        message_pointer taken = std::move(messages_.front());
        messages_.pop_front();
        return taken;
    }
    // Called when the sender has gone.
    void finish() {
        const std::scoped_lock guard(lock_);
        finished_ = true;
        changed_.notify_one();
    }
    // Called when the receiver closes its end.
    void close() {
        std::deque<message_pointer> dropped;
        const std::scoped_lock guard(lock_);
        closed_ = true;
        messages_.swap(dropped);
        changed_.notify_one();
    }
    bool is_closed() {
        const std::scoped_lock guard(lock_);
        return closed_;
    }

  private:
    std::mutex lock_;
    std::condition_variable changed_;
    std::deque<message_pointer> messages_;
    bool closed_ = false, finished_ = false;
};

using queue_pointer = std::shared_ptr<message_queue>;

void receive(const queue_pointer& queue, const std::weak_ptr<link_owner>& owner, connection_trace& trace) {
    while (message_pointer taken = queue->take()) {
        const std::shared_ptr<link_owner> receiver = owner.lock();
        if (!receiver) return;
        trace_received(trace, *taken);
        receiver->received(std::move(taken));
    }
    if (queue->is_closed()) return;
    if (const std::shared_ptr<link_owner> receiver = owner.lock()) receiver->link_lost();
}

class process_link : public link {
  public:
    process_link(queue_pointer mine, queue_pointer others, std::shared_ptr<connection_trace> trace)
        : mine_(std::move(mine)), others_(std::move(others)), trace_(std::move(trace)) {}
    ~process_link() override { process_link::close(); }

    failure start(std::weak_ptr<link_owner> owner) override {
        try {
            std::thread([queue = mine_, owner = std::move(owner), trace = trace_] {
                receive(queue, owner, *trace);
            }).detach();
        } catch (const std::system_error&) {
            return fail(failures::no_memory, {u"thread"});
        }
        return {};
    }
    failure send(message_pointer sent) override {
        trace_sent(*trace_, *sent);
        if (mine_->is_closed() || !others_->add(std::move(sent)))
            return fail_to_communicate(failures::not_connected);
        return {};
    }
    void close() override {
        mine_->close();
        others_->finish();
    }

  private:
    const queue_pointer mine_, others_;
    const std::shared_ptr<connection_trace> trace_;
};

struct listener {
    link_taker taker;
    std::shared_ptr<connection_trace> trace;
};

// The process has only one listener at a time.
struct listening_place {
    std::mutex lock;
    std::shared_ptr<const listener> current;
};

listening_place& place() {
    static listening_place& only = *new listening_place;
    return only;
}

class process_door : public door {
  public:
    ~process_door() override {
        const std::scoped_lock guard(place().lock);
        place().current = nullptr;
    }
};

}  // namespace

outcome<door> listen_in_process(const link_request& request, link_taker taker) {
    const std::scoped_lock guard(place().lock);
    if (place().current) return {nullptr, fail(failures::already_listening)};
    place().current = std::make_shared<listener>(listener{std::move(taker), request.trace});
    return {std::make_unique<process_door>(), {}};
}

outcome<link> connect_in_process(const link_request& request) {
    std::unique_lock guard(place().lock);
    const std::shared_ptr<const listener> found = place().current;
    guard.unlock();
    if (!found) return {nullptr, fail(failures::server_not_found, {u"Inproc"})};
    const auto to_client = std::make_shared<message_queue>(), to_server = std::make_shared<message_queue>();
    auto client = std::make_unique<process_link>(to_client, to_server, request.trace);
    found->taker(std::make_unique<process_link>(to_server, to_client, found->trace));
    if (to_server->is_closed()) return {nullptr, fail_to_communicate(status::fail)};
    return {std::move(client), {}};
}

}  // namespace distrib
