/*
 * Keeps input events in order while a key press is offered to somebody who may keep it. take
 * queues them, and hand_on passes them on until a press is held back. An answer or the timeout
 * then leads to decide, which settles that press and lets the queue run on.
 */
#include "screenx11/offeredkeys.h"

#include <utility>

namespace x11 {

namespace {

constexpr std::chrono::seconds patience(1);

int kind_of(const event& one) { return one->response_type & 0x7F; }

const xcb_key_press_event_t& as_key(const event& one) {
    return reinterpret_cast<const xcb_key_press_event_t&>(*one);
}

}  // namespace

offered_keys::offered_keys(loop& jobs, ways its_ways) : jobs_(jobs), ways_(std::move(its_ways)) {}

bool offered_keys::take(event& next) {
    const int kind = kind_of(next);
    if ((kind < XCB_KEY_PRESS || kind > XCB_FOCUS_OUT) && kind != XCB_GE_GENERIC) return false;
    waiting_.push_back(std::move(next));
    hand_on();
    return true;
}

void offered_keys::hand_on() {
    while (!offered_ && !waiting_.empty()) {
        event next = std::move(waiting_.front());
        waiting_.pop_front();
        if (kind_of(next) > XCB_KEY_RELEASE || !is_held_back(next)) ways_.go_on(*next);
    }
}

bool offered_keys::is_held_back(event& next) {
    // The number tells a late answer to an earlier key from one to the present key.
    const std::uint64_t number = ++number_;
    const bool is_told = ways_.offer(as_key(next), [this, number](bool keeps) {
        // Posted, so even an answer given during the offer comes after offered_ is set.
        jobs_.post([this, number, keeps] { answered(number, keeps); });
    });
    const std::uint8_t key = as_key(next).detail;
    // A release shares the fate of its press.
    if (kind_of(next) == XCB_KEY_RELEASE) return kept_[key];
    kept_[key] = false;
    if (!is_told || !answers_) return false;
    offered_ = std::move(next);
    jobs_.later(patience, [this, number] {
        if (!offered_ || number != number_) return;
        // Later presses aren't held back until an answer arrives again.
        answers_ = false;
        decide(false);
    });
    return true;
}

void offered_keys::answered(std::uint64_t number, bool keeps) {
    answers_ = true;
    if (offered_ && number == number_) decide(keeps);
}

void offered_keys::decide(bool keeps) {
    const event key = std::move(offered_);
    kept_[as_key(key).detail] = keeps;
    if (!keeps) ways_.go_on(*key);
    hand_on();
}

}  // namespace x11
