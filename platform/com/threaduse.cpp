/*
 * Keeps one record per thread in a thread-local pointer, and sets up OLE and a message filter for
 * as long as the record is attached. `begin` and `end` count users of the record; `attach` and
 * `detach` pair `install` with `remove`, each on the thread that runs them. Counts of active
 * objects go both to the record and to the library's total, which all threads share.
 */
#include "com/threaduse.h"

#include "com/waitingfilter.h"

namespace com {

namespace {

thread_local std::unique_ptr<thread_use> record_here;

}  // namespace

thread_use::thread_use() = default;
thread_use::~thread_use() = default;

thread_use* thread_use::current() { return record_here.get(); }

thread_use& thread_use::begin() {
    if (record_here)
        ++record_here->users_;
    else
        attach(std::make_unique<thread_use>());
    // A new record already counts its first user, so only the other branch adds one.
    return *record_here;
}

int thread_use::end() {
    if (!record_here) return 0;
    if (const int left = --record_here->users_; left > 0) return left;
    // The record is detached before it is destroyed, so that the objects in it find no current record while
    // they end.
    detach();
    return 0;
}

std::unique_ptr<thread_use> thread_use::detach() {
    if (record_here) record_here->remove();
    return std::move(record_here);
}

void thread_use::attach(std::unique_ptr<thread_use> record) {
    detach();
    record_here = std::move(record);
    if (record_here) record_here->install();
}

void thread_use::set_time_out(std::int32_t milliseconds) {
    // Needs the filter, which `install` makes when the record is first attached.
    filter_->time_out = milliseconds < 1 ? waiting_filter::usual_time_out : milliseconds;
}

void thread_use::count_active_object(bool is_new) {
    // A surplus decrease is dropped here, so it doesn't lower the library's total either.
    if (!is_new && active_objects_ == 0) return;
    active_objects_ += is_new ? 1 : -1;
    this_library().count_active_object(is_new);
}

void thread_use::install() {
    OleInitialize(nullptr);
    // A record that was attached before brings its filter along, and with it the time-out.
    if (!filter_) filter_ = make<waiting_filter>();
    CoRegisterMessageFilter(filter_.get(), filter_->before.receive());
}

void thread_use::remove() {
    // Puts back the filter that `install` found, while OLE is still initialized on this thread.
    CoRegisterMessageFilter(std::exchange(filter_->before, {}).get(), nullptr);
    OleUninitialize();
}

void library_use::count(std::atomic<std::uint32_t>& number, bool is_new) {
    std::uint32_t before = number;
    // A failed exchange loads the present number into `before`. If two threads lower a 1, the
    // second then sees 0 and stops.
    while ((is_new || before > 0) &&
           !number.compare_exchange_weak(before, is_new ? before + 1 : before - 1)) {
    }
}

library_use& this_library() {
    static library_use use;
    return use;
}

}  // namespace com
