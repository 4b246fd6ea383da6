// Calls of controls that somebody has written.
#pragma once

#include "shr/trace.h"
#include "win/guard.h"

namespace embed {

// False when it crashed.
template <class Call>
[[nodiscard]] bool guarded(Call&& call) {
    const auto crash = win::guard(call);
    if (crash) shr_log_exception(&*crash, "a control");
    return !crash;
}

}  // namespace embed
