/*
 * Queues one-way calls by the hash of their target and works each queue off on one detached
 * thread. `add` starts that thread when it finds the queue empty; `run` erases the queue when
 * nothing is left. Both hold `lock_` while they touch the queues, but not while a call runs.
 */
#include "orb/network/postedcalls.h"

#include <omniORB4/internal/omniIdentity.h>

#include <exception>
#include <thread>

#include "orb/network/outgoing.h"

namespace orb {

bool posted_calls::is_for(CORBA::Object_ptr target, const request& call) {
    if (!call.one_way || CORBA::is_nil(target)) return false;
    const omni_tracedmutex_lock lock(*omni::internalLock);
    return target->_PR_getobj()->_identity()->inThisAddressSpace();
}

outcome posted_calls::add(CORBA::Object_ptr target, const request& call) try {
    const CORBA::ULong object = target->_hash(UINT32_MAX);
    const std::scoped_lock lock(lock_);
    std::deque<posted>& waiting = waiting_[object];
    // A thread that works for the object already goes on with this call.
    if (waiting.empty()) std::thread(&posted_calls::run, this, object).detach();
    waiting.push_back({CORBA::Object::_duplicate(target), call});
    return {};
} catch (const std::exception&) {
    return refused(failure::no_resources);
}

void posted_calls::run(CORBA::ULong object) {
    std::unique_lock lock(lock_);
    // The running call stays in front until it has ended: an empty queue would make `add` start a
    // second thread.
    for (std::deque<posted>& waiting = waiting_[object]; !waiting.empty(); waiting.pop_front()) {
        const posted& next = waiting.front();  // stays where it is while others are added
        lock.unlock();
        static_cast<void>(invoke(next.target, next.call, objects_));
        lock.lock();
    }
    waiting_.erase(object);
}

}  // namespace orb
