// Another program that works for this one, and ends with it.
//
// It gets a process group of its own. The whole group is ended when the program has ended by itself, when its
// time is over, when its owner lets it go, and also when this process dies in whatever way. No shell reads
// the words.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "win/types.h"

namespace shr {

struct program_request {
    std::vector<std::string>
        words;  // the program, looked for along PATH unless it has a folder, and its arguments
    // `NAME=VALUE` is added to our environment or takes the place of what is there; `NAME` alone is left out.
    std::vector<std::string> environment;
    std::string folder;  // that it works in; empty: ours
    // Those of its descriptors that lead to us. The three standard ones lead nowhere else; it has no others.
    std::vector<int> pipes;
    std::uint32_t milliseconds = INFINITE;
};

struct program_end {
    enum class reason { exited, crashed, timed_out, stopped } how;
    int code;  // its exit code, or the number of the signal that it crashed with
};

class watched_program {
  public:
    // Null when there is no such program, or it can't be started.
    static std::unique_ptr<watched_program> start(const program_request& request);
    // Ends it, without waiting.
    ~watched_program();
    watched_program(const watched_program&) = delete;
    watched_program& operator=(const watched_program&) = delete;

    // Our end of a pipe, which is a socket: it takes both directions, and who writes with `send` and
    // MSG_NOSIGNAL gets an error when the program has gone. It is closed with this object, or by the caller
    // of take_pipe().
    int pipe(int descriptor) const;
    int take_pipe(int descriptor);
    // All that still comes, until the program closes its end.
    std::string read_rest(int descriptor);

    void stop();
    // By SIGTERM, to all of its group: it may still do something before it ends.
    void ask_to_end();
    // Nothing while it goes on after this time.
    std::optional<program_end> wait(std::uint32_t milliseconds = INFINITE);
    // Signalled once it has ended, for those who wait for messages as well.
    HANDLE ended() const;
    // Can be read from the program's end on, for callers that poll its pipes: programs that it has started
    // may keep these open.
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
