// The debugger of a session, for the sources that make it up.
//
// It looks at each line once, before the first instruction of the line runs: the exact loop (loop.cpp) calls
// rt_debug_hook, and remembers for every routine which line was seen last.
#pragma once

#include <memory>
#include <vector>

#include "engine/debugger.h"
#include "engine/runstate.h"

struct rt_debugger {
    struct breakpoint : rt_debug_event {
        std::u16string condition_text;
    };

    // The session's fields for a routine, saved while one of its callers is shown.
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
    ob_class_hndl target_class = no_class_handle;  // where debug_run_to_line stops
    std::uint16_t target_routine = 0;
    std::uint32_t target_line = 0;
    bool is_at_work = false;
    bool has_ended = false;  // ended during a callback; the debugger is deleted afterwards

    explicit rt_debugger(const rt_debug_callbacks& own_callbacks, void* own_context)
        : callbacks(own_callbacks), context(own_context) {}
};

// Sets the hits of all breakpoints to 0 for a new run.
void rt_reset_breakpoint_hits(COB_THIS* session);
// Stops at the running line: calls the environment back and follows its answer.
void rt_debug_notify_stop(COB_THIS* session, std::uint32_t id);

namespace engine {

// In its scope the environment is called back, or a condition is evaluated: scripts are not debugged, and the
// debugger is not deleted. A pending exception waits; one that is raised meanwhile is dropped.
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

// Stops in the debugger, if there is one, at an error or at DebugBreak.
inline void tell_debugger(COB_THIS* session, std::uint32_t id) {
    if (session->debugger && !session->stop_requested && !session->run->system_error)
        rt_debug_notify_stop(session, id);
}

// Goes back to the frame that runs, after the debugger has looked at its callers.
void show_running_frame(COB_THIS* session, rt_debugger& debugger);

std::uint32_t next_debug_id();
// Returns the breakpoint at the place if its condition and hit count say that it is time to stop, else null.
const rt_debug_event* find_breakpoint(COB_THIS* session, const rt_debug_event& place);
// Returns the first watchpoint whose variable has changed, and saves the new value.
rt_watchpoint* find_changed_watchpoint(COB_THIS* session);
// Ends the watchpoints on variables of a routine that ends, after telling the environment.
void end_local_watchpoints(COB_THIS* session, std::int32_t level);

}  // namespace engine
