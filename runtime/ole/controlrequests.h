// Helpers for functions by which native libraries use a control.
#pragma once

#include <memory>

#include "ole/control.h"
#include "ole/controlcodes.h"

namespace ole {

// Holds the control, since its events may end it.
template <typename Step>
std::uint32_t tell(control* own, outcome_codes special, Step step) {
    if (!own) return told(outcome::no_control, special);
    const std::shared_ptr<control> kept = own->shared_from_this();
    return told(step(*kept), special);
}

// The outcome alone, without a code for scripts.
constexpr std::uint32_t plain(outcome what) { return static_cast<std::uint32_t>(what); }

template <typename Step>
std::uint32_t tell_plain(control* own, Step step, outcome without = outcome::no_control) {
    if (!own) return plain(without);
    const std::shared_ptr<control> kept = own->shared_from_this();
    return plain(step(*kept));
}

}  // namespace ole
