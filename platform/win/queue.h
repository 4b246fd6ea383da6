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

// Which messages a caller wants to see.
struct message_filter {
    HWND window;
    std::uint32_t first, last;
    moment until = never;  // what has come later is left, but for windows to paint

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
    std::shared_ptr<void> data;  // that the message points to
    std::shared_ptr<thread> sender;
    LRESULT result = 0;
    std::atomic<bool> answered{false};

    void answer(LRESULT value);
};

class message_queue {
  public:
    explicit message_queue(sleeper& owner) : owner_(owner) {}

    // Both answer false when the thread has ended, and post also when the queue is full.
    bool post(const MSG& message, std::shared_ptr<void> data, moment arrived = now());
    bool send(std::shared_ptr<sent_message> message);
    void quit(int exit_code);
    void add_input(std::unique_ptr<raw_input> input);
    void mark_update(HWND window, bool pending);
    void forget_window(HWND window);
    // Posted messages go to another window, or with null are dropped.
    void redirect(bool (*is_meant)(const MSG&), HWND from, HWND to);
    // Answers what is still waiting, and refuses everything from now on.
    void close();

    // The owner's side.
    bool idle() const { return !filled_.load(std::memory_order_acquire); }
    std::shared_ptr<sent_message> next_sent();
    std::optional<MSG> next(const message_filter& filter, bool remove);  // posted messages and quit
    std::optional<MSG> next_paint(const message_filter& filter);
    // The input at this place in the row, which stays there and takes over nothing any more; null at the end,
    // and for what came later.
    std::shared_ptr<raw_input> input(std::size_t place, moment until = never);
    void drop_input(const raw_input& done);
    void return_input(std::shared_ptr<raw_input> dropped);  // before all others
    // What the message points to, when it is the last one with data that was removed.
    std::shared_ptr<void> data_of(const MSG& message);
    // The kinds that wait here and, when only new ones count, came after the last look. Answering makes them
    // old.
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
    posted_message removed_{};  // only the owner touches it
    std::deque<std::shared_ptr<sent_message>> sent_;
    struct arrived_input {
        std::shared_ptr<raw_input> input;
        moment arrived;
    };
    std::deque<arrived_input> inputs_;
    std::size_t inputs_seen_ = 0;
    std::vector<HWND> updates_;  // in the order of marking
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
    // When a timer will be due that is not due yet.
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
