// Tells when another program has saved a file: by writing into it, also without closing it, or by a new file.
#pragma once

#include <atomic>
#include <functional>
#include <string>
#include <thread>

namespace embed {

class file_watch {
  public:
    // Called on a thread of its own, once the file is complete.
    file_watch(const std::string& folder, std::string name, std::function<void()> saved);
    ~file_watch();
    file_watch(const file_watch&) = delete;
    file_watch& operator=(const file_watch&) = delete;

    // False where nothing can be watched.
    explicit operator bool() const { return thread_.joinable(); }
    // Waits, some seconds at most, until `saved` was called for all writes. False if the writing goes on.
    [[nodiscard]] bool settle() const;

  private:
    // What another program has done with the file. After `written` it still has the file open and may go on.
    enum class change { none, written, closed };
    void run();
    change take_events() const;

    const std::string name_;
    const std::function<void()> saved_;
    int changes_ = -1, stop_ = -1;
    std::atomic<bool> is_busy_ = false;  // `saved` is still to be called for events that were read
    std::thread thread_;
};

}  // namespace embed
