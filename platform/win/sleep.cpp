// The clock, and how threads sleep and wake each other.
#include <linux/futex.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

#include "win/reading.h"
#include "win/thread.h"
#include "win/ticks.h"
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

sleeper::~sleeper() {
    if (bell_ >= 0) close(bell_);
}

bool sleeper::has_bell() {
    if (bell_ < 0) bell_ = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    return bell_ >= 0;
}

void sleeper::sleep(moment deadline) {
    if (const int socket = reader && !is_reading && has_bell() ? reader->begin() : -1; socket >= 0)
        return sleep_reading(socket, deadline);
    std::uint32_t state = idle;
    if (state_.compare_exchange_strong(state, asleep, std::memory_order_acquire))
        sleep_on(state_, asleep, deadline);
    state_.exchange(idle, std::memory_order_acquire);
}

void sleeper::sleep_reading(int socket, moment deadline) {
    pollfd places[] = {{socket, POLLIN, 0}, {bell_, POLLIN, 0}};
    std::uint32_t state = idle;
    if (state_.compare_exchange_strong(state, reading, std::memory_order_acq_rel)) {
        const timespec time = as_timespec(std::max<moment>(deadline - now(), 0));
        ppoll(places, std::size(places), deadline == never ? nullptr : &time, nullptr);
    }
    state_.exchange(idle, std::memory_order_acquire);
    eventfd_t rings;
    if (places[1].revents) eventfd_read(bell_, &rings);
    if (places[0].revents) {
        is_reading = true;
        reader->read();
        is_reading = false;
    }
    reader->end();
}

void sleeper::wake() {
    const std::uint32_t before = state_.exchange(woken, std::memory_order_acq_rel);
    if (before == reading) eventfd_write(bell_, 1);
    if (before != asleep) return;
    if (postponing && !postponing->word_)
        postponing->word_ = &state_;
    else
        wake_one(state_);
}

bool is_reading_in_wait() { return this_thread().sleep.is_reading; }

reading_scope::reading_scope(waiting_reader* reader)
    : outer_(std::exchange(this_thread().sleep.reader, reader)) {}

reading_scope::~reading_scope() { this_thread().sleep.reader = outer_; }

late_wake_up::late_wake_up() : outer_(std::exchange(postponing, this)) {}

late_wake_up::~late_wake_up() {
    postponing = outer_;
    if (!word_) return;
    if (outer_ && !outer_->word_)
        outer_->word_ = word_;
    else
        wake_one(*word_);
}

void set_tick_count(std::uint32_t ticks) {
    tick_shift.store(0, std::memory_order_relaxed);
    tick_shift.store(ticks - GetTickCount(), std::memory_order_relaxed);
}

std::uint32_t recent_tick_count() {
    timespec time;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &time);
    return static_cast<std::uint32_t>(time.tv_sec * 1000 + time.tv_nsec / millisecond) +
           tick_shift.load(std::memory_order_relaxed);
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
