// What callers of the program's objects learn of failures: the record of the call, and the error information
// that stays with their thread.
#pragma once

#include <string>

#include "automation/failures.h"
#include "com/com.h"
#include "engine/runstate.h"
#include "reflect/publicmembers.h"

namespace comserver {

using automation::fail, automation::known_failure;

// To the thread alone, for those who get no object.
void tell_failure(known_failure failure);

// An exception that a script has left. What follows takes its number.
void tell(COB_THIS* session, const reflection::left_exception& left, EXCEPINFO* told);
// S_OK when nothing was raised since.
HRESULT take_pending_error(COB_THIS* session);

// For sessions that serve components: an error goes to the caller, without a message box, and the run goes
// on.
void keep_errors_for_callers(const rt_error_record* error, std::uint32_t* answer, std::uint32_t* action);

}  // namespace comserver
