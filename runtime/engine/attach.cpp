// What happens when the runtime is loaded.
#include <cerrno>
#include <csignal>

#include <ucontext.h>

#include "engine/engine.h"
#include "messages.h"
#include "win/module.h"

namespace {

HMODULE own_module;
struct sigaction previous_handler;

// Switches floating-point traps off, since the instruction runs again when the handler returns.
void mask_arithmetic_traps(void* state) {
    constexpr std::uint32_t masks = 0x1F80, flags = 0x3F;
    fpregset_t registers = static_cast<ucontext_t*>(state)->uc_mcontext.fpregs;
    registers->mxcsr = (registers->mxcsr | masks) & ~flags;
    registers->cwd |= flags;
    registers->swd &= static_cast<std::uint16_t>(~(flags | 0x80));
}

// Floating-point faults only leave ERANGE behind. Integer division by zero has no result to go on with: it
// goes to the handler that was there before.
void vmFpeSignalHandler(int signal, siginfo_t* info, void* state) {
    bool integer_fault = info->si_code == FPE_INTDIV || info->si_code == FPE_INTOVF;
    if (!integer_fault) {
        if (info->si_code > 0) mask_arithmetic_traps(state);
        errno = ERANGE;
    } else if (previous_handler.sa_flags & SA_SIGINFO) {
        previous_handler.sa_sigaction(signal, info, state);
    } else if (previous_handler.sa_handler != SIG_DFL && previous_handler.sa_handler != SIG_IGN) {
        previous_handler.sa_handler(signal);
    } else {
        std::signal(signal, SIG_DFL);
    }
}

void install_arithmetic_handler() {
    struct sigaction action {};
    action.sa_sigaction = vmFpeSignalHandler;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    sigaction(SIGFPE, &action, &previous_handler);
}

__attribute__((constructor)) void attach() { vmProcessAttach(win::module_of(&own_module)); }

}  // namespace

std::uint32_t vmProcessAttach(HMODULE module) {
    own_module = module;
    engine::register_messages();
    install_arithmetic_handler();
    return 1;
}

// Called by hosts. Sessions and threads have freed what they had, so there is nothing to do.
std::uint32_t vmProcessDetach(std::uint32_t) { return 1; }

HMODULE vmGetInstance() { return own_module; }
