// The program's process group has a guard: a shell that waits for the end of a pipe which this process holds,
// and then ends the group. The guard starts before the program and is ended with it, so that the group's
// number isn't reused meanwhile. A thread waits for the program, since only the parent learns how it ended.
#include "shr/watchedprogram.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <mutex>
#include <string_view>
#include <utility>

extern "C" {
#include <sys/pidfd.h>  // has no C linkage of its own in some versions of glibc 2.36
}

#include "shr/cleanstart.h"
#include "win/sync.h"

namespace shr {

namespace {

class descriptor {
  public:
    descriptor() = default;
    explicit descriptor(int number) : number_(number) {}
    descriptor(descriptor&& other) noexcept : number_(other.release()) {}
    descriptor& operator=(descriptor other) noexcept {
        std::swap(number_, other.number_);
        return *this;
    }
    ~descriptor() {
        if (number_ >= 0) close(number_);
    }
    int get() const { return number_; }
    int release() { return std::exchange(number_, -1); }

  private:
    int number_ = -1;
};

// Our environment with the changes that are asked for.
class changed_environment {
  public:
    explicit changed_environment(const std::vector<std::string>& changes) {
        for (char** each = environ; *each; ++each)
            if (std::ranges::none_of(changes,
                                     [&](const std::string& change) { return name(change) == name(*each); }))
                all_.push_back(*each);
        for (const std::string& change : changes)
            if (change.find('=') != change.npos) all_.push_back(const_cast<char*>(change.c_str()));
        all_.push_back(nullptr);
    }
    char* const* data() const { return all_.data(); }

  private:
    static std::string_view name(std::string_view entry) { return entry.substr(0, entry.find('=')); }

    std::vector<char*> all_;
};

// Waits for the end of a child process and returns its status.
int collect(pid_t child) {
    int status = 0;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    return status;
}

}  // namespace

// Shared with the thread that waits for the program.
struct watched_program::process {
    ~process() { CloseHandle(ended); }

    bool start(const program_request& request, clean_start& starter);
    void kill_group(program_end::reason reason);
    void watch();

    std::uint32_t milliseconds = INFINITE;
    pid_t guard = -1, program = -1;
    descriptor guarded;  // as long as this is open, the guard waits
    descriptor running;  // can be read once the program has ended
    HANDLE ended = CreateEventW(true, false);

    std::mutex lock;
    std::optional<program_end::reason> killed_for;
    std::optional<program_end> end;
};

bool watched_program::process::start(const program_request& request, clean_start& starter) {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return false;
    const descriptor waiting(ends[0]);
    guarded = descriptor(ends[1]);
    clean_start guard_starter;
    guard_starter.connect(STDIN_FILENO, waiting.get());
    guard_starter.connect(STDOUT_FILENO, -1);
    guard_starter.connect(STDERR_FILENO, -1);
    guard_starter.join_group(0);
    guard = guard_starter.run({"/bin/sh", "-c", "trap '' TERM; read -r end; kill -KILL 0"}, environ);
    if (guard < 0) return false;

    starter.join_group(guard);
    program = starter.run(request.words, changed_environment(request.environment).data());
    if (program >= 0) running = descriptor(pidfd_open(program, 0));
    if (running.get() >= 0) return true;
    kill(-guard, SIGKILL);
    collect(guard);
    if (program >= 0) collect(program);
    return false;
}

void watched_program::process::kill_group(program_end::reason reason) {
    const std::scoped_lock holding(lock);
    if (end) return;
    if (!killed_for) killed_for = reason;
    kill(-guard, SIGKILL);
}

void watched_program::process::watch() {
    const std::uint32_t begun = GetTickCount();
    pollfd waited{running.get(), POLLIN, 0};
    for (int answer = -1; answer < 0;) {
        const std::uint32_t left = milliseconds - std::min(milliseconds, GetTickCount() - begun);
        answer = poll(&waited, 1, milliseconds == INFINITE ? -1 : static_cast<int>(std::min(left, 1U << 30)));
        if (answer == 0) kill_group(program_end::reason::timed_out);
    }
    const int status = collect(program);

    const std::scoped_lock holding(lock);
    kill(-guard, SIGKILL);
    collect(guard);
    if (WIFEXITED(status))
        end = {program_end::reason::exited, WEXITSTATUS(status)};
    else
        end = {killed_for.value_or(program_end::reason::crashed), WTERMSIG(status)};
    SetEvent(ended);
}

std::unique_ptr<watched_program> watched_program::start(const program_request& request) {
    if (request.words.empty()) return nullptr;
    std::unique_ptr<watched_program> result(new watched_program);
    clean_start starter;
    std::vector<descriptor> its_ends;
    for (int its : request.pipes) {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return nullptr;
        result->pipes_.push_back({its, ends[0]});
        starter.connect(its, its_ends.emplace_back(ends[1]).get());
    }
    for (int its = STDIN_FILENO; its <= STDERR_FILENO; ++its)
        if (std::ranges::find(request.pipes, its) == request.pipes.end()) starter.connect(its, -1);
    if (!request.folder.empty()) starter.work_in(request.folder);

    const auto started = std::make_shared<process>();
    started->milliseconds = request.milliseconds;
    if (!started->start(request, starter)) return nullptr;
    auto watch = [](void* argument) -> std::uint32_t {
        const std::unique_ptr<std::shared_ptr<process>> watched(
            static_cast<std::shared_ptr<process>*>(argument));
        (*watched)->watch();
        return 0;
    };
    auto watched = std::make_unique<std::shared_ptr<process>>(started);
    std::uint32_t thread_id;
    const HANDLE thread = CreateThread(0, watch, watched.get(), &thread_id);
    if (!thread) {
        started->kill_group(program_end::reason::stopped);
        started->watch();
        return nullptr;
    }
    watched.release();
    CloseHandle(thread);
    result->process_ = started;
    return result;
}

watched_program::~watched_program() {
    if (process_) stop();
    for (const pipe_end& each : pipes_)
        if (each.ours >= 0) close(each.ours);
}

int watched_program::pipe(int descriptor) const {
    const auto found = std::ranges::find(pipes_, descriptor, &pipe_end::descriptor);
    return found == pipes_.end() ? -1 : found->ours;
}

int watched_program::take_pipe(int descriptor) {
    const auto found = std::ranges::find(pipes_, descriptor, &pipe_end::descriptor);
    return found == pipes_.end() ? -1 : std::exchange(found->ours, -1);
}

std::string watched_program::read_rest(int descriptor) {
    std::string result;
    char piece[4096];
    for (ssize_t count; (count = read(pipe(descriptor), piece, sizeof piece)) != 0;) {
        if (count > 0)
            result.append(piece, static_cast<std::size_t>(count));
        else if (errno != EINTR)
            break;
    }
    return result;
}

void watched_program::stop() { process_->kill_group(program_end::reason::stopped); }

void watched_program::ask_to_end() {
    const std::scoped_lock holding(process_->lock);
    if (!process_->end) kill(-process_->guard, SIGTERM);
}

std::optional<program_end> watched_program::wait(std::uint32_t milliseconds) {
    if (WaitForSingleObject(process_->ended, milliseconds) != WAIT_OBJECT_0) return std::nullopt;
    const std::scoped_lock holding(process_->lock);
    return process_->end;
}

HANDLE watched_program::ended() const { return process_->ended; }
int watched_program::end_descriptor() const { return process_->running.get(); }

}  // namespace shr
