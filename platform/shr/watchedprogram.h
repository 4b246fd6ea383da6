// Another program that works for this one, and ends with it.
//
// It gets a process group of its own. The whole group is ended when the program has ended by itself, when its
// time is over, when its watched_program is destroyed, and when this process dies in whatever way. The
// program gets its arguments as they are, since no shell reads them.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "win/types.h"

namespace shr {

struct program_request {
    // The program, looked for along PATH unless it has a folder, and its arguments.
    std::vector<std::string> words;
    // `NAME=VALUE` is added to our environment or replaces what is there; `NAME` alone is removed.
    std::vector<std::string> environment;
    std::string folder;  // the program's working folder; empty: ours
    // The program's descriptors that are connected to us. Other standard ones lead to /dev/null.
    std::vector<int> pipes;
    std::uint32_t milliseconds = INFINITE;
};

struct program_end {
    enum class reason { exited, crashed, timed_out, stopped } how;
    int code;  // the program's exit code, or the number of the signal that it crashed with
};

class watched_program {
  public:
    // Returns null when there is no such program, or it can't be started.
    static std::unique_ptr<watched_program> start(const program_request& request);
    // Ends the program, without waiting.
    ~watched_program();
    watched_program(const watched_program&) = delete;
    watched_program& operator=(const watched_program&) = delete;

    // Returns our end of a pipe, which is a socket for both directions: `send` with MSG_NOSIGNAL fails when
    // the program has gone. It is closed with this object, or by the caller of take_pipe().
    int pipe(int descriptor) const;
    int take_pipe(int descriptor);
    // Reads until the program closes its end.
    std::string read_rest(int descriptor);

    void stop();
    // Sends SIGTERM to the whole group, which may still do something before it ends.
    void ask_to_end();
    // Waits for the end. Returns nothing when the program still runs after this time.
    std::optional<program_end> wait(std::uint32_t milliseconds = INFINITE);
    // An event that is signalled when the program has ended, for waiting together with messages.
    HANDLE ended() const;
    // Can be read when the program has ended, for callers that poll pipes: its children may keep these open.
    int end_descriptor() const;

  private:
    struct process;
    struct pipe_end {
        int descriptor, ours;
    };
    watched_program() = default;

    std::shared_ptr<process> process_;
    std::vector<pipe_end> pipes_;
};

}  // namespace shr
