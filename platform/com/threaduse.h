// A thread's use of components: how long its calls wait, and how many objects it has in use.
//
// The record lasts from the thread's first `begin` to the last `end`, or to the end of the thread. `detach`
// and `attach` move it to another thread.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "com/calls.h"

namespace com {

// Base of what other layers keep in the record.
struct thread_part {
    virtual ~thread_part() = default;
};

class waiting_filter;

class thread_use {
  public:
    thread_use();
    ~thread_use();

    // The calling thread's record; null when it has none.
    static thread_use* current();
    // Makes the calling thread's record, or counts one more user of it.
    static thread_use& begin();
    // Counts one user less, and returns how many are left.
    static int end();

    // Takes the record from the calling thread. Null when it has none.
    static std::unique_ptr<thread_use> detach();
    static void attach(std::unique_ptr<thread_use> record);

    // Milliseconds that a call may wait for its answer; below 1 means the usual five minutes.
    void set_time_out(std::int32_t milliseconds);

    // How many objects of other components the thread holds, storages included.
    std::uint32_t active_objects() const { return active_objects_; }
    void count_active_object(bool is_new);

    std::unique_ptr<thread_part> documents, clipboard;

  private:
    void install();
    void remove();

    int users_ = 1;
    std::uint32_t active_objects_ = 0;
    reference<waiting_filter> filter_;
};

// Counts what keeps this library loaded in a program that uses its classes. Counts never fall below 0.
class library_use {
  public:
    void lock(bool is_new) { count(locks_, is_new); }
    void count_object(bool is_new) { count(objects_, is_new); }  // an object of one of these classes
    // an object of another component, held by any thread
    void count_active_object(bool is_new) { count(active_, is_new); }
    void stay() { stays_ = true; }  // from now on it can't be unloaded
    bool is_over() const { return locks_ == 0 && objects_ == 0 && active_ == 0 && !stays_; }

  private:
    static void count(std::atomic<std::uint32_t>& number, bool is_new);

    std::atomic<std::uint32_t> locks_ = 0, objects_ = 0, active_ = 0;
    std::atomic<bool> stays_ = false;
};
library_use& this_library();

}  // namespace com
