// Tells when somebody has saved a file, whether he rewrites it or puts another in its place.
#pragma once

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

  private:
    void run();
    bool names_the_file() const;

    const std::string name_;
    const std::function<void()> saved_;
    int changes_ = -1, stop_ = -1;
    std::thread thread_;
};

}  // namespace embed
