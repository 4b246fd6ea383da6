#include "win/signals.h"

#include <signal.h>

namespace win {

void keep_signals_away() {
    sigset_t all;
    sigfillset(&all);
    for (const int own : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP}) sigdelset(&all, own);
    pthread_sigmask(SIG_SETMASK, &all, nullptr);
}

// Installs an empty handler instead of SIG_IGN, which child processes would inherit.
void outlive_readers() {
    struct sigaction now;
    if (sigaction(SIGPIPE, nullptr, &now) != 0 || now.sa_handler != SIG_DFL) return;
    struct sigaction action {};
    action.sa_handler = [](int) {};
    action.sa_flags = SA_RESTART | SA_ONSTACK;
    sigaction(SIGPIPE, &action, nullptr);
}

}  // namespace win
