// Helpers for functions by which native libraries use a control.
#pragma once

#include <memory>

#include "ole/control.h"
#include "ole/controlcodes.h"

namespace ole {

// Holds the control, since its events may end it. A step that returns nothing always succeeds.
template <typename Step>
outcome outcome_of(control& own, Step step) {
    const std::shared_ptr<control> kept = own.shared_from_this();
    if constexpr (std::is_void_v<std::invoke_result_t<Step, control&>>) {
        step(*kept);
        return outcome::ok;
    } else {
        return step(*kept);
    }
}

template <typename Step>
std::uint32_t tell(control* own, outcome_codes special, Step step) {
    return told(own ? outcome_of(*own, step) : outcome::no_control, special);
}

// The outcome alone, without a code for scripts.
constexpr std::uint32_t plain(outcome what) { return static_cast<std::uint32_t>(what); }

template <typename Step>
std::uint32_t tell_plain(control* own, Step step, outcome without = outcome::no_control) {
    return plain(own ? outcome_of(*own, step) : without);
}

}  // namespace ole
