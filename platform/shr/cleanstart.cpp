/*
 * Starts child programs with posix_spawnp. The constructor, connect(), work_in() and join_group()
 * mostly record what is to happen; run() adds the last action and starts the child, where the file
 * actions are carried out in the order of recording. So the setup has to come before run(), which
 * also reports a descriptor that connect() couldn't copy.
 */
#include "shr/cleanstart.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <string_view>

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
    // The set is used twice: empty as the mask, then with SIGPIPE as the signals to reset. An
    // ignored signal would otherwise stay ignored in the new program.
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
        // Opened for both directions, since `its` may be an input or an output.
        posix_spawn_file_actions_addopen(&files_, its, "/dev/null", O_RDWR, 0);
    } else {
        lifted_.push_back(fcntl(ours, F_DUPFD_CLOEXEC, above_its));
        posix_spawn_file_actions_adddup2(&files_, lifted_.back(), its);
    }
    // Closes the gap below `its`. After connect(3, a), connect(5, b) closes 4; a later connect(4,
    // c) can still fill it.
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

// The result points into the texts, which have to stay unchanged while it is used. A null ends the
// list, as exec expects.
static std::vector<char*> pointers(std::vector<std::string>& texts) {
    std::vector<char*> result;
    for (std::string& each : texts) result.push_back(each.data());
    result.push_back(nullptr);
    return result;
}

// Drops each inherited entry that a change names, then adds the changes that have a "=". With
// {"A=1", "B"} the old A and B go, and only A=1 is added.
static std::vector<std::string> changed_environment(std::vector<std::string> changes) {
    const auto name = [](std::string_view entry) { return entry.substr(0, entry.find('=')); };
    std::vector<std::string> all;
    for (char** each = environ; *each; ++each)
        if (std::ranges::find(changes, name(*each), name) == changes.end()) all.push_back(*each);
    for (std::string& each : changes)
        if (each.find('=') != each.npos) all.push_back(std::move(each));
    return all;
}

pid_t clean_start::run(std::vector<std::string> words, std::vector<std::string> changes) {
    if (std::ranges::find(lifted_, -1) != lifted_.end()) return -1;
    std::vector<std::string> environment = changed_environment(std::move(changes));
    // Our buffered output has to come before that of the program.
    std::fflush(stdout);
    // This has to be the last file action: earlier it would close the lifted copies before they
    // are put in place.
    posix_spawn_file_actions_addclosefrom_np(&files_, last_file_ + 1);
    posix_spawnattr_setflags(&attributes_, flags_);
    hear_of_ends();
    pid_t child;
    // `words` needs at least the program's name. Failure comes back as the result, not through
    // errno.
    const int failure = posix_spawnp(&child, words[0].c_str(), &files_, &attributes_, pointers(words).data(),
                                     pointers(environment).data());
    return failure ? -1 : child;
}

int collect(pid_t child) {
    int status = 0;
    // A signal may interrupt the wait, which then starts again.
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    return status;
}

}  // namespace shr
