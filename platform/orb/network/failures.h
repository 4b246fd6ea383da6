// System exceptions of the ORB, and their numbers.
#pragma once

#include <omniORB4/CORBA.h>

#include "orb/orb.h"

namespace orb {

outcome outcome_of(const CORBA::SystemException& error);
[[noreturn]] void raise(failure reason, bool may_have_run);

// Runs an action with the ORB, and returns its exceptions as an outcome.
template <typename Action>
outcome guarded(const Action& action) {
    try {
        action();
        return {};
    } catch (const CORBA::SystemException& error) {
        return outcome_of(error);
    } catch (const std::bad_alloc&) {
        return {failure::no_memory};
    } catch (...) {
        return {failure::internal};
    }
}

}  // namespace orb
