// The clock, and sleeping until a word in memory changes.
#include <linux/futex.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <utility>

#include "win/thread.h"
#include "win/wakeups.h"

namespace win {

namespace {

constexpr moment millisecond = 1'000'000;
std::atomic<std::uint32_t> tick_shift{0};
constinit thread_local late_wake_up* postponing = nullptr;

timespec as_timespec(moment time) { return {time / 1'000'000'000, time % 1'000'000'000}; }

}  // namespace

moment now() {
    timespec time;
    clock_gettime(CLOCK_MONOTONIC, &time);
    return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

moment deadline_after(std::uint32_t milliseconds) {
    return milliseconds == INFINITE ? never : now() + milliseconds * millisecond;
}

void sleep_on(const std::atomic<std::uint32_t>& word, std::uint32_t while_it_is, moment deadline) {
    const timespec time = as_timespec(deadline);
    syscall(SYS_futex, &word, FUTEX_WAIT_BITSET_PRIVATE, while_it_is, deadline == never ? nullptr : &time,
            nullptr, FUTEX_BITSET_MATCH_ANY);
}

void wake_one(const std::atomic<std::uint32_t>& word) { syscall(SYS_futex, &word, FUTEX_WAKE_PRIVATE, 1); }

void sleeper::sleep(moment deadline) {
    std::uint32_t state = idle;
    if (state_.compare_exchange_strong(state, asleep, std::memory_order_acquire))
        sleep_on(state_, asleep, deadline);
    state_.exchange(idle, std::memory_order_acquire);
}

void sleeper::wake() {
    if (state_.exchange(woken, std::memory_order_release) != asleep) return;
    if (postponing && !postponing->word_)
        postponing->word_ = &state_;
    else
        wake_one(state_);
}

late_wake_up::late_wake_up() : outer_(std::exchange(postponing, this)) {}

late_wake_up::~late_wake_up() {
    postponing = outer_;
    if (word_) wake_one(*word_);
}

void set_tick_count(std::uint32_t ticks) {
    tick_shift.store(0, std::memory_order_relaxed);
    tick_shift.store(ticks - GetTickCount(), std::memory_order_relaxed);
}

}  // namespace win

std::uint32_t GetTickCount() {
    return static_cast<std::uint32_t>(win::now() / win::millisecond) +
           win::tick_shift.load(std::memory_order_relaxed);
}

void Sleep(std::uint32_t milliseconds) {
    const timespec until = win::as_timespec(win::deadline_after(milliseconds));
    while (clock_nanosleep(CLOCK_MONOTONIC, TIMER_ABSTIME, &until, nullptr) == EINTR) {
    }
}
