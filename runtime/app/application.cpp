// The application object of a run: made first, opened with the command line, closed at the end.
#include "app.h"
#include "assign.h"
#include "calls.h"
#include "classes.h"
#include "engine.h"
#include "files.h"
#include "objects.h"
#include "routineexec.h"
#include "systemtypes.h"
#include "variables.h"

namespace {

using slot = system_type::application::slot;

// The variable of the application's own class holds it for the scripts.
void fill_application_variable(COB_THIS* session, ob_class_hndl application_class, OB_OBJECT* application) {
    const char16_t* name = ob_class_name(session, application_class);
    if (value_record* variable = name ? ob_get_global_var_data(session, name) : nullptr)
        if (is_class_type(variable->type))
            ot_assign_lvalue_obinst(session, variable, application, !application);
}

std::int32_t exit_code(COB_THIS* session) {
    const value_record* message = ob_get_global_var_data(session, u"message");
    if (!message || !is_class_type(message->type) || message->is_null() || !message->bits) return 0;
    return ob_get_long_field(session, message->pointer<OB_OBJECT>(), system_type::message::field::longparm);
}

std::uint32_t run_event(COB_THIS* session, value_record* argument, std::uint16_t event) {
    const rt_call_target application{0, session->appl_object, target_object, 0};
    return rtRoutineExec(session, &application, argument, argument ? 1 : 0, event, 1, 0);
}

}  // namespace

std::uint32_t FN_AppCreateObject(COB_THIS* session, ob_class_hndl application_class) {
    objmgr::nesting_scope nesting(session);
    OB_OBJECT* application = ob_create_obinst(session, application_class);
    if (!application) return 0;
    fill_application_variable(session, application_class, application);
    return rt_set_class_handle(session, application_class, application);
}

std::uint32_t FN_AppRunOpenEvent(COB_THIS* session, const char16_t* command_line) {
    value_record argument{0, value_word::heap, type_string};
    argument.set_pointer(ob_dup_string(session, command_line));
    RT_StandardDispatchHandler handler(false);
    OB_DISPATCH_HANDLER* previous = ob_set_windows_dispatch_handler(session, &handler);
    std::uint32_t result = run_event(session, &argument, slot::open);
    ob_set_windows_dispatch_handler(session, previous);
    return result == routine_ran || result == routine_absent;
}

std::int32_t FN_AppClose(COB_THIS* session, std::uint32_t run_close_event) {
    if (!session->appl_object) return 0;
    std::int32_t code = 0;
    if (run_close_event) {
        if (!session->close_event_ran) run_event(session, nullptr, slot::close);
        code = exit_code(session);
    }
    ob_destroy_obinst(session, session->appl_object);
    fill_application_variable(session, session->appl_class, nullptr);
    rt_set_class_handle(session, no_class_handle, nullptr);
    FN_AppReleaseResources(session);
    return code;
}

void FN_AppReleaseResources(COB_THIS* session) { FN_FileCloseAll(session); }
