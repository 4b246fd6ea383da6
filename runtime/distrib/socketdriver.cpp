// Links over sockets: "Winsock" for TCP ports, "NamedPipes" for pipes on this machine. Both carry the format
// of records.h.
//
// The end that closes a link sends a farewell after all its messages, and reads on until the answer comes:
// if it closed the socket earlier, the system would drop what is still on its way.
//
// Each link has a thread that reads, except while a thread that waits for an answer reads itself
// (readingturn.h). Senders write directly as long as the other end keeps reading; a second thread writes the
// rest, and then ends. The threads share the socket_end with the link, so none waits for another to end.
#include <poll.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <deque>
#include <mutex>
#include <system_error>
#include <thread>

#include "driver.h"
#include "engine/errornumbers.h"
#include "readingturn.h"
#include "records.h"
#include "signsoflife.h"
#include "win/error.h"
#include "win/machine.h"
#include "win/module.h"
#include "win/socket.h"
#include "win/ticks.h"

namespace distrib {

namespace {

constexpr std::int32_t usual_patience = 1000;  // milliseconds for the answer to a farewell
constexpr std::uint32_t patience_of_senders = 2;

// The largest message, and how many bytes may wait because the other end does not read.
struct limits {
    std::uint32_t message;
    std::size_t unread;
};
constexpr limits for_strangers{4 << 20, 64 << 10}, for_trusted{largest_message, largest_message};

struct outgoing {
    record head;
    message_pointer content;  // null when only the record is sent

    std::string_view head_bytes() const { return {reinterpret_cast<const char*>(&head), sizeof head}; }
    std::size_t size() const { return sizeof head + (content ? content->size() : 0); }
    // The memory that it takes while it waits to be sent.
    std::size_t memory() const { return size() + sizeof *this + sizeof(message); }
};

class socket_end final : public win::waiting_reader, public std::enable_shared_from_this<socket_end> {
  public:
    socket_end(std::unique_ptr<win::stream> stream, const link_request& request)
        : stream_(std::move(stream)),
          trace_(request.trace),
          patience_(static_cast<std::uint32_t>(
              std::max(request.properties.number(u"TimeOut", usual_patience), 0))) {}

    bool start(std::weak_ptr<link_owner> owner) {
        owner_ = std::move(owner);
        return run([self = shared_from_this()] { self->receive(); });
    }
    bool send(message_pointer sent) {
        const record head{static_cast<std::uint32_t>(sent->size()), 1};
        std::unique_lock guard(lock_);
        if (has_writer_) sent = without_lent_parts(std::move(sent));
        if (is_closed_ || !put({head, std::move(sent)})) return false;
        if (has_writer_ || waiting_.empty()) return true;
        has_writer_ = true;
        write_while_taken(guard, patience_of_senders);
        has_writer_ = false;
        return leave_rest();
    }
    bool wait_until_taken(std::size_t rest);
    void trust() { is_trusted_ = true; }
    void close() {
        const std::scoped_lock guard(lock_);
        if (std::exchange(is_closed_, true)) return;
        put({{0, 0, say::farewell, farewell_number}, nullptr});
        turn_.close();
        leave_rest();
    }

    void tell(say what) {
        const std::scoped_lock guard(lock_);
        if (is_closed_) return;
        put({{0, 0, what}, nullptr});
        leave_rest();
    }

    // The system tells that the other end has closed or was lost, even while there is more to read.
    bool has_lost_other_end() const {
        pollfd ended{stream_->descriptor(), POLLRDHUP, 0};
        return poll(&ended, 1, 0) > 0;
    }

    void drop_if_silent() {
        pollfd arrived{stream_->descriptor(), POLLIN, 0};
        if (poll(&arrived, 1, 0) == 0) stream_->stop();
    }

    int begin() override {
        if (!turn_.try_take()) return -1;
        waits_since_ = win::recent_tick_count();
        return stream_->descriptor();
    }
    void read() override { has_failed_ = !read_on(); }
    void end() override {
        const std::uint32_t waited = win::recent_tick_count() - waits_since_;
        turn_.give_back(has_failed_);
        if (waited) watch(waited);
    }

  private:
    static constexpr std::uint64_t farewell_number = 1;

