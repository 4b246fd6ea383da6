// The work of the display's thread: jobs from other threads, and its own jobs for later.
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

    void post(job);  // on any thread; jobs run in order
    void end();      // on any thread; no jobs run after this one

    // Call these on the display's thread.
    void later(std::chrono::milliseconds, job);
    bool ended() const { return ended_; }
    bool run();                // runs the jobs that are due; false when there were none
    int milliseconds() const;  // until a job is due, for poll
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
