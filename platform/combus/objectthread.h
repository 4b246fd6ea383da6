// A thread for an object that another program has this one make. Each new object gets one, so that a long
// call delays no other caller; objects that it hands out live there, too. It ends with the last of them.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "com/calls.h"

namespace combus {

class object_thread {
  public:
    // Throws a system_error when the system has no thread left.
    static std::shared_ptr<object_thread> start();
    // The object_thread that the calling code runs on; null on any other thread.
    static std::shared_ptr<object_thread> current();
    ~object_thread();
    object_thread(const object_thread&) = delete;
    object_thread& operator=(const object_thread&) = delete;

    // Runs the work on this thread; allowed before the thread has begun.
    void post(std::function<void()> work);

    // How many such threads have not ended yet.
    static int count() { return running_; }

  private:
    object_thread() = default;
    // What the thread itself uses, since it may go on for a moment when its object_thread has been destroyed.
    struct inbox {
        std::mutex lock;
        std::optional<com::home> home;
        std::vector<std::function<void()>> waiting;
        std::weak_ptr<object_thread> owner;
    };
    static void run(const std::shared_ptr<inbox>& own);

    static inline std::atomic<int> running_ = 0;
    static thread_local std::shared_ptr<inbox> here_;
    const std::shared_ptr<inbox> inbox_ = std::make_shared<inbox>();
};

}  // namespace combus
