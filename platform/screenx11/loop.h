// What the display's thread has to do: jobs of other threads, and work of its own for later.
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <mutex>
#include <vector>

namespace x11 {

class loop {
  public:
    using job = std::function<void()>;
    using clock = std::chrono::steady_clock;

    loop();
    ~loop();
    loop(const loop&) = delete;

    void post(job);  // from any thread; done in order
    void end();      // the same: no further jobs are done

    // On the display's thread.
    void later(std::chrono::milliseconds, job);
    bool ended() const { return ended_; }
    bool run();                // what is due; false when there was nothing
    int milliseconds() const;  // until something is due, for poll
    int wake_up() const { return wake_up_; }

  private:
    int wake_up_;  // readable when a job waits
    std::mutex lock_;
    std::vector<job> jobs_;
    bool ending_ = false;  // guarded by the lock
    bool ended_ = false;
    std::multimap<clock::time_point, job> later_;
};

}  // namespace x11
