// Debugging a run: what a development environment sets up and is told.
//
//     rt_debug_callbacks callbacks{stopped, watched};
//     rt_start_debug(session, &callbacks, environment);
//     rt_breakpoint(session, 1, handle, routine, 12, 0, nullptr, 0);
//     ... run the application ...
//     rt_stop_debug(session);
//
// While scripts run, the environment is called back on the session's thread at breakpoints, changed
// variables, the end of a step and errors, and its answer says how to go on. Meanwhile it may look at
// everything, evaluate expressions, set and remove breakpoints, and move the place where the routine goes on.
// A routine's number is its place among the routine names of its class.
#pragma once

#include "objmgr/session.h"

struct rt_watchpoint;

enum rt_debug_event_id : std::uint32_t {
    debug_event_error = 0x7FFFFFFD,  // an error was raised or thrown
    debug_event_break = 0x7FFFFFFE,  // the script called DebugBreak
    debug_event_step = 0x7FFFFFFF
};

// A breakpoint, or the description of a stop that the callback gets. All fields are 0 when the outermost
// routine has ended in the middle of a step.
struct rt_debug_event {
    ob_class_hndl class_handle;
    std::uint16_t routine;
    std::uint32_t line;
    const char16_t* condition;  // null for none
    std::uint32_t hit_count;    // stops at every hit_count-th hit; 0 and 1 at each
    std::uint32_t hits;
    rt_watchpoint* watchpoint;  // the variable that has changed
    std::uint32_t id;           // the breakpoint's id, the watchpoint's negated id, or an rt_debug_event_id
    COB_THIS* session;
};

enum rt_debug_answer : std::int32_t {
    debug_end_routine = -2,
    debug_go_on = 0,
    debug_step_into = 1,
    debug_step_over = 2,
    debug_step_out = 3,
    debug_run_to_line = 4  // to the line that the callback writes into the event
};

// A variable as the debugger knows it.
#pragma pack(push, 4)
struct OB_VARINFO {
    std::uint16_t index;
    const char16_t* name;
    std::uint16_t group_id;
    std::uint16_t declared_type;
    value_record value;
    const char16_t* item_name;  // name of the value, if it is of an enumeration
    std::uint32_t access[3];
    std::uint32_t flags;
    std::uint64_t is_array_item;
    std::uint64_t array_item;  // counted from 0
    void* owner;               // the object whose field it is, or the table that declares a variable
    rt_watchpoint* watchpoint;
    value_record* place;  // record of the variable, or of the array that has the item
    std::uint64_t field_details[3];
};
#pragma pack(pop)

namespace variable_flag {
inline constexpr std::uint32_t unusable = 0x01, not_watchable = 0x02, instance_variable = 0x40,
                               of_object = 0x80;
}  // namespace variable_flag

// A variable at whose changes the debugger stops. watch_ends is called when the variable's routine ends, or
// after its object has ended.
struct rt_watchpoint {
    value_record saved;
    value_record* value;
    std::uint32_t is_object_watch;
    OB_OBJECT* object;   // the object whose field is watched; null after its end
    std::int32_t level;  // nesting depth of the variable's routine; 0 if the variable outlives routines
    std::uint32_t id;
    value_record* array;  // the array variable, if an item is watched
    std::uint32_t item;
};

enum rt_watch_kind : std::uint32_t { watch_local = 0, watch_shared = 1, watch_global = 2, watch_object = 3 };

struct rt_debug_callbacks {
    std::int32_t (*stopped)(rt_debug_event* event, void* context);
    void (*watch_ends)(rt_watchpoint* watchpoint, void* context, rt_watchpoint* same);
};

// Starts debugging, and prepares a run as rt_start_run does.
OV_EXPORT std::uint32_t rt_start_debug(COB_THIS* session, const rt_debug_callbacks* callbacks, void* context);
// Removes all breakpoints and watchpoints and cleans up after the run. If scripts are running, it only asks
// them to end, and the caller that runs them cleans up with rt_stop_run.
OV_EXPORT std::uint32_t rt_stop_debug(COB_THIS* session);

// Sets a breakpoint on the line. If that has no code, it takes the nearest line before it that has some, or
// else the routine's first. Without `set` it removes the breakpoint there and returns null. Id 0 asks for a
// new id.
OV_EXPORT rt_debug_event* rt_breakpoint(COB_THIS* session, std::uint32_t set, ob_class_hndl handle,
                                        std::uint16_t routine, std::uint32_t line, std::uint32_t hit_count,
                                        const char16_t* condition, std::uint32_t id);
