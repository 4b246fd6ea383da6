// Creates and destroys sessions with all their subsystems, for hosts and for other threads.
#include "app/app.h"
#include "app/applicationruns.h"
#include "automation/threads.h"
#include "engine/engine.h"
#include "engine/runstate.h"
#include "objmgr/classes.h"
#include "objmgr/currentsession.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/processmanager.h"
#include "objmgr/sessionwindows.h"
#include "reflect/reflection.h"
#include "richtext/library.h"
#include "services/mail.h"
#include "systemtypes/base.h"
#include "win/module.h"

namespace {

// Links the application and makes its object.
bool start_application(COB_THIS* session, const char16_t* name) {
    session->rtdata->application_starts = 1;
    const ob_class_hndl application = link_application(session, nullptr, name);
    return application != no_class_handle && app::create_application(session, application);
}

// Makes a session for programs from these libraries.
COB_THIS* prepare_session(HMODULE host, const char16_t* const* libraries, std::uint32_t count, shr_heap* heap,
                          std::uint32_t host_flags) {
    COB_THIS* session = make_run_session(nullptr, heap, host_flags);
    if (!session) return nullptr;
    FN_Init(session, heap, host, 1);
    ob_set_liblist(session, libraries, count, 0);
    rt_start_run(session);
    return session;
}

bool open_system_types(COB_THIS* session, COB_THIS* owner) {
    return owner ? ob_share_typedef_group(session, owner)
                 : ob_open_typedef_group(session, runtime_library_name, typedef_entry_name, 0);
}

}  // namespace

COB_THIS* make_run_session(shr_trace_context* trace, shr_heap* heap, std::uint32_t host_flags) {
    constexpr std::uint32_t plain_run = 3;
    COB_THIS* session = heap ? ob_mgr_init(trace, heap) : nullptr;
    if (!session) return nullptr;
    ob_set_mode(session, mode_run);
    session->run_flags |= plain_run;
    session->development_env = 0;
    session->run->host_flags = host_flags;
    rt_init(session, heap);
    return session;
}

ob_class_hndl link_application(COB_THIS* session, const char16_t* library, const char16_t* name) {
    const ob_index group_id = ob_group_reference(session, library, name, system_type::application::id);
    ob_group* group = group_id == no_index ? nullptr : ob_group_data_srch(session, group_id);
    if (!group) return no_class_handle;
    ob_set_default_appl(session, ob_get_group_lib(session, group_id), name);
    const ob_class_id class_id = ob_type_reference(session, group, name);
    return class_id != no_class && ob_link_project(session, group_id) ? class_handle(group_id, class_id)
                                                                      : no_class_handle;
}

COB_THIS* FN_RuntimeCreate(HMODULE host, const char16_t* application, const char16_t* const* libraries,
                           std::uint32_t count, shr_heap* heap, std::uint32_t host_flags,
                           COB_THIS* type_owner, std::uint32_t* status) {
    *status = 0;
    COB_THIS* session = prepare_session(host, libraries, count, heap, host_flags);
    if (!session) return nullptr;
    session->exe_path = shr_heap_strdup(heap, win::module_path(host).c_str(), 0);
    if (open_system_types(session, type_owner) &&
        start_application(session, application ? application : default_application)) {
        *status = 1;
        return session;
    }
    FN_RuntimeDestroy(session);
    return nullptr;
}

COB_THIS* FN_RuntimeCreateMinimum(HMODULE host, const char16_t* application, const char16_t* const* libraries,
                                  std::uint32_t count, shr_heap* heap, std::uint32_t host_flags,
                                  COB_THIS* type_owner, std::uint32_t* status) {
    *status = 0;
    COB_THIS* session = make_run_session(nullptr, heap, host_flags);
    if (!session) return nullptr;
    ob_set_mode(session, mode_minimal);
    ob_set_liblist(session, libraries, count, 0);
    rt_start_run(session);
    session->exe_path = shr_heap_strdup(heap, win::module_path(host).c_str(), 0);
    if (open_system_types(session, type_owner) &&
        link_application(session, nullptr, application ? application : default_application) !=
            no_class_handle) {
        *status = 1;
        return session;
    }
    FN_RuntimeDestroyMinimum(session);
    return nullptr;
}

std::uint32_t FN_RuntimeDestroyMinimum(COB_THIS* session) {
    COB_THIS* outer = session->parent;
    rt_stop_run(session);
    ob_unshare_typedef_group(session);
    ob_mgr_terminate(session);
    rt_add_task(outer);
    return 1;
}

// No application starts here, so `application_starts` stays set: variables get no objects whose constructors
// would run.
COB_THIS* reflection::open_types(COB_THIS* asking, const std::vector<std::u16string>& libraries) {
    kept_current_session current;
    std::vector<const char16_t*> names;
    for (const std::u16string& each : libraries) names.push_back(each.c_str());
    shr_heap* heap = shr_heap_create(0);
    COB_THIS* session =
        prepare_session(nullptr, names.data(), static_cast<std::uint32_t>(names.size()), heap, 0);
    if (!session) {
        if (heap) shr_heap_destroy(heap);
        return nullptr;
    }
    session->rtdata->application_starts = 1;
    if (ob_share_typedef_group(session, asking)) return session;
    reflection::end_with_heap(session);
    return nullptr;
}

void reflection::end_with_heap(COB_THIS* session) {
    kept_current_session current;
    shr_heap* heap = session->heap;
    FN_RuntimeDestroy(session);
    shr_heap_destroy(heap);
}

ob_status FN_RuntimeCreateForThread(COB_THIS* parent, COB_THIS** session) {
    COB_THIS* made;
    ob_status result = ob_runtime_create(parent, &made);
    if (result < 0) return result;
    if (!start_application(made, objmgr::application_name(parent).c_str())) {
        shr_heap* heap = made->heap;
        FN_RuntimeDestroy(made);
        shr_heap_destroy(heap);
        return status::fail;
    }
    *session = made;
    return status::ok;
}

void FN_Uninit(COB_THIS* session) {
    app::close_windows(session);
    // Destructors of the last objects may have opened files or armed the timer.
    FN_AppReleaseResources(session);
    FN_RTDATA* data = std::exchange(session->rtdata, nullptr);
    if (!data) return;
    if (objmgr::leave_window_systems(FN_RTCFreeLibrary))
        if (void* const told = GetProcAddress(nullptr, "OVGTEUnregister"))  // of the host, if it exports one
            reinterpret_cast<void (*)()>(told)();
    shr_heap_free(data->heap, data->command_line);
    delete data->windows;
    automation::end_use(session);
    shr_heap_free(data->heap, data);
}

std::uint32_t FN_RuntimeDestroy(COB_THIS* session) {
    COB_THIS* outer = session->parent;
    objmgr::leave_process(session);
    app::close_windows(session);
    FN_MailSetState(0);
    FN_AppReleaseResources(session);
    rt_stop_run(session);
    ob_unshare_typedef_group(session);
    FN_Uninit(session);
    ob_mgr_terminate(session);
    rt_add_task(outer);
    return 1;
}
