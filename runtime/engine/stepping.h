// The debugger of a session, as the sources that make it up share it.
//
// It looks at each line once, before the first instruction of the line runs: the exact loop asks
// rt_debug_hook, and keeps for every routine which line it has seen last.
#pragma once

#include <memory>
#include <vector>

#include "engine/debugger.h"
#include "engine/runstate.h"

struct rt_debugger {
    struct breakpoint : rt_debug_event {
        std::u16string condition_text;
    };

    // The session's words for a routine while one of its callers is shown.
    struct shown_frame {
        struct ob_routine_instance* routine;
        struct ob_group* group;
        OB_OBJECT* object;
        ob_class_hndl class_handle;
        const std::uint16_t* pc;
        struct ob_pcode_blk* code;
        std::int32_t depth;
        std::uint32_t line_index;
        std::uint16_t debugger_line, trace_line;
    };

    rt_debug_callbacks callbacks;
    void* context;
    std::vector<std::unique_ptr<breakpoint>> breakpoints;
    std::vector<std::unique_ptr<rt_watchpoint>> watchpoints;
    std::vector<shown_frame> left_frames;  // the routine that has stopped comes first
    std::int32_t step = debug_go_on;
    std::int32_t stop_level = 0;                   // nesting depth where it stopped last
    ob_class_hndl target_class = no_class_handle;  // of debug_run_to_line
    std::uint16_t target_routine = 0;
    std::uint32_t target_line = 0;
    bool is_at_work = false;
    bool has_ended = false;  // in the middle of a callback, which deletes it

    explicit rt_debugger(const rt_debug_callbacks& own_callbacks, void* own_context)
        : callbacks(own_callbacks), context(own_context) {}
};

// For a new run.
void rt_reset_breakpoint_hits(COB_THIS* session);
// Tells where the running routine is, and takes the answer.
void rt_debug_notify_stop(COB_THIS* session, std::uint32_t id);

namespace engine {

// While the environment is called back or a condition is evaluated, nothing that runs is debugged, and the
// debugger stays. An exception that is pending waits; one that is raised meanwhile is forgotten.
class debugger_at_work {
  public:
    debugger_at_work(COB_THIS* session, std::uint32_t mode);
    ~debugger_at_work();
    debugger_at_work(const debugger_at_work&) = delete;
    debugger_at_work& operator=(const debugger_at_work&) = delete;

  private:
    COB_THIS* session_;
    rt_debugger* debugger_;
    std::uint32_t mode_;
    OB_OBJECT* exception_ = nullptr;
};

// Errors that a debugger may want to look at.
inline void tell_debugger(COB_THIS* session, std::uint32_t id) {
    if (session->debugger && !session->stop_requested && !session->run->system_error)
        rt_debug_notify_stop(session, id);
}

// Goes back to the frame that runs, after the debugger has looked at its callers.
void show_running_frame(COB_THIS* session, rt_debugger& debugger);

std::uint32_t next_debug_id();
// Whose condition and hit count say that it is time to stop; null for none.
const rt_debug_event* find_breakpoint(COB_THIS* session, const rt_debug_event& place);
// The first watchpoint whose variable is not as it was, which is then saved anew.
rt_watchpoint* find_changed_watchpoint(COB_THIS* session);
// Those on variables of the routine that ends, after the environment has heard of it.
void end_local_watchpoints(COB_THIS* session, std::int32_t level);

}  // namespace engine
