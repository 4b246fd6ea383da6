/*
 * Keeps a map from each waiting caller to the instance it waits for. Before a link is added, its
 * chain is followed, so the map never holds a ring and the walk ends.
 */
#include "waitingcalls.h"

namespace appserver {

std::unique_ptr<waiting_calls::entry> waiting_calls::begin(const std::string& caller,
                                                           const std::string& called) {
    const std::scoped_lock lock(lock_);
    for (const std::string* each = &called; each;) {
        // With a waiting for b, begin(b, a) goes from a to b and gives null.
        if (*each == caller) return nullptr;
        const auto next = waits_for_.find(*each);
        each = next == waits_for_.end() ? nullptr : &next->second;
    }
    waits_for_[caller] = called;
    return std::make_unique<entry>(*this, caller, called);
}

// A caller whose time was up may wait for another one already.
waiting_calls::entry::~entry() {
    const std::scoped_lock lock(owner_.lock_);
    const auto found = owner_.waits_for_.find(caller_);
    if (found != owner_.waits_for_.end() && found->second == called_) owner_.waits_for_.erase(found);
}

}  // namespace appserver