    template <typename Body>
    static bool run(Body body) {
        try {
            std::thread(std::move(body)).detach();
        } catch (const std::system_error&) {
            return false;
        }
        return true;
    }

    void receive();
    bool read_on();
    // Called by a thread that has waited for the link for so many milliseconds. A thread that waits for an
    // answer calls this several times a second; a longer wait is that of an idle session.
    void watch(std::uint32_t waited) {
        constexpr std::uint32_t longest = 1000;
        const signs_of_life::finding found = other_end_.look(std::min(waited, longest));
        if (found == signs_of_life::finding::quiet) tell(say::question);
        if (found == signs_of_life::finding::lost) stream_->stop();
    }
    void hand_on(message_bytes bytes);
    const limits& allowed() const { return is_trusted_ ? for_trusted : for_strangers; }
    void trace_failure(std::uint16_t message) const {
        trace_->message(trace_driver_errors, message, {GetLastError()});
    }

    // These are called under the lock, except for write_rest().
    bool put(outgoing added);
    bool break_off();
    bool write_what_fits();
    void write_while_taken(std::unique_lock<std::mutex>& guard, std::uint32_t patience);
    bool leave_rest();
    void write_rest();

    const std::unique_ptr<win::stream> stream_;
    signs_of_life other_end_;
    const std::shared_ptr<connection_trace> trace_;
    const std::uint32_t patience_;
    std::weak_ptr<link_owner> owner_;
    std::atomic<bool> is_trusted_{false};

    reading_turn turn_;
    // Used by the thread that has the turn.
    record_reader arriving_;
    bool has_failed_ = false;
    std::uint32_t waits_since_ = 0;

