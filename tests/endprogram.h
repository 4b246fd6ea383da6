// Ends programs that tests have started.
#pragma once

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

// Asks until it has ended: servers look for signals and then wait for work, and one that comes in between is
// noticed with the next.
inline void end_program(pid_t process) {
    for (int round = 0; waitpid(process, nullptr, WNOHANG) == 0; ++round) {
        if (round % 100 == 0) kill(process, round < 3000 ? SIGTERM : SIGKILL);
        usleep(5000);
    }
}
