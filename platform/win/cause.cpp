#include "win/cause.h"

#include <algorithm>
#include <atomic>

#include "win/message.h"
#include "win/sync.h"
#include "win/thread.h"

namespace win {

namespace {

std::atomic<std::uint32_t>& acts() {
    static std::atomic<std::uint32_t> latest{std::max(GetTickCount(), 1U)};
    return latest;
}

bool is_later(std::uint32_t time, std::uint32_t than) { return static_cast<std::int32_t>(time - than) > 0; }

}  // namespace

std::uint32_t count_act() {
    const std::uint32_t time = GetTickCount();
    std::uint32_t before = acts(), next = 0;
    do {
        next = std::max(is_later(time, before) ? time : before + 1, 1U);
    } while (!acts().compare_exchange_weak(before, next));
    return next;
}

std::uint32_t latest_act() { return acts(); }
std::uint32_t cause() {
    const std::vector<work>& all = this_thread().works;
    return all.empty() ? 0 : all.back().cause;
}
bool is_by_user() { return cause() && cause() == latest_act(); }
void go_on_by_answer() {
    if (!cause()) return;
    work& latest = this_thread().works.back();
    if (!latest.begun) latest.begun = latest.cause;
    latest.cause = latest_act();
}
bool has_run_since(std::uint32_t act) {
    if (!act || !cause()) return false;
    const work& latest = this_thread().works.back();
    return !is_later(latest.begun ? latest.begun : latest.cause, act);
}

// The latest act is behind messages of keys, letters, pointer buttons, the wheel, menus and frames. Moves of
// the pointer count as no act.
std::uint32_t cause_of(const MSG& taken) {
    const std::uint32_t number = taken.message;
    const bool is_key = number >= WM_KEYDOWN && number <= WM_SYSCHAR;
    const bool is_button = (number > WM_MOUSEMOVE && number <= WM_MOUSEHWHEEL) ||
                           (number > WM_NCMOUSEMOVE && number <= WM_NCMBUTTONDOWN);
    return is_key || is_button || number == WM_COMMAND || number == WM_SYSCOMMAND ? latest_act() : 0;
}

brought_about::brought_about(std::uint32_t cause) : depth_(this_thread().works.size()) {
    this_thread().works.push_back({cause});
}
brought_about::~brought_about() { this_thread().works.resize(depth_); }

waiting_for_user::waiting_for_user() : depth_(this_thread().works.size()) {
    this_thread().works.push_back({cause(), true});
}
waiting_for_user::~waiting_for_user() { this_thread().works.resize(depth_); }

}  // namespace win
