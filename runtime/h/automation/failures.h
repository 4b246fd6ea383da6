// Failures of components, as scripts learn of them.
//
// Any object may have the events `externalexception`, for what a component tells of a failure, and `error`,
// for a call that has failed at last. Their scripts choose what follows. Where there is no `error`, the call
// ends with the exception OLERuntimeError.
#pragma once

#include "automation/values.h"

namespace automation {

// In the order of the enumeration exceptionaction.
enum class action : std::int16_t { fail, ignore, retry, substitute };

// The event `externalexception`. Without a script for it the answer is `fail`. The substitute is set when it
// is wanted, else null.
action tell_exception(COB_THIS* session, OB_OBJECT* object, const EXCEPINFO& told, own_value& substitute);

enum class answer {
    handled,  // the running system function has its result, if it wants one
    raised,   // an exception is pending
    retry     // call again
};

struct failed_call {
    std::uint32_t message;  // the runtime error, whose text names the member
    const char16_t* member;
    const EXCEPINFO& told;
    bool wants_result;
};
// Ends the call with the exception, whatever events there are.
void raise_failure(COB_THIS* session, const failed_call& failed);
answer report_failure(COB_THIS* session, OB_OBJECT* object, const failed_call& failed);

// What stands for a component that has crashed.
com::exception crashed();
// Says so where a component tells nothing of its failure.
void complete(com::exception& told);

}  // namespace automation
