#include "win/cause.h"

#include <algorithm>
#include <atomic>

#include "win/message.h"
#include "win/sync.h"
#include "win/thread.h"

namespace win {

namespace {

struct act {
    std::uint32_t number, pressed_at;
};
std::atomic<act>& acts() {
    static std::atomic<act> latest{act{std::max(GetTickCount(), 1U), GetTickCount()}};
    return latest;
}

std::vector<std::function<void()>>& answered() {
    static thread_local std::vector<std::function<void()>> all;
    return all;
}

std::uint32_t time_awake(work& begun) {
    constexpr std::uint32_t longest_step = 200;
    const std::uint32_t now = std::max(GetTickCount(), 1U), before = std::exchange(begun.asked_at, now);
    if (before) begun.awake += std::min(now - before, longest_step);
    return begun.awake;
}

bool is_later(std::uint32_t time, std::uint32_t than) { return static_cast<std::int32_t>(time - than) > 0; }

}  // namespace

std::uint32_t count_act() { return count_act(GetTickCount()); }
std::uint32_t count_act(std::uint32_t pressed_at) {
    const std::uint32_t time = GetTickCount();
    act before = acts(), next;
    do {
        next = {std::max(is_later(time, before.number) ? time : before.number + 1, 1U), pressed_at};
    } while (!acts().compare_exchange_weak(before, next));
    return next.number;
}

std::uint32_t latest_act() { return acts().load().number; }
std::uint32_t cause() {
    const std::vector<work>& all = this_thread().works;
    return all.empty() ? 0 : all.back().cause;
}
bool is_by_hand() { return cause() && cause() == latest_act(); }
void go_on_by_answer() {
    if (cause()) this_thread().works.back().cause = latest_act();
}

past all_until_now() { return {latest_act(), GetTickCount()}; }

bool is_by_hand_since(const past& then) {
    const act latest = acts();
    const bool has_waited = cause() == latest.number && is_later(then.time, latest.pressed_at);
    return cause() && is_later(cause(), then.act) && !has_waited;
}

// What a menu or a frame sends, a letter, and letting go of a key or of a button belong to the latest act.
// The pointer wanders by itself.
std::uint32_t cause_of(const MSG& taken) {
    const std::uint32_t number = taken.message;
    const bool is_key = number >= WM_KEYDOWN && number <= WM_SYSCHAR;
    const bool is_button = (number > WM_MOUSEMOVE && number <= WM_MOUSEHWHEEL) ||
                           (number > WM_NCMOUSEMOVE && number <= WM_NCMBUTTONDOWN);
    return is_key || is_button || number == WM_COMMAND || number == WM_SYSCOMMAND ? latest_act() : 0;
}

bool is_ahead_of_him() {
    const std::vector<work>& all = this_thread().works;
    return !all.empty() && all.back().is_ahead;
}

running_script::running_script() : depth_(this_thread().scripts.size()) {
    this_thread().scripts.push_back({++this_thread().scripts_begun, this_thread().works.size()});
}
running_script::~running_script() { this_thread().scripts.resize(depth_); }

std::uint32_t current_script() {
    const std::vector<running>& all = this_thread().scripts;
    return all.empty() || all.back().depth < this_thread().works.size() ? 0 : all.back().number;
}
std::uint32_t next_script() { return this_thread().scripts_begun + 1; }
bool is_unfinished(std::uint32_t script) {
    return std::ranges::count(this_thread().scripts, script, &running::number);
}

brought_about::brought_about(std::uint32_t cause, bool is_ahead) : depth_(this_thread().works.size()) {
    this_thread().works.push_back({cause, is_ahead});
}
brought_about::~brought_about() { this_thread().works.resize(depth_); }

waiting_for_people::waiting_for_people(bool (*is_over)(void*), void* of)
    : depth_(this_thread().works.size()) {
    this_thread().works.push_back({cause(), false, is_over, of});
}
waiting_for_people::~waiting_for_people() {
    this_thread().works.resize(depth_);
    for (const auto& each : std::exchange(answered(), {})) each();
}

void when_answered(std::function<void()> then) { answered().push_back(std::move(then)); }

// Who tells whether it is over may run anything.
std::optional<unfinished_work> work_by_hand() {
    std::vector<work>& all = this_thread().works;
    std::uint32_t over_at = 0;
    for (std::size_t place = all.size(); place--;) {
        const work each = all[place];
        if (each.is_over) {
            all[place].is_over = nullptr;  // it may look for keys, which ask in their turn
            const bool is_over = each.over_at || each.is_over(each.of);
            all[place].is_over = each.is_over;
            if (!is_over) return {};
            over_at = each.over_at ? each.over_at : std::max(GetTickCount(), 1U);
            all[place].over_at = over_at;
        }
        if (!each.cause) continue;
        while (place && all[place - 1].cause == each.cause) --place;
        const std::uint32_t since = over_at ? over_at : each.cause;
        return unfinished_work{each.cause, since, over_at != 0, time_awake(all[place])};
    }
    return {};
}

}  // namespace win
