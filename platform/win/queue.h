// A thread's messages and timers. Any thread puts messages in; only the thread itself takes them out and has
// timers. The queue's lock may be held while the window table's is taken, never the other way round.
#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "win/layer.h"
#include "win/message.h"
#include "win/moment.h"

namespace win {

class sleeper;
struct thread;

// Which messages a caller wants to get.
struct message_filter {
    HWND window;
    std::uint32_t first, last;
    moment until = never;  // later messages are ignored, except WM_PAINT

    bool everything() const { return !window && !first && !last; }
    bool takes_number(std::uint32_t message) const {
        return (!first && !last) || (message >= first && message <= last);
    }
    bool takes_window(HWND target) const;
    bool takes(HWND target, std::uint32_t message) const {
        return takes_number(message) && takes_window(target);
    }
};

// A message whose sender waits for the answer.
struct sent_message {
    MSG message;
    std::shared_ptr<void> data;  // keeps alive what the message points to
    std::shared_ptr<thread> sender;
    LRESULT result = 0;
    std::atomic<bool> answered{false};

    void answer(LRESULT value);
};

class message_queue {
  public:
    explicit message_queue(sleeper& owner) : owner_(owner) {}

    // Both return false when the thread has ended, and post also when the queue is full.
    bool post(const MSG& message, std::shared_ptr<void> data, moment arrived = now());
    bool send(std::shared_ptr<sent_message> message);
    void quit(int exit_code);
    void add_input(std::unique_ptr<raw_input> input);
    void mark_update(HWND window, bool pending);
    void forget_window(HWND window);
    // Moves the posted messages of `from` that `is_meant` accepts to the window `to`; a null `to` drops them.
    void redirect(bool (*is_meant)(const MSG&), HWND from, HWND to);
    // Answers 0 to the senders that still wait, and refuses all later messages.
    void close();

    // Only the thread that owns the queue calls what follows.
    bool idle() const { return !filled_.load(std::memory_order_acquire); }
    std::shared_ptr<sent_message> next_sent();
    std::optional<MSG> next(const message_filter& filter, bool remove);  // takes posted messages and quit
    std::optional<MSG> next_paint(const message_filter& filter);
    // Returns the input at this index, which stays in the queue and is no longer joined with later input.
    // Null at the end, and for input that came after `until`.
    std::shared_ptr<raw_input> input(std::size_t place, moment until = never);
    void drop_input(const raw_input& done);
    void return_input(std::shared_ptr<raw_input> dropped);  // puts input back, before all other
    // Returns the data of the message, if it is the last one with data that was taken out.
    std::shared_ptr<void> data_of(const MSG& message);
    // Returns the kinds (QS_...) of the mask that wait here; without `old_too`, only those that came after
    // the last look. These are old from now on.
    std::uint32_t arrived(std::uint32_t mask, bool old_too);

  private:
    struct posted_message : MSG {
        moment arrived = 0;
        std::shared_ptr<void> data;
    };

    void added(std::uint32_t kinds);
    void see(const message_filter& filter);
    void update_filled();

    sleeper& owner_;
    std::mutex lock_;
    std::deque<posted_message> posted_;
    // The last message with data that was taken out; only the owning thread uses it.
    posted_message removed_{};
    std::deque<std::shared_ptr<sent_message>> sent_;
    struct arrived_input {
        std::shared_ptr<raw_input> input;
        moment arrived;
    };
    std::deque<arrived_input> inputs_;
    std::size_t inputs_seen_ = 0;
    std::vector<HWND> updates_;  // windows that need WM_PAINT, in the order of marking
    int exit_code_ = 0;
    bool quit_ = false;
    bool closed_ = false;
    std::uint32_t fresh_ = 0;  // kinds that came after the last look
    std::atomic<bool> filled_{false};
};

class timer_list {
  public:
    std::uintptr_t set(HWND window, std::uintptr_t id, std::uint32_t milliseconds, TIMERPROC procedure);
    bool kill(HWND window, std::uintptr_t id);
    void forget_window(HWND window);
    bool has_procedure(TIMERPROC procedure) const;

    bool empty() const { return timers_.empty(); }
    std::optional<MSG> next(const message_filter& filter, bool remove);
    // Returns when the next timer will be due, leaving out those that are due already.
    moment next_due() const;
    bool arrived(bool old_too);

  private:
    struct timer {
        HWND window;
        std::uintptr_t id;
        moment period, due;
        TIMERPROC procedure;
        bool ready;
    };
    std::vector<timer>::iterator find(HWND window, std::uintptr_t id);
    void update(moment time);

    std::vector<timer> timers_;
    bool fresh_ = false;
};

}  // namespace win
