// The callers of a script that has stopped in the debugger.
//
// Frames never move. To show a caller, the session's fields are set as if its call had not begun. So
// everything that reads variables, the object or the line, and expressions too, finds those of the caller.
// What an expression calls still runs above all frames.
#include "loop.h"
#include "objmgr/calls.h"
#include "objmgr/loader.h"
#include "stepping.h"

using namespace engine;

namespace {

using shown_frame = rt_debugger::shown_frame;

shown_frame take_words(COB_THIS* session) {
    return {session->current_routine_instance,
            session->current_group,
            session->current_object,
            session->running_class_handle,
            session->pcode_pc,
            session->current_routine,
            session->nesting_depth,
            session->run->line_table_index,
            session->run->debug_last_line,
            session->run->trace_last_line};
}

void put_words(COB_THIS* session, const shown_frame& frame) {
    session->current_routine_instance = frame.routine;
    session->current_group = frame.group;
    session->current_object = frame.object;
    session->running_class_handle = frame.class_handle;
    session->pcode_pc = frame.pc;
    session->current_routine = frame.code;
    session->nesting_depth = frame.depth;
    session->run->line_table_index = frame.line_index;
    session->run->debug_last_line = frame.debugger_line;
    session->run->trace_last_line = frame.trace_line;
}

// Returns the session's fields for the caller, which is in the middle of its call.
shown_frame caller_of(COB_THIS* session, const ob_routine_instance& ended) {
    ob_routine_instance* caller = ended.below;
    shown_frame frame{};
    frame.routine = caller;
    frame.depth = session->nesting_depth - 1;
    frame.class_handle = ended.caller_class;
    frame.debugger_line = ended.debugger_line;
    frame.trace_line = ended.trace_line;
    if (!caller) return frame;
    frame.group = find_group(session, caller->group_id);
    frame.object = caller->object;
    frame.code = ended.code;
    frame.pc = ended.code->code + ended.caller_place / 2 - 1;
    return frame;
}

}  // namespace

void engine::show_running_frame(COB_THIS* session, rt_debugger& debugger) {
    if (debugger.left_frames.empty()) return;
    put_words(session, debugger.left_frames.front());
    debugger.left_frames.clear();
}

std::uint32_t ob_dbg_pop_call_stack_ntimes(COB_THIS* session, std::uint32_t count) {
    for (; count; --count) {
        const ob_routine_instance* ended = session->current_routine_instance;
        if (!session->debugger || !ended) return 0;
        session->debugger->left_frames.push_back(take_words(session));
        put_words(session, caller_of(session, *ended));
    }
    return 1;
}

std::uint32_t ob_dbg_push_one_frame(COB_THIS* session) {
    if (!session->debugger || session->debugger->left_frames.empty()) return 0;
    put_words(session, session->debugger->left_frames.back());
    session->debugger->left_frames.pop_back();
    return 1;
}

std::uint32_t ob_dbg_push_call_stack_ntimes(COB_THIS* session, std::uint32_t count) {
    while (count && ob_dbg_push_one_frame(session)) --count;
    return count == 0;
}

OB_STACKLOCATION* ob_get_current_stack_location(COB_THIS* session) {
    const ob_routine_instance* routine = session->current_routine_instance;
    if (!routine) return nullptr;
    void* block = shr_heap_alloc(session->heap, sizeof(OB_STACKLOCATION), 0);
    if (!block) return nullptr;
    auto* location = new (block) OB_STACKLOCATION{};
    location->class_handle = class_handle(routine->group_id, routine->class_id);
    location->routine = routine->routine_index;
    location->line = rt_get_current_line(session);
    location->session = session;
    return location;
}
