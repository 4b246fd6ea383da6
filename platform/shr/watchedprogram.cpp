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
#include <system_error>
#include <thread>
#include <utility>

extern "C" {
#include <sys/pidfd.h>  // has no C linkage of its own in some versions of glibc 2.36
}

#include "shr/cleanstart.h"
#include "win/file.h"
#include "win/sync.h"

namespace shr {

// Shared with the thread that waits for the program.
struct watched_program::process {
    ~process() { CloseHandle(ended); }

    bool start(const program_request& request, clean_start& starter);
    void kill_group(program_end::reason reason);
    void watch();

    std::uint32_t milliseconds = INFINITE;
    pid_t guard = -1, program = -1;
    win::file guarded;  // as long as this is open, the guard waits
    win::file running;  // can be read once the program has ended
    HANDLE ended = CreateEventW(true, false);

    std::mutex lock;
    std::optional<program_end::reason> killed_for;
    std::optional<program_end> end;
};

bool watched_program::process::start(const program_request& request, clean_start& starter) {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return false;
    const win::file waiting(ends[0], false);
    guarded = win::file(ends[1], false);
    clean_start guard_starter;
    guard_starter.connect(STDIN_FILENO, waiting.descriptor());
    guard_starter.connect(STDOUT_FILENO, -1);
    guard_starter.connect(STDERR_FILENO, -1);
    guard_starter.join_group(0);
    guard = guard_starter.run({"/bin/sh", "-c", "trap '' TERM; read -r end; kill -KILL 0"});
    if (guard < 0) return false;

    starter.join_group(guard);
    program = starter.run(request.words, request.environment);
    if (program >= 0) running = win::file(pidfd_open(program, 0), false);
    if (running) return true;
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
    pollfd waited{running.descriptor(), POLLIN, 0};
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
    std::vector<win::file> its_ends;
    for (int its : request.pipes) {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return nullptr;
        result->pipes_.push_back({its, ends[0]});
        starter.connect(its, its_ends.emplace_back(ends[1], false).descriptor());
    }
    for (int its = STDIN_FILENO; its <= STDERR_FILENO; ++its)
        if (std::ranges::find(request.pipes, its) == request.pipes.end()) starter.connect(its, -1);
    if (!request.folder.empty()) starter.work_in(request.folder);

    const auto started = std::make_shared<process>();
    started->milliseconds = request.milliseconds;
    if (!started->start(request, starter)) return nullptr;
    try {
        std::thread([started] { started->watch(); }).detach();
    } catch (const std::system_error&) {
        started->kill_group(program_end::reason::stopped);
        started->watch();
        return nullptr;
    }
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
int watched_program::end_descriptor() const { return process_->running.descriptor(); }

}  // namespace shr
