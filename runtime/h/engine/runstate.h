// What the engine keeps of a session's run beside the words that every instruction uses.
#pragma once

#include <cstdint>

struct ob_loaded_library;
struct rt_error_record;
struct rt_exception_record;
struct rt_gosub_record;
class OB_OBJECT;
class OVIUnknown;

// Told of an error that no script handled. Answer: 1 to show the usual report. Action: 1 go on, 2 end the
// run, else end it after the application's close event. Both are 0 before.
using ob_host_error_hook = void (*)(const rt_error_record* error, std::uint32_t* answer,
                                    std::uint32_t* action);

struct ob_script_line {
    std::uint16_t group_id, class_id, routine_index, line;
};

struct rt_run_state {
    rt_exception_record* exception_stack;  // the innermost
    rt_gosub_record* gosub_stack;
    OB_OBJECT* caught_exception;  // that a catch block handles
    // The last throw of a script, for the report if no script catches it. The object is only compared.
    const OB_OBJECT* last_thrown;
    ob_script_line last_throw;
    // A runtime error that no exception object could be made for. It can't be caught.
    rt_error_record* current_error;

    // Which entry of the running routine's line table was looked up last, and where the debugger has it go on
    // (0xFFFFFFFF nowhere).
    std::uint32_t line_table_index;
    std::uint32_t debugger_jump;
    // The lines seen last by the debugger and by the line trace, 65535 for none.
    std::uint16_t debug_last_line;
    std::uint16_t trace_last_line;

    struct ob_lasting_texts* lasting_texts;  // lastingtexts.h
    std::uint32_t making_exception;
    // While a function is tried, its first error only sets `has_failed`.
    bool is_trying, has_failed;
    std::uint32_t reports_full_stack;
    const rt_error_record*
        system_error;              // what the application's event is told, while it runs and doesn't wait
    std::uint32_t system_errors;   // how many of these events run, one while the other waits
    bool has_told_error;           // to such an event, since a script began to wait
    std::uint32_t in_close_event;  // the application's, after a HALT CLOSE
    // By a HALT, or an error that no script has handled: what was posted does not run any more. A host that
    // hears of errors decides itself whether it goes on.
    bool is_given_up;
    std::uint32_t waiting_errors;  // while routines run for objects that they end; see errors_on_their_way
    std::uint32_t runs_posted_call;
    ob_loaded_library* native_libraries;

    // What the host wants of the run.
    std::uint32_t host_flags;
    std::uint32_t error_flags;  // the bits 1 and 4: errors show no message box
    ob_host_error_hook host_error_hook;
    OVIUnknown* accessibility;  // of the windows; released when the run ends
    // In characters, for what system functions make; 0 as long as texts can be.
    std::uint32_t longest_text;
};
