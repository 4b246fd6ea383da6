// Tells callers of the program's objects about failures: in the EXCEPINFO of the call, and in the error
// information of their thread.
#pragma once

#include <string>

#include "automation/failures.h"
#include "com/com.h"
#include "engine/runstate.h"
#include "reflect/publicmembers.h"

namespace comserver {

using automation::fail, automation::known_failure;

// Sets only the thread's error information, for callers that get no object.
void tell_failure(known_failure failure);

// Tells about an exception that no script has caught. take_pending_error() then returns its number.
void tell(COB_THIS* session, const reflection::left_exception& left, EXCEPINFO* told);
// Returns and clears the error raised in this call; S_OK when there is none.
HRESULT take_pending_error(COB_THIS* session);

// For sessions that serve components: an error goes to the caller, without a message box, and the run goes
// on.
void keep_errors_for_callers(const rt_error_record* error, std::uint32_t* answer, std::uint32_t* action);

}  // namespace comserver
