// The application object of a run: it is made, opened with the command line, and closed at the end.
#include "app/app.h"
#include "app/records/events.h"
#include "automation/steppingin.h"
#include "distrib/listeners.h"
#include "engine/engine.h"
#include "engine/routineexec.h"
#include "objmgr/arrays.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/sessionwindows.h"
#include "objmgr/timingobjects.h"
#include "objmgr/usualglobals.h"
#include "objmgr/variables.h"
#include "shr/text.h"
#include "sysfunc/files.h"
#include "systemtypes/base.h"
#include "values/assign.h"
#include "windows/messageloop.h"

namespace {

using slot = system_type::application::slot;

// Stores the application object in the global variable that has the name of its class.
void fill_application_variable(COB_THIS* session, ob_class_hndl application_class, OB_OBJECT* application) {
    const char16_t* name = ob_class_name(session, application_class);
    if (value_record* variable = name ? ob_get_global_var_data(session, name) : nullptr)
        if (is_class_type(variable->type))
            ot_assign_lvalue_obinst(session, variable, application, !application);
}

std::int32_t exit_code(COB_THIS* session) {
    OB_OBJECT* message = app::message_object(session);
    return message ? ob_get_long_field(session, message, system_type::message::field::longparm) : 0;
}

// Ends what the last run has left. Objects and variables go with their groups; requests that their
// destructors post are dropped, too.
void clear_for_restart(COB_THIS* session) {
    app::close_windows(session);
    objmgr::nesting_scope nesting(session);
    ob_clear_unlocked_groups(session);
    objmgr::drop_timers(session);
    distrib::stop_listeners(session);
    FN_FileCloseAll(session);
    session->request_queue->cancelAllRequests();
    ob_mgr_restart(session);
}

void begin_run(COB_THIS* session, FN_RTDATA* data) {
    if (data->restart) clear_for_restart(session);
    data->restart = 0;
    data->application_starts = 1;
    FN_RtSuspend(session, 0);
    windows_of(session)->application_is_active = true;
    const COB_THIS* root = session;
    while (root->parent) root = root->parent;
    data->start_tick = root != session && root->rtdata ? root->rtdata->start_tick : GetTickCount();
}

void make_waiting_objects(COB_THIS* session) {
    session->rtdata->application_starts = 0;
    for (std::uint32_t id = 0; id < session->group_table_size; ++id)
        if (const OB_GroupReference* reference = session->group_table[id].reference;
            reference && reference->group)
            ob_init_group_objects(session, reference->group);
}

void release_objects_of(COB_THIS* session, value_record& variable) {
    if (!is_class_type(variable.type) || variable.kind() != storage_kind::heap || !variable.bits) return;
    if (variable.is_array()) {
        if (variable.pointer<ob_array>()->is_unbounded())
            ob_remove_array_data(session, variable.pointer<ob_array>(), 0);
    } else if (!(variable.flags & value_flag::autoinstantiated)) {
        ot_assign_lvalue_obinst(session, &variable, nullptr, 0);
    } else if (auto* object = variable.pointer<OB_OBJECT>();
               ob_get_obinst_record(object)->descends_from(system_type::nonvisualobject::id)) {
        ob_destroy_obinst(session, object);
    }
}

// Releases the objects in a group's global variables, the last variable first. The usual global objects, such
// as "sqlca", stay for the destructors of the others.
void release_variables(COB_THIS* session, std::uint32_t group_id) {
    auto table = [=] { return session->group_table[group_id].shared_variables; };
    for (std::uint32_t i = table() && table()->names ? table()->names->count : 0; i-- && table();) {
        ob_lookup_entry* entry = table()->entry(i);
        auto is_it = [&](const usual_global& usual) {
            return shr_text_same_name(table()->name(*entry), usual.name.data());
        };
        if (entry && entry->is_declared() && entry->reference_kind() == 0 &&
            std::ranges::none_of(usual_globals, is_it))
            release_objects_of(session, entry->value);
    }
}

// Releases the objects in all global variables before the session ends. Then destructors still find the
// objects that they refer to, and their databases. The session's end destroys the rest in any order.
void release_all_variables(COB_THIS* session) {
    const std::uint32_t application = group_of(session->appl_class);
    release_variables(session, application);
    for (std::uint32_t id = session->group_table_size; id--;)
        if (id != application) release_variables(session, id);
}

std::uint32_t run_event(COB_THIS* session, value_record* argument, std::uint16_t event) {
    const rt_call_target application{0, session->appl_object, target_object, 0};
    return rtRoutineExec(session, &application, argument, argument ? 1 : 0, event, 1, 0);
}

}  // namespace

std::uint32_t app::create_application(COB_THIS* session, ob_class_hndl application_class) {
    if (session->rtdata) begin_run(session, session->rtdata);
    objmgr::nesting_scope nesting(session);
    if (ob_group* group = ob_group_data_srch(session, group_of(application_class)))
        objmgr::make_global_objects(session, group);
    if (session->rtdata) make_waiting_objects(session);
    OB_OBJECT* application = ob_create_obinst(session, application_class);
    if (!application) return 0;
    fill_application_variable(session, application_class, application);
    return rt_set_class_handle(session, application_class, application);
}

std::uint32_t app::run_open_event(COB_THIS* session, const char16_t* command_line) {
    automation::tell_application_starts();
    if (FN_RTDATA* data = session->rtdata)
        shr_heap_free(data->heap,
                      std::exchange(data->command_line, shr_heap_strdup(data->heap, command_line, 0)));
    app::take_theme(session);
    value_record argument{0, value_word::heap, type_string};
    argument.set_pointer(ob_dup_string(session, command_line));
    RT_StandardDispatchHandler handler(false);
    OB_DISPATCH_HANDLER* previous = ob_set_windows_dispatch_handler(session, &handler);
    std::uint32_t result = run_event(session, &argument, slot::open);
    ob_set_windows_dispatch_handler(session, previous);
    return result == routine_ran || result == routine_absent;
}

std::int32_t app::close_application(COB_THIS* session, std::uint32_t run_close_event) {
    if (!session->appl_object) return 0;
    std::int32_t code = 0;
    if (run_close_event) {
        if (!session->close_event_ran) run_event(session, nullptr, slot::close);
        code = exit_code(session);
    }
    app::close_windows(session);
    ob_destroy_obinst(session, session->appl_object);
    fill_application_variable(session, session->appl_class, nullptr);
    if (run_close_event) release_all_variables(session);
    rt_set_class_handle(session, no_class_handle, nullptr);
    FN_AppReleaseResources(session);
    automation::tell_application_ends();
    return code;
}

void FN_AppReleaseResources(COB_THIS* session) {
    app::disarm_idle_timer(session);
    FN_FileCloseAll(session);
    if (windows_of(session)) windows_of(session)->application_is_active = false;
}
