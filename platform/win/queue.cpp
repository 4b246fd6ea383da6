/*
 * Holds what waits for a thread, in separate stores for posted messages, sent messages, input,
 * paint requests and quit, all under one lock. Whoever adds something ends in added(), which notes
 * the kind as fresh, sets the filled flag and wakes the owner. The owner can test that flag
 * without the lock; when it takes something out, the flag is computed anew. A sent message goes
 * back through answer(), which wakes its sender.
 */
#include "win/queue.h"

#include <algorithm>

#include "win/desk.h"
#include "win/thread.h"
#include "win/wakeups.h"

namespace win {

namespace {

constexpr std::size_t most_posted = 10'000;
constexpr std::uint32_t posted_kinds = QS_POSTMESSAGE | QS_ALLPOSTMESSAGE;

}  // namespace

bool message_filter::takes_window(HWND target) const {
    if (!window) return true;
    if (window == reinterpret_cast<HWND>(std::intptr_t{-1})) return !target;
    return target && (target == window || IsChild(window, target));
}

void sent_message::answer(LRESULT value) {
    result = value;
    // The release makes `result` visible to a thread that reads the flag with acquire. The wake
    // comes last, since a sender woken earlier could find no answer and sleep on.
    answered.store(true, std::memory_order_release);
    sender->sleep.wake();
}

void message_queue::added(std::uint32_t kinds) {
    fresh_ |= kinds;
    filled_.store(true, std::memory_order_release);
    owner_.wake();
}

// The caller holds the lock. A store left out here would hide its entries, because idle() would
// tell the owner that nothing waits.
void message_queue::update_filled() {
    filled_.store(quit_ || !posted_.empty() || !sent_.empty() || !inputs_.empty() || !updates_.empty(),
                  std::memory_order_release);
}

bool message_queue::post(const MSG& message, std::shared_ptr<void> data, moment arrived) {
    const late_wake_up wake_up;
    std::scoped_lock guard(lock_);
    if (closed_ || posted_.size() >= most_posted) return false;
    posted_.push_back({message, arrived, std::move(data)});
    added(posted_kinds);
    return true;
}

bool message_queue::send(std::shared_ptr<sent_message> message) {
    const late_wake_up wake_up;
    std::scoped_lock guard(lock_);
    if (closed_) return false;
    sent_.push_back(std::move(message));
    added(QS_SENDMESSAGE);
    return true;
}

void message_queue::quit(int exit_code) {
    std::scoped_lock guard(lock_);
    // A flag and not an entry: quit works when the queue is full, and a second call before the
    // first is taken just replaces the exit code.
    quit_ = true;
    exit_code_ = exit_code;
    added(posted_kinds);
}

void message_queue::add_input(std::unique_ptr<raw_input> input) {
    const late_wake_up wake_up;
    std::scoped_lock guard(lock_);
    // With 3 inputs of which 2 were seen, the last may still take in the new one and keeps its
    // arrival time. Once input() has handed it out it must not change, so the new one is queued.
    if (closed_ || (inputs_.size() > inputs_seen_ && inputs_.back().input->join(*input))) return;
    inputs_.push_back({std::move(input), now()});
    added(QS_INPUT);
}

std::shared_ptr<raw_input> message_queue::input(std::size_t place, moment until) {
    std::scoped_lock guard(lock_);
    if (place >= inputs_.size() || inputs_[place].arrived > until) return nullptr;
    inputs_seen_ = std::max(inputs_seen_, place + 1);
    return inputs_[place].input;
}

void message_queue::drop_input(const raw_input& done) {
    std::scoped_lock guard(lock_);
    const auto found =
        std::ranges::find(inputs_, &done, [](const arrived_input& each) { return each.input.get(); });
    if (found == inputs_.end()) return;
    inputs_.erase(found);
    --inputs_seen_;
    update_filled();
}

void message_queue::return_input(std::shared_ptr<raw_input> dropped) {
    std::scoped_lock guard(lock_);
    if (closed_) return;
    // Time 0 lets it pass an `until` that later input fails, and counting it as seen keeps the
    // number right for the inputs behind it.
    inputs_.push_front({std::move(dropped), 0});
    ++inputs_seen_;
    added(QS_INPUT);
}

void message_queue::mark_update(HWND window, bool pending) {
    std::scoped_lock guard(lock_);
    const auto found = std::find(updates_.begin(), updates_.end(), window);
    if (pending == (found != updates_.end())) return;
    if (pending) {
        updates_.push_back(window);
        added(QS_PAINT);
    } else {
        updates_.erase(found);
        update_filled();
    }
}

void message_queue::forget_window(HWND window) {
    std::scoped_lock guard(lock_);
    std::erase(updates_, window);
    std::erase_if(posted_, [&](const MSG& message) { return message.hwnd == window; });
    update_filled();
}

void message_queue::redirect(bool (*is_meant)(const MSG&), HWND from, HWND to) {
    std::scoped_lock guard(lock_);
    const auto is_there = [&](const MSG& each) { return each.hwnd == from && is_meant(each); };
    // With a null `to` nothing is left for the loop below. `is_meant` runs under the lock and must
    // not call this queue.
    if (!to) std::erase_if(posted_, is_there);
    for (MSG& each : posted_)
        if (is_there(each)) each.hwnd = to;
    update_filled();
}

void message_queue::close() {
    std::deque<std::shared_ptr<sent_message>> unanswered;
    {
        std::scoped_lock guard(lock_);
        closed_ = true;
        unanswered.swap(sent_);
    }
    // Answered without the lock. A send either got in before the swap or finds closed_ set, so no
    // sender waits in vain.
    for (const auto& message : unanswered) message->answer(0);
}

std::shared_ptr<sent_message> message_queue::next_sent() {
    if (idle()) return nullptr;
    std::scoped_lock guard(lock_);
    if (sent_.empty()) return nullptr;
    auto message = std::move(sent_.front());
    sent_.pop_front();
    update_filled();
    return message;
}

void message_queue::see(const message_filter& filter) {
    // The caller holds the lock. A look for numbers 0x100 to 0x108 makes just QS_POSTMESSAGE old,
    // since the caller may have missed the other kinds.
    fresh_ &= ~QS_POSTMESSAGE;
    if (filter.everything()) fresh_ &= ~QS_ALLPOSTMESSAGE;
    if (filter.everything()) fresh_ &= ~QS_INPUT;
    if (filter.takes_number(WM_PAINT)) fresh_ &= ~QS_PAINT;
}

std::optional<MSG> message_queue::next(const message_filter& filter, bool remove) {
    if (idle()) return std::nullopt;
    std::scoped_lock guard(lock_);
    see(filter);
    for (auto entry = posted_.begin(); entry != posted_.end(); ++entry) {
        if (entry->arrived > filter.until || !filter.takes(entry->hwnd, entry->message)) continue;
        const MSG message = *entry;
        if (remove && entry->data) removed_ = std::move(*entry);
        if (remove) posted_.erase(entry);
        update_filled();
        return message;
    }
    // Quit comes after all matching posted messages, and the filter isn't asked about it.
    if (quit_) {
        if (remove) quit_ = false;
        update_filled();
        return MSG{nullptr, WM_QUIT, static_cast<WPARAM>(exit_code_), 0, GetTickCount(), {}};
    }
    return std::nullopt;
}

std::optional<MSG> message_queue::next_paint(const message_filter& filter) {
    if (idle() || !filter.takes_number(WM_PAINT)) return std::nullopt;
    std::scoped_lock guard(lock_);
    for (HWND window : updates_)
        if (filter.takes_window(window)) return MSG{window, WM_PAINT, 0, 0, GetTickCount(), {}};
    return std::nullopt;
}

std::shared_ptr<void> message_queue::data_of(const MSG& message) {
    return removed_.lParam == message.lParam ? std::move(removed_.data) : nullptr;
}

std::uint32_t message_queue::arrived(std::uint32_t mask, bool old_too) {
    if (idle()) return 0;
    std::scoped_lock guard(lock_);
    std::uint32_t kinds = 0;
    if (quit_ || !posted_.empty()) kinds |= posted_kinds;
    if (!sent_.empty()) kinds |= QS_SENDMESSAGE;
    if (!inputs_.empty()) kinds |= QS_INPUT;
    if (!updates_.empty()) kinds |= QS_PAINT;
    kinds &= mask;
    // The sender waits for the answer to a sent message, so the message counts until it is handled.
    if (!old_too) kinds &= fresh_ | QS_SENDMESSAGE;
    // If old input waits and a paint request is fresh, a call for both without `old_too` returns
    // QS_PAINT, and the next one 0.
    if (kinds) fresh_ &= ~mask;
    return kinds;
}

}  // namespace win
