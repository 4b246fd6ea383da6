// What callers of the program's objects learn of failures: the record of the call, and the error information
// that stays with their thread.
#pragma once

#include <string>

#include "com/com.h"
#include "engine/runstate.h"
#include "reflect/publicmembers.h"

namespace comserver {

// Their texts stand in the message table.
enum class known_failure : std::uint16_t {
    no_memory = 1,
    no_object_in_libraries = 2,
    no_object = 3,
    other_binary_type = 4,
    no_array = 5,
    failed_script = 6,
    no_such_function = 7,
    unfit_value = 8
};
// Always DISP_E_EXCEPTION. Both may be null; without a source it is the product.
HRESULT fail(EXCEPINFO* told, const char16_t* source, known_failure failure);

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
