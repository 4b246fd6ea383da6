/*
 * Keeps posted jobs in a locked list and timed ones in a map sorted by time, which needs no lock
 * since one thread uses it. The eventfd and milliseconds tell that thread's poll when to wake, and
 * run then does what is due.
 */
#include "screenx11/loop.h"

#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <system_error>

namespace x11 {

loop::loop() : wake_up_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    if (wake_up_ < 0) throw std::system_error(errno, std::generic_category());
}

loop::~loop() { close(wake_up_); }

void loop::post(job what) {
    {
        const std::lock_guard guard(lock_);
        if (ending_) return;
        jobs_.push_back(std::move(what));
        // The first job has already woken the thread, and run takes all of them at once.
        if (jobs_.size() > 1) return;
    }
    eventfd_write(wake_up_, 1);
}

void loop::end() {
    post([this] {
        ended_ = true;
        // post reads ending_ on other threads.
        const std::lock_guard guard(lock_);
        ending_ = true;
        jobs_.clear();
    });
}

void loop::later(std::chrono::milliseconds wait, job what) {
    later_.emplace(clock::now() + wait, std::move(what));
}

bool loop::run() {
    // Jobs run from this list without the lock, so they may post others.
    std::vector<job> jobs;
    {
        const std::lock_guard guard(lock_);
        jobs.swap(jobs_);
        eventfd_t count;
        if (!jobs.empty()) eventfd_read(wake_up_, &count);
    }
    const clock::time_point now = clock::now();
    while (!later_.empty() && later_.begin()->first <= now) {
        jobs.push_back(std::move(later_.begin()->second));
        later_.erase(later_.begin());
    }
    for (const job& one : jobs) {
        one();
        if (ended_) break;
    }
    return !jobs.empty();
}

int loop::milliseconds() const {
    if (later_.empty()) return -1;
    // Rounded up, so poll doesn't wake too early: 0.3 ms gives 1.
    const auto left =
        std::chrono::ceil<std::chrono::milliseconds>(later_.begin()->first - clock::now()).count();
    return static_cast<int>(std::clamp<std::int64_t>(left, 0, 60'000));
}

}  // namespace x11
