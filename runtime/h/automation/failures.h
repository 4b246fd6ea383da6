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

// Runs the event `externalexception`; `fail` without a script. `substitute` is null unless the event sets it.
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
// Ends the call with the exception OLERuntimeError, without any event.
void raise_failure(COB_THIS* session, const failed_call& failed);
answer report_failure(COB_THIS* session, OB_OBJECT* object, const failed_call& failed);

// What components learn when a call to one of our objects fails. The texts stand in the message table.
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
std::u16string_view text_of(known_failure failure);
// Always returns DISP_E_EXCEPTION. `told` may be null; a null `source` stands for the product.
HRESULT fail(EXCEPINFO* told, const char16_t* source, known_failure failure, std::u16string_view reason = {});

// The exception that stands for the crash of a component.
com::exception crashed();
// Fills in texts where the component has told no source or no description.
void complete(com::exception& told);

}  // namespace automation
