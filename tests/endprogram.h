#pragma once

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

// Ends a program that a test has started. Sends the signal again until the process has ended: a server that
// checks for signals and then waits for work misses one that comes in between.
inline void end_program(pid_t process) {
    for (int round = 0; waitpid(process, nullptr, WNOHANG) == 0; ++round) {
        if (round % 100 == 0) kill(process, round < 3000 ? SIGTERM : SIGKILL);
        usleep(5000);
    }
}
