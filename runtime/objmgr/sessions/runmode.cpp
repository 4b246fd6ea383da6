// The run mode, and what begins and ends a run.
#include "objmgr/activities.h"
#include "objmgr/calls.h"
#include "objmgr/librarylist.h"
#include "objmgr/requestqueue.h"
#include "objmgr/timingobjects.h"
#include "reflect/reflection.h"

namespace {

// Returns to design mode after a run. When that run was debugged, a later call in design mode returns to
// debugging instead.
void leave_run_mode(COB_THIS* session) {
    if (session->run_mode == mode_design && session->debug_pending) {
        session->run_mode = mode_debug;
        session->debug_pending = 0;
        return;
    }
    if (session->run_mode == mode_debug) session->debug_pending = 1;
    ob_free_liblist_entry_lists(session);
    if (session->run_mode != mode_run) session->run_mode = mode_design;
}

}  // namespace

std::uint32_t ob_get_mode(COB_THIS* session) { return session->run_mode; }

std::uint32_t ob_set_mode(COB_THIS* session, std::uint32_t mode) {
    std::uint32_t old = session->run_mode;
    // The minimal mode sees other entries than all other modes.
    bool entries_change = (mode == mode_minimal) != (old == mode_minimal);
    if (entries_change || (old == mode_debug && mode != mode_debug)) ob_free_liblist_entry_lists(session);
    session->run_mode = mode;
    return old;
}

void ob_set_runtime(COB_THIS* session, std::uint32_t flag) {
    if (session->runtime_flag)
        leave_run_mode(session);
    else if (flag && session->run_mode == mode_design)
        session->run_mode = mode_started_from_design;
    session->runtime_flag = flag;
}

std::uint32_t ob_run_start_prepare(COB_THIS* session) {
    objmgr::clear_stacks(session);
    if (session->run_mode != mode_run) ob_clear_unlocked_groups(session);
    ob_set_runtime(session, 1);
    return ob_init_locked_groups(session);
}

void ob_run_stop_cleanup(COB_THIS* session) {
    if (session->request_queue) session->request_queue->cancelAllRequests();
    ob_grow_group_table(session);
    ob_reset_locked_groups(session);
    tracing::end_recording(session);  // needs the names of the groups that are cleared below
    objmgr::clear_stacks(session);
    ob_clear_unlocked_groups(session);
    objmgr::drop_timers(session);
    ob_free_reflection_sessions(session);
    ob_free_extension_sessions(session);
    if (session->runtime_flag) leave_run_mode(session);
    session->runtime_flag = 0;
    ob_class_id application;
    if (session->run_mode != mode_run) ob_get_appl_info(session, &application);
}
