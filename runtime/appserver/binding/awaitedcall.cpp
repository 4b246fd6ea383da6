#include "awaitedcall.h"

#include <chrono>

#include "callchain.h"

namespace appserver {

using namespace std::chrono_literals;

// The time as bytes that sort like it. All servers must agree on which call is the latest.
static std::string time_as_text() {
    const auto now = std::chrono::system_clock::now().time_since_epoch() / 1us;
    std::string text;
    for (int shift = 56; shift >= 0; shift -= 8) text += static_cast<char>(now >> shift);
    return text;
}

// Reads the time and the instance id of a call. Programs of others may answer, too, so the length is limited.
static std::string read_latest(orb::stream& from) {
    constexpr std::uint32_t longest = 100;
    std::string latest;
    const std::uint32_t count = from.read_count(1);
    if (count > longest) from.fail(orb::failure::imp_limit);
    while (latest.size() < count && from.status() == orb::failure::none)
        latest += static_cast<char>(from.read_octet());
    return latest;
}

awaited_call::entry::entry(awaited_call* of, orb::handle called) : of_(of) {
    if (!of) return;
    const std::scoped_lock lock(of->lock_);
    of->called_ = held_reference::copy_of(called);
    of->begin_ = time_as_text() + of->instance_;
    of->since_ = std::chrono::steady_clock::now();
}

awaited_call::entry::~entry() {
    if (!of_) return;
    const std::scoped_lock lock(of_->lock_);
    of_->called_ = {};
    of_->begin_.clear();
}

bool awaited_call::lasts(std::chrono::seconds time) const {
    const std::scoped_lock lock(lock_);
    return called_ && std::chrono::steady_clock::now() - since_ >= time;
}

std::string awaited_call::latest_in_ring(const std::string& instances) const {
    held_reference called;
    std::string begin;
    {
        const std::scoped_lock lock(lock_);
        called = held_reference::copy_of(called_.get());
        begin = begin_;
    }
    if (!called || instances.starts_with(instance_)) return begin;
    if (is_in_chain(instances, instance_)) return {};  // a ring, but without the caller
    std::string latest(waits_for_stranger);            // unless the program answers
    static_cast<void>(orb::open_adapter()->invoke(
        called.get(), {.operation = std::string(ring_question),
                       .arguments = [&](orb::stream& to) { to.write_octets(instances + instance_); },
                       .reply =
                           [&](const orb::outcome& done, orb::stream& from) {
                               if (done) latest = read_latest(from);
                           },
                       .time_limit = 2s}));
    // All calls of the ring were waiting at one moment only if this one still is.
    const std::scoped_lock lock(lock_);
    return latest.empty() || begin != begin_ ? std::string() : std::max(latest, begin);
}

}  // namespace appserver
