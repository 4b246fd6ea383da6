/*
 * Runs posted work in order on a single thread, which starts with the first post. The destructor
 * posts an empty function, which `run` takes as its end once earlier work is done, and then joins
 * the thread.
 */
#include "askingthread.h"

#include "win/signals.h"

namespace services {

asking_thread::~asking_thread() {
    if (!thread_.joinable()) return;
    post({});
    thread_.join();
}

void asking_thread::post(std::function<void()> work) {
    const std::scoped_lock guard(lock_);
    // The new thread can't pass its own lock before the work is queued.
    if (!thread_.joinable()) thread_ = std::thread([this] { run(); });
    work_.push_back(std::move(work));
    has_work_.notify_one();
}

void asking_thread::run() {
    win::keep_signals_away();
    for (;;) {
        std::unique_lock guard(lock_);
        has_work_.wait(guard, [this] { return !work_.empty(); });
        const std::function<void()> next = std::move(work_.front());
        work_.pop_front();
        // Unlocked before the call, so that others can post during long work.
        guard.unlock();
        if (!next) return;
        next();
    }
}

}  // namespace services
