// One signal handler for all faults jumps to the innermost guard of its thread. It runs on a stack of its
// own, so that it works after the thread's stack has run out. Threads that already have such a stack keep it.
#include "win/guard.h"

#include <cxxabi.h>
#include <setjmp.h>
#include <signal.h>
#include <sys/mman.h>
#include <ucontext.h>

#include <algorithm>
#include <cstring>
#include <exception>
#include <vector>

#include "win/thread.h"

namespace win {

namespace {
thread_local bool in_runtime_code;
}

struct guard_frame {
    // Leaves `place` uninitialised: clearing it would take longer than all the rest.
    guard_frame(guard_frame* outer_frame, win_exception* record, std::size_t messages)
        : outer(outer_frame), exception(record), handling(messages) {}

    guard_frame* outer;
    win_exception* exception;
    bool was_runtime_code = in_runtime_code;
    std::size_t handling;  // how many messages were being handled
    std::size_t works = this_thread().works.size();
    std::vector<std::pair<CRITICAL_SECTION*, std::uint32_t>> held;  // locks, with their depths
    sigjmp_buf place;
};

namespace {

constexpr std::size_t signal_stack_size = 128 * 1024;
constexpr int faults[] = {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT};
struct sigaction previous[NSIG];
struct sigaction of_runtimes;  // the handler for SIGSEGV that another language's runtime has put over ours

std::uint32_t arithmetic_code(int detail) {
    switch (detail) {
        case FPE_INTDIV:
        case FPE_INTOVF: return EXCEPTION_INT_DIVIDE_BY_ZERO;
        case FPE_FLTDIV: return EXCEPTION_FLT_DIVIDE_BY_ZERO;
        default: return EXCEPTION_FLT_INVALID_OPERATION;
    }
}

// An address near the stack pointer is inaccessible only when the stack has run out.
bool stack_ran_out(const void* accessed, const ucontext_t& state) {
    const auto distance = reinterpret_cast<std::intptr_t>(accessed) - state.uc_mcontext.gregs[REG_RSP];
    return distance > -0x10000 && distance < 0x10000;
}

void describe(win_exception& exception, int signal, const siginfo_t& info, const ucontext_t& state) {
    exception = {};
    exception.address = reinterpret_cast<void*>(state.uc_mcontext.gregs[REG_RIP]);
    switch (signal) {
        case SIGSEGV:
            exception.accessed = info.si_addr;
            exception.code =
                stack_ran_out(info.si_addr, state) ? EXCEPTION_STACK_OVERFLOW : EXCEPTION_ACCESS_VIOLATION;
            break;
        case SIGBUS:
            exception.accessed = info.si_addr;
            exception.code = EXCEPTION_IN_PAGE_ERROR;
            break;
        case SIGILL: exception.code = EXCEPTION_ILLEGAL_INSTRUCTION; break;
        case SIGFPE: exception.code = arithmetic_code(info.si_code); break;
        default: exception.code = EXCEPTION_ABORTED;
    }
}

// Does what would happen without guards. Once the default action is restored, the fault comes again.
void pass_on(const struct sigaction& action, int signal, siginfo_t* info, void* state) {
    if (action.sa_flags & SA_SIGINFO)
        action.sa_sigaction(signal, info, state);
    else if (action.sa_handler != SIG_DFL && action.sa_handler != SIG_IGN)
        action.sa_handler(signal);
    else
        sigaction(signal, &action, nullptr);
}

void on_fault(int signal, siginfo_t* info, void* state) {
    guard_frame* frame = local.guard;
    if (!frame) return pass_on(previous[signal], signal, info, state);
    describe(*frame->exception, signal, *info, *static_cast<ucontext_t*>(state));
    // The signal mask is restored here and not by the jump, so that entering a guard needs no system call.
    pthread_sigmask(SIG_SETMASK, &static_cast<ucontext_t*>(state)->uc_sigmask, nullptr);
    siglongjmp(frame->place, 1);
}

void on_fault_before_runtimes(int signal, siginfo_t* info, void* state) {
    const bool is_ours =
        local.guard && !in_runtime_code && stack_ran_out(info->si_addr, *static_cast<ucontext_t*>(state));
    if (is_ours) return on_fault(signal, info, state);
    pass_on(of_runtimes, signal, info, state);
}

bool install_handlers() {
    struct sigaction action {};
    action.sa_sigaction = on_fault;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (int signal : faults) sigaction(signal, &action, &previous[signal]);
    return true;
}

void provide_signal_stack() {
    local.signal_stack_ready = true;
    stack_t present;
    if (sigaltstack(nullptr, &present) != 0 || !(present.ss_flags & SS_DISABLE)) return;
    void* memory = mmap(nullptr, signal_stack_size, PROT_READ | PROT_WRITE,
                        MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (memory == MAP_FAILED) return;
    const stack_t own{memory, 0, signal_stack_size};
    sigaltstack(&own, nullptr);
    this_thread().signal_stack = memory;
}

void describe_thrown(win_exception& exception, const char* text) {
    exception = {};
    exception.code = EXCEPTION_CPP;
    std::strncpy(exception.message, text, sizeof exception.message - 1);
}

// Restores the thread's state from before the call: releases its locks, and answers its messages.
void restore(guard_frame& frame) {
    local.guard = frame.outer;
    in_runtime_code = frame.was_runtime_code;
    for (CRITICAL_SECTION *section = local.held, *next; section; section = next) {
        next = section->next_held;
        const auto kept = std::find_if(frame.held.begin(), frame.held.end(),
                                       [&](const auto& entry) { return entry.first == section; });
        section->depth = kept == frame.held.end() ? 1 : kept->second;
        if (kept == frame.held.end()) LeaveCriticalSection(section);
    }
    answer_abandoned(this_thread(), frame.handling);
    this_thread().works.resize(frame.works);
}

}  // namespace

// The new runtime must find the former runtime's handler, not ours, which would pass faults on to both.
runtime_start::runtime_start() {
    (void)guard([] {});  // installs the guards' own handlers; an empty call can't fail
    if (of_runtimes.sa_sigaction) sigaction(SIGSEGV, &of_runtimes, nullptr);
}
runtime_start::~runtime_start() {
    struct sigaction action {};
    action.sa_sigaction = on_fault_before_runtimes;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    sigaction(SIGSEGV, &action, &of_runtimes);
}

runtime_code::runtime_code() { in_runtime_code = true; }
runtime_code::~runtime_code() { in_runtime_code = false; }

void drop_signal_stack(thread& ended) {
    local.signal_stack_ready = false;
    if (!ended.signal_stack) return;
    const stack_t none{nullptr, SS_DISABLE, 0};
    sigaltstack(&none, nullptr);
    munmap(ended.signal_stack, signal_stack_size);
}

bool run_guarded(void (*call)(void* context), void* context, win_exception* exception) {
    [[maybe_unused]] static const bool installed = install_handlers();
    if (!local.signal_stack_ready) provide_signal_stack();
    guard_frame frame(local.guard, exception, this_thread().handling.size());
    for (CRITICAL_SECTION* section = local.held; section; section = section->next_held)
        frame.held.emplace_back(section, section->depth);
    local.guard = &frame;
    if (sigsetjmp(frame.place, 0) == 0) {
        try {
            call(context);
            local.guard = frame.outer;
            return true;
        } catch (const abi::__forced_unwind&) {  // the thread is being ended
            local.guard = frame.outer;
            throw;
        } catch (const std::exception& thrown) {
            describe_thrown(*frame.exception, thrown.what());
        } catch (...) {
            describe_thrown(*frame.exception, "");
        }
    }
    restore(frame);
    return false;
}

}  // namespace win
