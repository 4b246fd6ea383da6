// Counts the calls that objects of this process are serving, so that `close` can wait for them.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace orb {

class running_calls {
  public:
    // One call. It runs until its answer is known.
    class entry {
      public:
        explicit entry(running_calls& owner) : owner_(owner) {}
        ~entry() { move_to(ended); }
        entry(const entry&) = delete;
        entry& operator=(const entry&) = delete;

        // False after `close`: the call must not run.
        [[nodiscard]] bool begin() {
            const std::scoped_lock lock(owner_.lock_);
            if (owner_.is_closed_) return false;
            ++owner_.counts_[state_ = running];
            return true;
        }
        void answers() { move_to(answering); }

      private:
        void move_to(int state) {
            if (state_ == ended) return;
            const std::scoped_lock lock(owner_.lock_);
            --owner_.counts_[std::exchange(state_, state)];
            if (state != ended) ++owner_.counts_[state];
            owner_.changed_.notify_all();
        }

        running_calls& owner_;
        int state_ = ended;
    };

    // Lets no further call begin. Waits for the running ones, and for a while until their answers are sent.
    void close() {
        constexpr std::chrono::seconds patience(10);
        std::unique_lock lock(lock_);
        is_closed_ = true;
        changed_.wait(lock, [this] { return !counts_[running]; });
        changed_.wait_for(lock, patience, [this] { return !counts_[answering]; });
    }

  private:
    enum { running, answering, ended };

    std::mutex lock_;
    std::condition_variable changed_;
    int counts_[2] = {};
    bool is_closed_ = false;
};

}  // namespace orb
