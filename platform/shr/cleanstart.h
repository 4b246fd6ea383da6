// Starts a program with only the standard files and given descriptors. It has no signals blocked, and SIGPIPE
// ends it as usual.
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

    // Makes our descriptor `ours` the program's `its`, one of the first few; -1 stands for /dev/null.
    void connect(int its, int ours);
    void work_in(const std::string& folder);
    // Puts the program into a process group; 0 makes a new one.
    void join_group(pid_t group);

    // The program gets our environment with these changes: `NAME=VALUE` is added or replaces what is there,
    // `NAME` alone is removed. Returns the process id, or -1 when there is no such program or it can't be
    // started.
    pid_t run(std::vector<std::string> words, std::vector<std::string> changes = {});

  private:
    posix_spawn_file_actions_t files_;
    posix_spawnattr_t attributes_;
    short flags_ = POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF;
    int last_file_ = STDERR_FILENO;
    std::vector<int> lifted_;
};

// Waits for the end of a child process and returns its status.
int collect(pid_t child);

}  // namespace shr
