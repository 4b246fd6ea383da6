// Stopping in the debugger, and stepping.
#include <atomic>

#include "engine/runstate.h"
#include "exceptions.h"
#include "loop.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/rtdata.h"
#include "stepping.h"

namespace {

using namespace engine;

constexpr std::uint16_t no_line = 0xFFFF;

std::int32_t tell(COB_THIS* session, rt_debug_event& event) {
    rt_debugger* debugger = session->debugger;
    std::int32_t answer = debugger->callbacks.stopped(&event, debugger->context);
    show_running_frame(session, *debugger);
    return debugger->has_ended ? debug_go_on : answer;
}

rt_debug_event running_place(COB_THIS* session, std::uint32_t line) {
    const ob_routine_instance* routine = session->current_routine_instance;
    return {class_handle(routine->group_id, routine->class_id),
            routine->routine_index,
            line,
            nullptr,
            0,
            0,
            nullptr,
            debug_event_step,
            session};
}

// Stops in the debugger. Returns false when the routine is to end.
bool stop_at(COB_THIS* session, rt_debug_event event) {
    rt_debugger* debugger = session->debugger;
    debugger->stop_level = session->nesting_depth;
    debugger->target_class = event.class_handle;
    debugger->target_routine = event.routine;
    debugger_at_work working(session, mode_design);
    std::int32_t answer = tell(session, event);
    debugger->target_line = event.line;
    debugger->step = answer >= debug_step_into && answer <= debug_run_to_line ? answer : debug_go_on;
    OVDebug_SetStepInStatus(answer == debug_step_into);
    return answer != debug_end_routine;
}

// Whether an event runs that creates or destroys the parts of an object, and has no code of the user's.
bool is_life_event(COB_THIS* session) {
    constexpr std::uint16_t last_life_slot = 1;
    const ob_routine_instance* routine = session->current_routine_instance;
    ob_group* group = find_group(session, routine->group_id);
    const ob_class_entry* record = ob_get_class_entry(session, &group, routine->class_id);
    const ob_lookup_entry* name = record ? record->prototype_names.entry(routine->routine_index) : nullptr;
    if (!name || name->value.as_uint() >= record->ext->prototype_count) return false;
    const ob_prototype& prototype = record->prototypes[name->value.as_uint()];
    return prototype.is_event() && prototype.slot <= last_life_slot;
}

bool ends_step(COB_THIS* session, const rt_debug_event& place) {
    const rt_debugger& debugger = *session->debugger;
    switch (debugger.step) {
        case debug_step_into: return !is_life_event(session);
        case debug_step_over: return session->nesting_depth <= debugger.stop_level && !is_life_event(session);
        case debug_step_out: return session->nesting_depth < debugger.stop_level && !is_life_event(session);
        case debug_run_to_line:
            return place.line == debugger.target_line && place.class_handle == debugger.target_class &&
                   place.routine == debugger.target_routine;
        default: return false;
    }
}

// Whether the routine that has just ended was called by no script, or within a response window.
bool is_outermost_end(COB_THIS* session) {
    std::uint32_t running = 0;
    for (const ob_routine_instance* each = session->call_stack_list; each; each = each->below) ++running;
    return running <= FN_RtRespCnt(session);
}

shr_trace_context* own_trace() {
    COB_THIS* session = rt_get_current_this();
    return session ? session->trace : nullptr;
}

}  // namespace

debugger_at_work::debugger_at_work(COB_THIS* session, std::uint32_t mode)
    : session_(session), debugger_(session->debugger), mode_(std::exchange(session->run_mode, mode)) {
    debugger_->is_at_work = true;
    move_exception(session, &session->pending_exception, &exception_);
}

debugger_at_work::~debugger_at_work() {
    move_exception(session_, &exception_, &session_->pending_exception);
    session_->run_mode = mode_;
    debugger_->is_at_work = false;
    if (debugger_->has_ended) delete debugger_;
}

std::uint32_t engine::next_debug_id() {
    static std::atomic<std::uint32_t> last{0};
    return ++last;
}

