// Turns a crash in foreign code into a result.
//
// guard() runs a call. When the call crashes (bad access, stack overflow, arithmetic fault, abort) or lets a
// C++ exception out, the guard ends it there and returns a record of what happened. When guards are nested,
// the innermost one does so.
//
// A crash skips the destructors of the frames it ends: memory they own is lost. Critical sections that this
// thread took inside the call are released, and senders whose messages it was handling get the answer 0.
// Other locks are not known here: never call foreign code while holding one.
//
// Crashes outside a guard go to the signal handlers that were installed before.
#pragma once

#include <optional>

#include "win/types.h"

struct win_exception {
    std::uint32_t code;
    void* address;      // of the instruction, when known
    void* accessed;     // the memory that the instruction accessed, for access violations
    char message[112];  // the text of a C++ exception, else empty
};

inline constexpr std::uint32_t EXCEPTION_ACCESS_VIOLATION = 0xC0000005;
inline constexpr std::uint32_t EXCEPTION_IN_PAGE_ERROR = 0xC0000006;
inline constexpr std::uint32_t EXCEPTION_ILLEGAL_INSTRUCTION = 0xC000001D;
inline constexpr std::uint32_t EXCEPTION_FLT_DIVIDE_BY_ZERO = 0xC000008E;
inline constexpr std::uint32_t EXCEPTION_FLT_INVALID_OPERATION = 0xC0000090;
inline constexpr std::uint32_t EXCEPTION_INT_DIVIDE_BY_ZERO = 0xC0000094;
inline constexpr std::uint32_t EXCEPTION_STACK_OVERFLOW = 0xC00000FD;
inline constexpr std::uint32_t EXCEPTION_ABORTED = 0x40000015;
inline constexpr std::uint32_t EXCEPTION_CPP = 0xE06D7363;

namespace win {

// Returns true when the call has returned normally; otherwise `exception` is filled.
bool run_guarded(void (*call)(void* context), void* context, win_exception* exception);

template <class Call>
std::optional<win_exception> guard(Call&& call) {
    auto run = [&call] { call(); };
    win_exception exception;
    if (run_guarded([](void* context) { (*static_cast<decltype(run)*>(context))(); }, &run, &exception))
        return std::nullopt;
    return exception;
}

// Surrounds the start of another language's runtime, such as .NET's, which installs its own fault handlers
// over those of the guards, to turn faults in its code into errors. Those would also end the process when the
// stack runs out in any other code; after this scope such an overflow goes to the guards again.
class runtime_start {
  public:
    runtime_start();
    ~runtime_start();
    runtime_start(const runtime_start&) = delete;
    runtime_start& operator=(const runtime_start&) = delete;
};
// Marks that the thread runs code of another language's runtime, which then handles a stack overflow itself.
class runtime_code {
  public:
    runtime_code();
    ~runtime_code();
    runtime_code(const runtime_code&) = delete;
    runtime_code& operator=(const runtime_code&) = delete;
};

}  // namespace win
