#include "win/cause.h"

#include <atomic>
#include <utility>

#include "win/message.h"

namespace win {

static std::atomic<std::uint32_t> acts;
static thread_local std::uint32_t now;

std::uint32_t count_act() { return ++acts; }
std::uint32_t latest_act() { return acts; }
std::uint32_t cause() { return now; }
bool is_by_hand() { return now && now == acts; }
void go_on_by_answer() {
    if (now) now = acts;
}

// What a menu sends, a letter, and letting go of a key or of a button belong to the latest act. The pointer
// wanders by itself.
std::uint32_t cause_of(const MSG& taken) {
    const std::uint32_t number = taken.message;
    const bool is_key = number >= WM_KEYDOWN && number <= WM_SYSCHAR;
    const bool is_button = (number > WM_MOUSEMOVE && number <= WM_MOUSEHWHEEL) ||
                           (number > WM_NCMOUSEMOVE && number <= WM_NCMBUTTONDOWN);
    return is_key || is_button || number == WM_COMMAND ? acts.load() : 0;
}

brought_about::brought_about(std::uint32_t cause) : outer_(std::exchange(now, cause)) {}
brought_about::~brought_about() { now = outer_; }

}  // namespace win
