#include "shr/cleanstart.h"

#include <fcntl.h>
#include <signal.h>

#include <algorithm>
#include <cstdio>

namespace shr {

namespace {

// Our descriptors are first moved above this, since setting the program's could overwrite them.
constexpr int above_its = 64;

}  // namespace

clean_start::clean_start() {
    posix_spawn_file_actions_init(&files_);
    posix_spawnattr_init(&attributes_);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes_, &signals);
    sigaddset(&signals, SIGPIPE);
    posix_spawnattr_setsigdefault(&attributes_, &signals);
}

clean_start::~clean_start() {
    for (int each : lifted_) close(each);
    posix_spawnattr_destroy(&attributes_);
    posix_spawn_file_actions_destroy(&files_);
}

void clean_start::connect(int its, int ours) {
    if (ours < 0) {
        posix_spawn_file_actions_addopen(&files_, its, "/dev/null", O_RDWR, 0);
    } else {
        lifted_.push_back(fcntl(ours, F_DUPFD_CLOEXEC, above_its));
        posix_spawn_file_actions_adddup2(&files_, lifted_.back(), its);
    }
    for (int between = last_file_ + 1; between < its; ++between)
        posix_spawn_file_actions_addclose(&files_, between);
    last_file_ = std::max(last_file_, its);
}

void clean_start::work_in(const std::string& folder) {
    posix_spawn_file_actions_addchdir_np(&files_, folder.c_str());
}

void clean_start::join_group(pid_t group) {
    posix_spawnattr_setpgroup(&attributes_, group);
    flags_ |= POSIX_SPAWN_SETPGROUP;
}

// A parent process may have left SIGCHLD ignored. Then the system wouldn't tell how a started program ends.
static void hear_of_ends() {
    struct sigaction now;
    if (sigaction(SIGCHLD, nullptr, &now) == 0 && now.sa_handler == SIG_IGN) signal(SIGCHLD, SIG_DFL);
}

pid_t clean_start::run(std::vector<std::string> words, char* const* environment) {
    if (std::ranges::find(lifted_, -1) != lifted_.end()) return -1;
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    // Our buffered output has to come before that of the program.
    std::fflush(stdout);
    posix_spawn_file_actions_addclosefrom_np(&files_, last_file_ + 1);
    posix_spawnattr_setflags(&attributes_, flags_);
    hear_of_ends();
    pid_t child;
    return posix_spawnp(&child, arguments[0], &files_, &attributes_, arguments.data(), environment) == 0
               ? child
               : -1;
}

}  // namespace shr
