#include "win/wait.h"

#include <algorithm>

#include "win/error.h"
#include "win/thread.h"

namespace win {

// Wakes all threads, each of which checks the signal itself: it stays until one takes it.
void waitable::wake_waiters() {
    for (sleeper* waiter : waiters) waiter->wake();
}

namespace {

// Keeps the thread on the objects' lists of waiters, and the objects alive.
class enlisted {
  public:
    enlisted(std::span<waitable* const> objects, sleeper& waiter) : objects_(objects), waiter_(waiter) {
        for (waitable* object : objects_) {
            object->retain();
            std::scoped_lock guard(object->lock);
            object->waiters.push_back(&waiter_);
        }
    }
    ~enlisted() {
        for (waitable* object : objects_) {
            {
                std::scoped_lock guard(object->lock);
                object->waiters.erase(std::find(object->waiters.begin(), object->waiters.end(), &waiter_));
            }
            object->release();
        }
    }
    enlisted(const enlisted&) = delete;
    enlisted& operator=(const enlisted&) = delete;

  private:
    std::span<waitable* const> objects_;
    sleeper& waiter_;
};

std::uint32_t take_any(std::span<waitable* const> objects) {
    for (std::uint32_t index = 0; index < objects.size(); ++index) {
        std::scoped_lock guard(objects[index]->lock);
        if (!objects[index]->is_signalled) continue;
        objects[index]->take();
        return WAIT_OBJECT_0 + index;
    }
    return WAIT_TIMEOUT;
}

// Takes the signals of all objects or of none. All locks are held together, taken in the order of addresses.
std::uint32_t take_all(std::span<waitable* const> objects) {
    std::vector<waitable*> ordered(objects.begin(), objects.end());
    std::sort(ordered.begin(), ordered.end());
    ordered.erase(std::unique(ordered.begin(), ordered.end()), ordered.end());
    std::vector<std::unique_lock<std::mutex>> locks;
    for (waitable* object : ordered) locks.emplace_back(object->lock);
    for (const waitable* object : ordered)
        if (!object->is_signalled) return WAIT_TIMEOUT;
    for (waitable* object : ordered) object->take();
    return WAIT_OBJECT_0;
}

bool message_arrived(thread& me, message_wish wish) {
    bool arrived = me.queue.arrived(wish.kinds, wish.old_too) != 0;
    if ((wish.kinds & QS_TIMER) && !me.timers.empty()) arrived |= me.timers.arrived(wish.old_too);
    return arrived;
}

// Returns the result of the wait, or WAIT_TIMEOUT when it must go on.
std::uint32_t look(std::span<waitable* const> objects, bool all, message_wish wish, thread& me) {
    const auto message = static_cast<std::uint32_t>(objects.size());
    if (!all || objects.empty()) {
        const std::uint32_t result = take_any(objects);
        if (result != WAIT_TIMEOUT) return result;
        return wish.kinds && message_arrived(me, wish) ? message : WAIT_TIMEOUT;
    }
    // With `all`, a message must have come, too. A look makes it old, yet it counts until all are signalled.
    if (wish.kinds && !message_arrived(me, {wish.kinds, true})) return WAIT_TIMEOUT;
    return take_all(objects);
}

}  // namespace

std::uint32_t wait(std::span<waitable* const> objects, bool all, std::uint32_t milliseconds,
                   message_wish wish) {
    thread& me = this_thread();
    std::uint32_t result = look(objects, all, wish, me);
    if (result != WAIT_TIMEOUT || !milliseconds) return result;

    const moment deadline = deadline_after(milliseconds);
    const enlisted waiter(objects, me.sleep);
    while ((result = look(objects, all, wish, me)) == WAIT_TIMEOUT && now() < deadline)
        me.sleep.sleep((wish.kinds & QS_TIMER) ? std::min(deadline, me.timers.next_due()) : deadline);
    return result;
}

void mark_ended(waitable* handle) {
    {
        std::scoped_lock guard(handle->lock);
        handle->is_signalled = true;
        handle->wake_waiters();
    }
    handle->release();
}

namespace {

waitable* event_of(HANDLE handle) {
    auto* object = static_cast<waitable*>(handle);
    if (object && object->what != waitable::kind::thread) return object;
    SetLastError(ERROR_INVALID_HANDLE);
    return nullptr;
}

std::uint32_t wait_for_handles(std::uint32_t count, const HANDLE* handles, bool all,
                               std::uint32_t milliseconds, message_wish wish) {
    if (count > MAXIMUM_WAIT_OBJECTS || (!count && !wish.kinds)) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return WAIT_FAILED;
    }
    waitable* objects[MAXIMUM_WAIT_OBJECTS];
    for (std::uint32_t index = 0; index < count; ++index) {
        objects[index] = static_cast<waitable*>(handles[index]);
        if (objects[index]) continue;
        SetLastError(ERROR_INVALID_HANDLE);
        return WAIT_FAILED;
    }
    return wait({objects, count}, all, milliseconds, wish);
}

}  // namespace

}  // namespace win

using win::waitable;

HANDLE CreateEventW(bool manual_reset, bool signalled) {
    auto* event = new waitable(manual_reset ? waitable::kind::manual_event : waitable::kind::event);
    event->is_signalled = signalled;
    return event;
}

bool SetEvent(HANDLE handle) {
    auto* event = win::event_of(handle);
    if (!event) return false;
    std::scoped_lock guard(event->lock);
    event->is_signalled = true;
    event->wake_waiters();
    return true;
}

bool ResetEvent(HANDLE handle) {
    auto* event = win::event_of(handle);
    if (!event) return false;
    std::scoped_lock guard(event->lock);
    event->is_signalled = false;
    return true;
}

bool CloseHandle(HANDLE handle) {
    if (!handle) {
        SetLastError(ERROR_INVALID_HANDLE);
        return false;
    }
    static_cast<waitable*>(handle)->release();
    return true;
}

std::uint32_t WaitForSingleObject(HANDLE handle, std::uint32_t milliseconds) {
    return win::wait_for_handles(1, &handle, false, milliseconds, {});
}

std::uint32_t WaitForMultipleObjects(std::uint32_t count, const HANDLE* handles, bool all,
                                     std::uint32_t milliseconds) {
    return win::wait_for_handles(count, handles, all, milliseconds, {});
}

std::uint32_t MsgWaitForMultipleObjects(std::uint32_t count, const HANDLE* handles, bool all,
                                        std::uint32_t milliseconds, std::uint32_t wake_mask) {
    return MsgWaitForMultipleObjectsEx(count, handles, milliseconds, wake_mask, all ? MWMO_WAITALL : 0);
}

std::uint32_t MsgWaitForMultipleObjectsEx(std::uint32_t count, const HANDLE* handles,
                                          std::uint32_t milliseconds, std::uint32_t wake_mask,
                                          std::uint32_t flags) {
    if (milliseconds && wake_mask && win::upper_layer && win::upper_layer->idle())
        return WAIT_OBJECT_0 + count;
    return win::wait_for_handles(count, handles, flags & MWMO_WAITALL, milliseconds,
                                 {wake_mask, (flags & MWMO_INPUTAVAILABLE) != 0});
}
