// Limits how long a test waits for other threads and programs. On a busy machine all may take longer: the
// time in which this program, and those that it has started, have waited for a processor doesn't count.
#pragma once

#include <time.h>

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <string>
#include <system_error>

namespace tests {

// Returns how long a process's threads and the programs it has started have waited for a processor.
inline std::chrono::nanoseconds time_in_queues(const std::string& process = "self") {
    std::int64_t all = 0;
    std::error_code gone;
    std::filesystem::directory_iterator task("/proc/" + process + "/task", gone);
    for (; !gone && task != std::filesystem::directory_iterator(); task.increment(gone)) {
        std::int64_t running = 0, waiting = 0;
        std::ifstream(task->path() / "schedstat") >> running >> waiting;
        all += waiting;
        std::ifstream children(task->path() / "children");
        for (std::string each; children >> each;) all += time_in_queues(each).count();
    }
    return std::chrono::nanoseconds(all);
}

class patience {
  public:
    bool has_ended(std::chrono::nanoseconds longest) {
        const auto passed = clock::now() - begun_;
        // Many threads may wait at the same time: their sum can exceed the time that has passed.
        if (passed > longest + lost_)
            lost_ = std::clamp<std::chrono::nanoseconds>(time_in_queues() - before_, lost_, passed * 4 / 5);
        return passed > longest + lost_;
    }

  private:
    using clock = std::chrono::steady_clock;

    const clock::time_point begun_ = clock::now();
    const std::chrono::nanoseconds before_ = time_in_queues();
    std::chrono::nanoseconds lost_{0};
};

// Returns the processor time that this program has used.
inline std::chrono::duration<double> time_at_work() {
    timespec now{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec);
}

}  // namespace tests
