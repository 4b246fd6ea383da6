// What platform/win keeps for each thread. The part that hot calls need lies in thread-local memory; the rest
// is one record that other threads find by the thread's number, from its first call until its end.
#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "win/layer.h"
#include "win/queue.h"
#include "win/sync.h"

namespace win {

struct waitable;
struct guard_frame;
struct thread;
class waiting_reader;

void sleep_on(const std::atomic<std::uint32_t>& word, std::uint32_t while_it_is, moment deadline);
void wake_one(const std::atomic<std::uint32_t>& word);

// Lets its thread sleep until it is woken. A wake-up that comes before the sleep ends it at once, so the
// thread checks what it waits for, sleeps, and checks again.
class sleeper {
  public:
    sleeper() = default;
    ~sleeper();
    sleeper(const sleeper&) = delete;
    sleeper& operator=(const sleeper&) = delete;

    void sleep(moment deadline);
    void wake();

    // Only the thread itself uses these.
    waiting_reader* reader = nullptr;
    bool is_reading = false;

  private:
    bool has_bell();
    void sleep_reading(int socket, moment deadline);

    enum : std::uint32_t { idle, woken, asleep, reading };
    std::atomic<std::uint32_t> state_{idle};
    int bell_ = -1;  // eventfd that wakes the thread while it waits for a socket; -1 until needed
};

// Code that the thread runs, with its cause (cause.h).
struct work {
    std::uint32_t cause = 0;
    bool waits_for_user = false;
    std::uint32_t begun = 0;  // the act that has begun the work, if `cause` is a later answer; otherwise 0
};

struct thread : std::enable_shared_from_this<thread> {
    std::uint32_t id = 0;
    sleeper sleep;
    message_queue queue{sleep};
    timer_list timers;
    // The next look at the queue ignores messages that came after this: see earlier_messages (moment.h).
    moment looks_until = never;
    // Messages of other threads that are being handled, the latest last.
    std::vector<std::shared_ptr<sent_message>> handling;
    std::vector<work> works;     // latest last; all but the last wait for the next one to end
    waitable* handle = nullptr;  // signalled when the thread ends
    bool had_windows = false;
    std::unique_ptr<thread_part> part;  // what the layer that shows windows keeps (layer.h)
    void* signal_stack = nullptr;
};

struct thread_locals {
    std::uint32_t id;
    std::uint32_t last_error;
    thread* record;
    CRITICAL_SECTION* held;  // the locks that this thread holds, latest first
    guard_frame* guard;      // the innermost guard
    bool signal_stack_ready;
};
// Signal handlers read this, too, and must not allocate memory: hence the TLS model.
extern constinit thread_local thread_locals local __attribute__((tls_model("initial-exec")));

thread& register_this_thread();
inline thread& this_thread() { return local.record ? *local.record : register_this_thread(); }
inline std::uint32_t this_thread_id() { return local.id ? local.id : register_this_thread().id; }
std::shared_ptr<thread> find_thread(std::uint32_t id);

// Runs the window procedures for messages that other threads sent to this one; false when there were none.
bool handle_sent(thread& me);
// Answers 0 to the senders of the messages in `handling` from index `depth` on, since a crash has ended their
// handling.
void answer_abandoned(thread& me, std::size_t depth);

// These do parts of the work when a thread ends.
void mark_ended(waitable* handle);
void drop_windows(thread& ended);
void drop_signal_stack(thread& ended);

}  // namespace win
