// Errors that a program signals itself. They are no exceptions: the application's event "systemerror" runs,
// with the details in the global variable "error", and then the script goes on.
#include "engine/routineexec.h"
#include "sysfunc/arguments.h"
#include "systemtypes/base.h"

using namespace sysfunc;

namespace {

std::uint32_t tell_error(COB_THIS* session, std::uint32_t count, bool runs_event) {
    arguments given(session, count);
    std::int32_t number = given.int_number();
    std::u16string_view text = given.text();
    if (!given.has_null())
        rt_user_error(session, static_cast<std::uint32_t>(number), text.data(), runs_event);
    return give_int(session, 1);
}

}  // namespace

// Runs the event with what the error variable holds already.
OV_EXPORT std::uint32_t fnSignalError(COB_THIS* session, std::uint32_t) {
    rt_call_error_hook(session, nullptr, 0);
    if (session->appl_object) {
        const rt_call_target application{0, session->appl_object, target_object, 0};
        rtRoutineExec(session, &application, nullptr, 0, system_type::application::slot::systemerror, 1, 0);
    }
    return give_int(session, 1);
}

OV_EXPORT std::uint32_t fnSignalErrorMsg(COB_THIS* session, std::uint32_t count) {
    return tell_error(session, count, true);
}

OV_EXPORT std::uint32_t fnPopulateError(COB_THIS* session, std::uint32_t count) {
    return tell_error(session, count, false);
}
