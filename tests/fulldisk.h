#pragma once

#include <sys/resource.h>

#include <csignal>

namespace tests {

// Simulates a full disk: in its scope, no file that this program writes grows beyond `most` bytes.
class full_disk {
  public:
    explicit full_disk(rlim_t most) : handler_(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit now{most, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &now);
    }
    ~full_disk() {
        setrlimit(RLIMIT_FSIZE, &before_);
        std::signal(SIGXFSZ, handler_);
    }
    full_disk(const full_disk&) = delete;

  private:
    rlimit before_{};
    void (*const handler_)(int);
};

}  // namespace tests
