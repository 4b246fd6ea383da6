// Starts a program that inherits the three standard files and what it is given, but no other open file and no
// signals that are blocked or ignored.
#pragma once

#include <spawn.h>
#include <sys/types.h>
#include <unistd.h>

#include <string>
#include <vector>

namespace shr {

class clean_start {
  public:
    clean_start();
    ~clean_start();
    clean_start(const clean_start&) = delete;
    clean_start& operator=(const clean_start&) = delete;

    // The started program's descriptor `its`, one of the first few, leads where `ours` does, or nowhere when
    // that is -1.
    void connect(int its, int ours);
    void work_in(const std::string& folder);
    // 0 makes a group of its own.
    void join_group(pid_t group);

    // -1 when there is no such program, or it can't be started.
    pid_t run(std::vector<std::string> words, char* const* environment);

  private:
    posix_spawn_file_actions_t files_;
    posix_spawnattr_t attributes_;
    short flags_ = POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF;
    int last_file_ = STDERR_FILENO;
    std::vector<int> lifted_;
};

}  // namespace shr
