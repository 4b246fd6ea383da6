#include "win/signals.h"

#include <signal.h>

namespace win {

void keep_signals_away() {
    sigset_t all;
    sigfillset(&all);
    for (const int own : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGTRAP}) sigdelset(&all, own);
    pthread_sigmask(SIG_SETMASK, &all, nullptr);
}

}  // namespace win
