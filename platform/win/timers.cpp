#include <algorithm>

#include "win/queue.h"
#include "win/thread.h"

namespace win {

namespace {

constexpr std::uint32_t shortest = 10, longest = 0x7FFFFFFF;
std::atomic<std::uintptr_t> last_id{0};

}  // namespace

std::vector<timer_list::timer>::iterator timer_list::find(HWND window, std::uintptr_t id) {
    return std::find_if(timers_.begin(), timers_.end(),
                        [&](const timer& entry) { return entry.window == window && entry.id == id; });
}

std::uintptr_t timer_list::set(HWND window, std::uintptr_t id, std::uint32_t milliseconds,
                               TIMERPROC procedure) {
    auto place = find(window, id);
    if (place == timers_.end()) {
        if (!window) id = ++last_id;
        place = timers_.insert(timers_.end(), timer{window, id});
    }
    place->period = std::int64_t{std::clamp(milliseconds, shortest, longest)} * 1'000'000;
    place->due = now() + place->period;
    place->procedure = procedure;
    place->ready = false;
    return id ? id : 1;
}

bool timer_list::kill(HWND window, std::uintptr_t id) {
    const auto place = find(window, id);
    if (place == timers_.end()) return false;
    timers_.erase(place);
    return true;
}

void timer_list::forget_window(HWND window) {
    std::erase_if(timers_, [&](const timer& entry) { return entry.window == window; });
}

bool timer_list::has_procedure(TIMERPROC procedure) const {
    return std::any_of(timers_.begin(), timers_.end(),
                       [&](const timer& entry) { return entry.procedure == procedure; });
}

void timer_list::update(moment time) {
    for (timer& entry : timers_) {
        if (entry.ready || entry.due > time) continue;
        entry.ready = true;
        fresh_ = true;
    }
}

std::optional<MSG> timer_list::next(const message_filter& filter, bool remove) {
    if (timers_.empty() || !filter.takes_number(WM_TIMER)) return std::nullopt;
    const moment time = now();
    update(time);
    fresh_ = false;
    timer* earliest = nullptr;
    for (timer& entry : timers_)
        if (entry.ready && entry.due <= filter.until && (!earliest || entry.due < earliest->due) &&
            filter.takes_window(entry.window))
            earliest = &entry;
    if (!earliest) return std::nullopt;
    if (remove) {
        earliest->ready = false;
        earliest->due += earliest->period;
        if (earliest->due <= time) earliest->due = time + earliest->period;  // missed ticks are left out
    }
    return MSG{earliest->window, WM_TIMER, earliest->id, reinterpret_cast<LPARAM>(earliest->procedure),
               GetTickCount(),   {}};
}

moment timer_list::next_due() const {
    moment earliest = never;
    for (const timer& entry : timers_)
        if (!entry.ready) earliest = std::min(earliest, entry.due);
    return earliest;
}

bool timer_list::arrived(bool old_too) {
    update(now());
    const bool ready =
        std::any_of(timers_.begin(), timers_.end(), [](const timer& entry) { return entry.ready; });
    return (std::exchange(fresh_, false) || old_too) && ready;
}

}  // namespace win