    std::mutex lock_;                  // guards the members below
    std::condition_variable changed_;  // something was written, or the socket is broken
    std::deque<outgoing> waiting_;
    std::size_t unread_ = 0;   // bytes of memory in waiting_
    std::size_t written_ = 0;  // bytes of the first item in waiting_ that are written
    bool is_closed_ = false;   // by this end
    bool is_broken_ = false;   // nothing can be read or written any more
    bool has_writer_ = false;
};

// ---- writing

bool socket_end::put(outgoing added) {
    if (is_broken_) return false;
    // A client that sends requests and never reads the answers is cut off before they fill the memory.
    if (unread_ > allowed().unread) {
        stream_->stop();
        SetLastError(ERROR_NOT_ENOUGH_QUOTA);
        return break_off();
    }
    unread_ += added.memory();
    waiting_.push_back(std::move(added));
    return has_writer_ || write_what_fits();
}

bool socket_end::break_off() {
    trace_failure(error::pipe_not_written);
    is_broken_ = true;
    waiting_.clear();
    return false;
}

bool socket_end::write_what_fits() {
    while (!waiting_.empty()) {
        const outgoing& first = waiting_.front();
        std::string_view head = first.head_bytes();
        const std::size_t of_head = std::min(written_, head.size());
        head.remove_prefix(of_head);
        const std::int64_t count = stream_->write_some(
            head, first.content ? first.content->from(written_ - of_head) : std::string_view());
        if (count < 0) return break_off();
        if (!count) return true;
        other_end_.moved(static_cast<std::size_t>(count));
        written_ += static_cast<std::size_t>(count);
        changed_.notify_all();
        if (written_ < first.size()) continue;
        written_ = 0;
        unread_ -= first.memory();
        waiting_.pop_front();
    }
    return true;
}

bool socket_end::wait_until_taken(std::size_t rest) {
    constexpr std::chrono::minutes longest(1);
    std::unique_lock guard(lock_);
    const auto left = [this] { return unread_ - written_; };
    while (!is_broken_ && left() > rest) {
        if (changed_.wait_for(guard, longest, [&, before = left()] { return is_broken_ || left() < before; }))
            continue;
        stream_->stop();
        return break_off();
    }
    return !is_broken_;
}

// Called by the one thread that writes. It gives up the lock while it waits for the other end.
void socket_end::write_while_taken(std::unique_lock<std::mutex>& guard, std::uint32_t patience) {
    while (!is_broken_ && !waiting_.empty()) {
        guard.unlock();
        const bool has_room = stream_->wait_for_room(patience);
        guard.lock();
        if (!has_room) return;
        write_what_fits();
    }
}

// Leaves the rest to a new thread. After close() it also limits the time of the other end.
bool socket_end::leave_rest() {
    if (!has_writer_ && (is_closed_ || !waiting_.empty())) {
        for (outgoing& each : waiting_)
            if (each.content) each.content = without_lent_parts(std::move(each.content));
        has_writer_ = run([self = shared_from_this()] { self->write_rest(); });
        if (!has_writer_) return stream_->stop(), false;
    }
    return !is_broken_;
}

// Runs on its own thread. After close(), the other end has some time for each step, then the socket closes.
void socket_end::write_rest() {
    std::unique_lock guard(lock_);
    for (bool was_closed = false; !was_closed && !is_broken_ && !waiting_.empty();) {
        was_closed = is_closed_;
        write_while_taken(guard, was_closed ? patience_ : usual_patience);
    }
    has_writer_ = false;
    if (!is_closed_) return;
    changed_.wait_for(guard, std::chrono::milliseconds(patience_), [&] { return is_broken_; });
    stream_->stop();
}

// ---- reading

void socket_end::hand_on(message_bytes bytes) {
    const std::shared_ptr<link_owner> receiver = owner_.lock();
    {
        const std::scoped_lock guard(lock_);
        if (is_closed_ || !receiver) return;
    }
    const auto arrived = std::make_shared<const message>(std::move(bytes));
    trace_received(*trace_, *arrived);
    receiver->received(arrived);
}

// Waits for some bytes and delivers complete messages. Returns false when nothing more is to be read.
bool socket_end::read_on() {
    const std::int64_t count = stream_->read(arriving_.room());
    if (count <= 0) return false;
    other_end_.moved(static_cast<std::size_t>(count));
    arriving_.add(static_cast<std::size_t>(count));
    while (std::optional<record_reader::arrived> found = arriving_.next(allowed().message)) {
        const record& head = found->head;
        const bool is_first = other_end_.spoke(head.answers_questions != 0);
        if (head.size) {
            // Answers the first request at once: its reply may take long, and a client asks only servers that
            // it has heard from. Web gateways never ask, and expect nothing but the reply.
            if (is_first && head.answers_questions) tell(say::answer);
            hand_on(std::move(found->message));
        } else if (head.said == say::farewell) {
            const std::scoped_lock guard(lock_);
            put({{0, 0, say::farewell_answer, head.number}, nullptr});
            leave_rest();
            return false;
        } else if (head.said == say::farewell_answer) {
            return false;
        } else if (head.said == say::question) {
            tell(say::answer);
        }
    }
    if (arriving_.is_broken()) trace_failure(error::pipe_not_read);
    return !arriving_.is_broken();
}

void socket_end::receive() {
    bool goes_on = true;
    while (goes_on && turn_.wait_for_need()) {
        stream_->wait_for_bytes();
        if (!turn_.take()) continue;
        do goes_on = read_on();
        while (goes_on && arriving_.is_inside());
        if (goes_on) turn_.leave();
    }
    std::unique_lock guard(lock_);
    is_broken_ = true;
    changed_.notify_all();
    if (is_closed_) return;
    guard.unlock();
    if (const std::shared_ptr<link_owner> told = owner_.lock()) told->link_lost();
}

// ---- links and doors

class socket_link final : public link {
  public:
    socket_link(std::unique_ptr<win::stream> stream, const link_request& request)
        : trace_(request.trace), end_(std::make_shared<socket_end>(std::move(stream), request)) {}
    ~socket_link() override { end_->close(); }

    failure start(std::weak_ptr<link_owner> owner) override {
        return end_->start(std::move(owner)) ? failure() : fail(failures::no_memory);
    }
    failure send(message_pointer sent) override {
        trace_sent(*trace_, *sent);
        return end_->send(std::move(sent)) ? failure() : fail_to_communicate(failures::not_connected);
    }
    bool wait_until_taken(std::size_t rest) override { return end_->wait_until_taken(rest); }
    void trust() override { end_->trust(); }
    bool can_borrow() const override { return !trace_->is_on(trace_sent_data); }
    void close() override { end_->close(); }
    bool has_lost_other_end() const override { return end_->has_lost_other_end(); }
    void drop_if_silent() override { end_->drop_if_silent(); }
    std::shared_ptr<win::waiting_reader> reader() override { return end_; }