OV_EXPORT std::uint32_t rt_is_line_executable(COB_THIS* session, ob_class_hndl handle, std::uint16_t routine,
                                              std::uint32_t line);
// Returns -1 when the class has no such routine.
OV_EXPORT std::int32_t rt_closest_executable_line(COB_THIS* session, ob_class_hndl handle,
                                                  std::uint16_t routine, std::uint32_t line);
// Lets the running routine go on at the line. Returns 0 when the line has no code, or a caller is shown.
OV_EXPORT std::uint32_t rt_set_pcode_to_line(COB_THIS* session, std::uint32_t line);

OV_EXPORT rt_watchpoint* rt_create_watchpoint(COB_THIS* session, const OB_VARINFO* variable,
                                              std::uint32_t kind, std::uint32_t unused, std::uint32_t id);
OV_EXPORT void rt_delete_watchpoint(COB_THIS* session, rt_watchpoint* watchpoint);
OV_EXPORT rt_watchpoint* rt_find_watchpoint_for_watchid(COB_THIS* session, std::uint32_t id);
OV_EXPORT rt_watchpoint* rt_find_watchpoint_by_address(COB_THIS* session, const value_record* value);

// Convert between a breakpoint's place and names that outlive the session. The group owns the texts.
OV_EXPORT ob_status rt_translateStringToBreak(COB_THIS* session, const char16_t* class_name,
                                              const char16_t* entry, std::uint16_t routine,
                                              std::uint32_t line, std::uint32_t id, rt_debug_event* event);
OV_EXPORT ob_status rt_translateBreakToString(COB_THIS* session, const rt_debug_event* event,
                                              const char16_t** class_name, const char16_t** entry,
                                              std::uint16_t* routine, std::uint32_t* line, std::uint32_t* id);

// Returns which variable a name means in the shown line: blocks of a routine may use a name again.
OV_EXPORT ob_index rt_variable_in_sight(COB_THIS* session, ob_index first);

// Show callers of the routine that has stopped. Popping goes `count` callers up: variables, object, line and
// expressions are then that caller's, until as many are pushed, or the callback returns. They return 0 when
// there are fewer callers, and have gone as far as they could.
OV_EXPORT std::uint32_t ob_dbg_pop_call_stack_ntimes(COB_THIS* session, std::uint32_t count);
OV_EXPORT std::uint32_t ob_dbg_push_call_stack_ntimes(COB_THIS* session, std::uint32_t count);
OV_EXPORT std::uint32_t ob_dbg_push_one_frame(COB_THIS* session);

#pragma pack(push, 2)
struct OB_STACKLOCATION {
    ob_class_hndl class_handle;
    std::uint16_t routine;
    std::uint32_t line;
    std::uint16_t spare[12];
    std::uint32_t reserved;
    COB_THIS* session;
};
#pragma pack(pop)
static_assert(sizeof(OB_STACKLOCATION) == 46);
// Returns where the shown routine is, in a block of the session's heap that the caller frees. May be null.
OV_EXPORT OB_STACKLOCATION* ob_get_current_stack_location(COB_THIS* session);

// The body of the system function DebugBreak, which stops in the debugger.
OV_EXPORT std::uint32_t rt_debug_break(COB_THIS* session, std::uint32_t argument_count);

// Control the trace of the calling thread's session. They return 0 when the thread has none.
OV_EXPORT std::uint32_t rt_dbg_outfile(const char16_t* path);
OV_EXPORT std::uint32_t rt_dbg_set(std::uint32_t category);
OV_EXPORT std::uint32_t rt_dbg_del(std::uint32_t category);
OV_EXPORT std::uint32_t rt_dbg_on();
OV_EXPORT std::uint32_t rt_dbg_off();

// Tell, for the whole process, whether a debugger runs and whether it steps into the next call. The functions
// above set both; a debugger that doesn't use them sets them itself.
OV_EXPORT std::uint32_t OVDebug_SetDebugStatus(std::uint32_t debugs);
OV_EXPORT std::uint32_t OVDebug_GetDebugStatus();
OV_EXPORT void OVDebug_SetStepInStatus(std::uint32_t steps_in);
OV_EXPORT std::uint32_t OVDebug_GetStepInStatus();
