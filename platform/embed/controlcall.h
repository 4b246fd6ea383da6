// Calls into controls, whose code may crash.
#pragma once

#include "shr/trace.h"
#include "win/guard.h"

namespace embed {

// Returns false after a crash, which it logs.
template <class Call>
[[nodiscard]] bool guarded(Call&& call) {
    const auto crash = win::guard(call);
    if (crash) shr_log_exception(&*crash, "a control");
    return !crash;
}

}  // namespace embed