  private:
    const std::shared_ptr<connection_trace> trace_;
    const std::shared_ptr<socket_end> end_;
};

class socket_door final : public door {
  public:
    explicit socket_door(std::unique_ptr<win::stream_listener> listener) : listener_(std::move(listener)) {}
    // Afterwards the address is free for another listener.
    ~socket_door() override {
        listener_->stop();
        if (!accepting_.joinable()) return;
        if (accepting_.get_id() == std::this_thread::get_id())
            accepting_.detach();
        else
            accepting_.join();
    }
    bool start(const link_request& request, link_taker taker) {
        // The thread needs copies, since the request is valid during the call only.
        auto accept = [listener = listener_, taker = std::move(taker), properties = request.properties,
                       trace = request.trace] {
            const link_request accepted{{}, {}, properties, trace};
            while (std::unique_ptr<win::stream> arrived = listener->accept())
                taker(std::make_unique<socket_link>(std::move(arrived), accepted));
        };
        try {
            accepting_ = std::thread(std::move(accept));
        } catch (const std::system_error&) {
            return false;
        }
        return true;
    }

  private:
    const std::shared_ptr<win::stream_listener> listener_;
    std::thread accepting_;
};

failure missing_address() {
    return fail(failures::communication, {win::find_string(error::address_missing)});
}

failure failed_connection(std::u16string_view name) {
    const std::uint32_t reason = GetLastError();
    return reason == ERROR_FILE_NOT_FOUND ? fail(failures::server_not_found, {name})
                                          : fail_to_communicate(status::code(reason));
}

outcome<link> connect_by_socket(const link_request& request, std::unique_ptr<win::stream> stream) {
    if (!stream) return {nullptr, failed_connection(request.application)};
    auto opened = std::make_unique<socket_link>(std::move(stream), request);
    opened->trust();
    return {std::move(opened), {}};
}

outcome<door> open_socket_door(const link_request& request, std::unique_ptr<win::stream_listener> listener,
                               link_taker taker) {
    if (!listener)
        return {nullptr, GetLastError() == ERROR_SHARING_VIOLATION ? fail(failures::already_listening)
                                                                   : failed_connection(request.application)};
    auto opened = std::make_unique<socket_door>(std::move(listener));
    if (!opened->start(request, std::move(taker))) return {nullptr, fail(failures::no_memory)};
    return {std::move(opened), {}};
}

int open_socket(open_driver_socket* open, const link_request& request) {
    const std::u16string options(request.properties.text(property::options));
    return open(request.location.c_str(), request.application.c_str(), options.c_str());
}

// Pipes can't be opened on other machines.
bool is_this_machine(std::u16string_view location) {
    return location.empty() || location == u"." || same_name(location, u"localhost") ||
           same_name(location, win::machine_name());
}

}  // namespace

outcome<link> connect_to_port(const link_request& request) {
    if (request.application.empty()) return {nullptr, missing_address()};
    return connect_by_socket(request, win::connect_port(request.location, request.application));
}

outcome<door> listen_at_port(const link_request& request, link_taker taker) {
    if (request.application.empty()) return {nullptr, missing_address()};
    return open_socket_door(request, win::listen_port(request.location, request.application),
                            std::move(taker));
}

outcome<link> connect_to_pipe(const link_request& request) {
    if (request.application.empty()) return {nullptr, missing_address()};
    if (!is_this_machine(request.location))
        return {nullptr, fail(failures::server_not_found, {request.location})};
    return connect_by_socket(request, win::connect_pipe(request.application));
}

outcome<door> listen_at_pipe(const link_request& request, link_taker taker) {
    if (request.application.empty()) return {nullptr, missing_address()};
    return open_socket_door(request, win::listen_pipe(request.application), std::move(taker));
}

outcome<link> connect_by_library(open_driver_socket* open, const link_request& request) {
    return connect_by_socket(request, win::connected(open_socket(open, request)));
}

outcome<door> listen_by_library(open_driver_socket* open, const link_request& request, link_taker taker) {
    return open_socket_door(request, win::listening(open_socket(open, request)), std::move(taker));
}

}  // namespace distrib
