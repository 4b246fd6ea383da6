#include "readingturn.h"

#include <utility>

namespace distrib {

bool reading_turn::wait_for_need() {
    constexpr std::chrono::milliseconds patience(10);
    std::unique_lock guard(lock_);
    while (!is_closed_ && !has_failed_) {
        if (std::exchange(seen_visits_, visits_) != visits_) {
            changed_.wait_for(guard, patience, [&] { return is_closed_ || has_failed_; });
        } else if (is_taken_) {
            is_awaited_ = true;
            changed_.wait(guard);
            is_awaited_ = false;
        } else {
            break;
        }
    }
    changed_.wait(guard, [&] { return !is_taken_; });
    return !has_failed_;
}

bool reading_turn::take() {
    const std::scoped_lock guard(lock_);
    if (is_taken_ || has_failed_) return false;
    return is_taken_ = true;
}

void reading_turn::leave() {
    const std::scoped_lock guard(lock_);
    is_taken_ = false;
}

bool reading_turn::try_take() {
    const std::scoped_lock guard(lock_);
    if (is_taken_ || is_closed_ || has_failed_) return false;
    ++visits_;
    return is_taken_ = true;
}

void reading_turn::give_back(bool has_failed) {
    const std::scoped_lock guard(lock_);
    is_taken_ = false;
    has_failed_ |= has_failed;
    ++visits_;
    if (is_awaited_ || is_closed_ || has_failed_) changed_.notify_all();
}

void reading_turn::close() {
    const std::scoped_lock guard(lock_);
    is_closed_ = true;
    changed_.notify_all();
}

}  // namespace distrib