std::uint32_t rt_start_debug(COB_THIS* session, const rt_debug_callbacks* callbacks, void* context) {
    rt_stop_debug(session);
    ob_run_start_prepare(session);
    session->debugger = new rt_debugger(*callbacks, context);
    session->run_mode = mode_design;
    session->stop_requested = 0;
    session->run->debug_last_line = no_line;
    OVDebug_SetDebugStatus(1);
    return 1;
}

std::uint32_t rt_stop_debug(COB_THIS* session) {
    rt_debugger* debugger = session->debugger;
    if (!debugger) return 0;
    OVDebug_SetDebugStatus(0);
    OVDebug_SetStepInStatus(0);
    while (!debugger->watchpoints.empty()) rt_delete_watchpoint(session, debugger->watchpoints.back().get());
    session->debugger = nullptr;
    debugger->has_ended = true;
    if (!debugger->is_at_work) delete debugger;
    session->run_mode = mode_design;
    if (session->nesting_depth > 0 || session->current_routine_instance)
        session->stop_requested = 1;
    else
        ob_run_stop_cleanup(session);
    return 1;
}

std::uint32_t rt_debug_hook(COB_THIS* session) {
    const ob_pcode_blk* code = session->current_routine;
    if (session->debugger->is_at_work || !code->table_count ||
        is_system_class(class_of(session->running_class_handle)))
        return 1;
    std::uint32_t line = rt_get_current_line(session);
    if (line == session->run->debug_last_line) return 1;
    session->run->debug_last_line = static_cast<std::uint16_t>(line);

    rt_debug_event event = running_place(session, line);
    if (rt_watchpoint* watchpoint = find_changed_watchpoint(session)) {
        event.watchpoint = watchpoint;
        event.id = -watchpoint->id;
    } else if (const rt_debug_event* breakpoint = find_breakpoint(session, event)) {
        event = *breakpoint;
    } else if (!ends_step(session, event)) {
        return 1;
    }
    return stop_at(session, event);
}

void rt_debug_notify_stop(COB_THIS* session, std::uint32_t id) {
    if (!session->current_routine_instance || session->debugger->is_at_work) return;
    rt_debug_event event = running_place(session, rt_get_error_line(session));
    event.id = id ? id : next_debug_id();
    stop_at(session, event);
}

void rt_watchpoints_routine_exit(COB_THIS* session, std::int32_t depth) {
    rt_debugger* debugger = session->debugger;
    // An expression of a caller that is shown has called this routine: the caller is shown again.
    if (debugger && !debugger->left_frames.empty() &&
        session->call_stack_list == debugger->left_frames.front().routine)
        session->current_routine_instance = debugger->left_frames.back().routine->below;
    if (!debugger || debugger->is_at_work) return;
    end_local_watchpoints(session, depth);
    if (session->debugger != debugger || debugger->step == debug_go_on || !is_outermost_end(session)) return;
    debugger->step = debug_go_on;
    rt_debug_event end{};
    debugger_at_work working(session, mode_design);
    tell(session, end);
}

void engine::stop_stepping(COB_THIS* session) {
    if (session->debugger) session->debugger->step = debug_go_on;
}

std::uint32_t rt_debug_break(COB_THIS* session, std::uint32_t) {
    if (!session->debugger || session->rtinst_top == session->rtinst_stack) return 1;
    // Shows the script's object, and not that of this system function.
    OB_OBJECT* called = session->current_object;
    session->current_object = session->rtinst_top[-1].saved_object;
    tell_debugger(session, debug_event_break);
    session->current_object = called;
    return 1;
}

std::uint32_t rt_dbg_outfile(const char16_t* path) {
    shr_trace_context* trace = own_trace();
    return trace && shr_trace_redirect(trace, path);
}
std::uint32_t rt_dbg_set(std::uint32_t category) {
    shr_trace_context* trace = own_trace();
    shr_trace_category_enable(trace, category);
    return trace != nullptr;
}
std::uint32_t rt_dbg_del(std::uint32_t category) {
    shr_trace_context* trace = own_trace();
    shr_trace_category_disable(trace, category);
    return trace != nullptr;
}
std::uint32_t rt_dbg_on() {
    shr_trace_context* trace = own_trace();
    if (trace) trace->on = 1;
    return trace != nullptr;
}
std::uint32_t rt_dbg_off() {
    shr_trace_context* trace = own_trace();
    if (trace) trace->on = 0;
    return trace != nullptr;
}
