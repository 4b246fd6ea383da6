/*
 * Turns what a running session does into timed activities for the recorder attached to it.
 * _ob_trace_event() unpacks the arguments, and tell() adds the time and passes the activity to the
 * derived class's take(). The time spent there is summed up and subtracted from later times. The
 * clock is chosen once, in the constructor, because all times of a recording must share one unit.
 */
#include "recorder.h"

#include <cpuid.h>
#include <x86intrin.h>

#include <cstdarg>
#include <ctime>

#include "traceformat.h"
#include "writer.h"

using namespace tracing;

namespace {

using timers = system_type::timerkind::item;

// Processor times are counted in units of 100 nanoseconds, or 10,000,000 a second. read_clock()
// and ticks_per_second() must both divide by this.
constexpr std::uint64_t nanoseconds = 1'000'000'000, processor_tick = 100;

std::uint64_t nanoseconds_of(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return static_cast<std::uint64_t>(time.tv_sec) * nanoseconds + static_cast<std::uint64_t>(time.tv_nsec);
}

// Whether the processor's counter runs at a constant rate. Each activity reads the time twice, and the
// counter takes a third of the time that the system's clock takes.
bool has_even_counter() {
    constexpr unsigned power_management = 0x80000007, even_counter = 1 << 8;
    unsigned a, b, c, d;
    return __get_cpuid(power_management, &a, &b, &c, &d) && d & even_counter;
}

}  // namespace

activity_recorder::activity_recorder(std::uint32_t timer)
    : timer_(timer), uses_counter_(timer == timers::timerclock && has_even_counter()) {
    if (!uses_counter_) return;
    // Both clocks are read one right after the other, since ticks_per_second() compares how far
    // each has moved from here.
    begun_ = nanoseconds_of(CLOCK_MONOTONIC);
    counted_from_ = __rdtsc();
}

std::uint64_t activity_recorder::read_clock() const {
    if (uses_counter_) return __rdtsc();
    switch (timer_) {
        case timers::timerclock: return nanoseconds_of(CLOCK_MONOTONIC);
        case timers::timerprocess: return nanoseconds_of(CLOCK_PROCESS_CPUTIME_ID) / processor_tick;
        case timers::timerthread: return nanoseconds_of(CLOCK_THREAD_CPUTIME_ID) / processor_tick;
        default: return 0;
    }
}

std::uint64_t activity_recorder::ticks_per_second() const {
    if (uses_counter_) {
        const std::uint64_t passed = nanoseconds_of(CLOCK_MONOTONIC) - begun_;
        // The product needs 128 bits: 10 seconds at 3 GHz give 3e10 counts, and times 1e9 that is
        // 3e19, above the 64-bit limit of about 1.8e19. The divisor is at least 1 in case no time
        // has passed.
        const auto counted = static_cast<unsigned __int128>(__rdtsc() - counted_from_);
        return static_cast<std::uint64_t>(counted * nanoseconds / std::max<std::uint64_t>(passed, 1));
    }
    return timer_ == timers::timerclock                                      ? nanoseconds
           : timer_ == timers::timerprocess || timer_ == timers::timerthread ? nanoseconds / processor_tick
                                                                             : 0;
}

bool activity_recorder::tell(told_activity& what) {
    const std::uint64_t before = read_clock();
    // If recording has taken 40 ticks so far and the clock shows 1000, the activity gets the time
    // 960.
    what.time = before - recording_time_;
    const bool goes_on = take(what);
    recording_time_ += read_clock() - before;
    return goes_on;
}

void tracing::end_recording(COB_THIS* session) {
    if (session->recorder) session->recorder->end(session);
}

std::uint32_t _ob_trace_event(COB_THIS* session, activity kind, moment when, ...) {
    if (!session->recorder) return outcome::tracenotopen;
    told_activity what{kind, when, 0, {}, {}};
    va_list given;
    va_start(given, when);
    // Only the lower 32 bits of an address are recorded.
    for (std::uint32_t i = 0; i < value_count(kind); ++i)
        what.values[i] = static_cast<std::uint32_t>(va_arg(given, std::uint64_t));
    // The text follows the values in the argument list, so it can be fetched only after all of
    // them. A null pointer leaves it empty.
    if (has_text(kind, when))
        if (const auto* text = va_arg(given, const char16_t*)) what.text = text;
    va_end(given);
    if (session->recorder->tell(what)) return outcome::tracesuccess;
    break_trace(session);
    return outcome::tracewritefailed;
}
