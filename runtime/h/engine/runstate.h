// What the engine keeps of a session's run beside the words that every instruction uses.
#pragma once

#include <cstdint>

struct ob_loaded_library;
struct rt_error_record;
struct rt_exception_record;
struct rt_gosub_record;
class OB_OBJECT;
class OVIUnknown;

// The host's callback for an error that no script handled. It sets `answer` to 1 for the usual report, and
// `action` to 1 to go on, 2 to end the run, else to end it after the application's close event.
using ob_host_error_hook = void (*)(const rt_error_record* error, std::uint32_t* answer,
                                    std::uint32_t* action);

struct ob_script_line {
    std::uint16_t group_id, class_id, routine_index, line;
};

struct rt_run_state {
    rt_exception_record* exception_stack;  // the innermost try statement
    rt_gosub_record* gosub_stack;
    OB_OBJECT* caught_exception;  // taken by a try statement, but by no catch clause yet
    // The last exception that a script threw, to report where. Only its address is compared.
    const OB_OBJECT* last_thrown;
    ob_script_line last_throw;
    // A runtime error that no exception object could be made for. It can't be caught.
    rt_error_record* current_error;

    // The entry of the running routine's line table that was looked up last, and the place in the code where
    // the debugger has the routine go on (0xFFFFFFFF for none).
    std::uint32_t line_table_index;
    std::uint32_t debugger_jump;
    // The lines seen last by the debugger and by the line trace, 65535 for none.
    std::uint16_t debug_last_line;
    std::uint16_t trace_last_line;

    struct ob_lasting_texts* lasting_texts;  // lastingtexts.h
    std::uint32_t making_exception;
    // While translated code tries a system function (is_trying), an error only sets `has_failed`.
    bool is_trying, has_failed;
    std::uint32_t reports_full_stack;
    const rt_error_record*
        system_error;              // the error that the event "systemerror" handles; null while it waits
    std::uint32_t system_errors;   // how many of these events run, all but the last one waiting
    bool has_told_error;           // whether such an event has run since a script began to wait
    std::uint32_t in_close_event;  // how many close events of the application run after a HALT CLOSE
    // Set by a HALT, and by an error that no script has handled: posted calls are dropped from then on. Stays
    // false when the host has an error hook, since the host decides whether the run goes on.
    bool is_given_up;
    std::uint32_t waiting_errors;  // exceptions that wait while destructors run
    std::uint32_t runs_posted_call;
    ob_loaded_library* native_libraries;

    // Options that the host has set for the run.
    std::uint32_t host_flags;
    std::uint32_t error_flags;  // with the bit 1 or 4, errors show no message box
    ob_host_error_hook host_error_hook;
    OVIUnknown* accessibility;  // interface of the windows; released when the run ends
    // The longest text that system functions may make, in characters; 0 for no limit of the program's own.
    std::uint32_t longest_text;
};
