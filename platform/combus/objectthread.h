// A thread for objects that others have this program make. Each new object gets one, so that a long call of
// one caller delays nobody else; what the object hands out lives there, too. It ends when the last of them
// has gone.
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
    // That of the calling thread; null for others.
    static std::shared_ptr<object_thread> current();
    ~object_thread();
    object_thread(const object_thread&) = delete;
    object_thread& operator=(const object_thread&) = delete;

    // Also before the thread has begun.
    void post(std::function<void()> work);

    // Of all that have not ended yet.
    static int count() { return running_; }

  private:
    object_thread() = default;
    // What the thread itself needs, which may go on for a moment when nobody has it any more.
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
