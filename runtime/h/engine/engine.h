// What the execution engine gives the other subsystems: runs, errors, and objects by class name.
#pragma once

#include <optional>
#include <string_view>

#include "objmgr/session.h"

using HMODULE = struct win_module_handle*;

// A runtime error. Numbers and texts are those of the message table; a record holds the number less the start
// of its range (rt_normalize_error_id). Records that the functions below return own all their texts.
struct rt_error_record {
    COB_THIS* session;
    const char16_t* text;
    std::uint16_t number;
    std::uint16_t line;
    const char16_t* group_name;
    const char16_t* class_name;
    const char16_t* routine_name;
};
static_assert(sizeof(rt_error_record) == 48);

// Raise a runtime error: a new exception object becomes the session's pending exception, in place of an
// earlier one. They return 1 when the caller is to finish its step at once, 0 when the run is ending. Further
// arguments fill the message: UTF-16 texts for %s, 32-bit numbers for %d, %ld and %x.
OV_EXPORT std::uint32_t rt_error(COB_THIS* session, std::uint32_t message);
OV_EXPORT std::uint32_t rt_formatted_error(COB_THIS* session, std::uint32_t message, ...);
// Raises the error as an exception of the class; null for the class that belongs to the number.
OV_EXPORT std::uint32_t rt_error_using_struct(COB_THIS* session, const rt_error_record* error,
                                              const char16_t* exception_class);
// Returns a new record, which rt_free_error_struct frees; null when memory runs out.
OV_EXPORT rt_error_record* rt_build_error_struct(COB_THIS* session, std::uint32_t message, ...);
// Returns what the global variable "error" tells, in the heap of the second session; null for nothing.
OV_EXPORT rt_error_record* rt_get_current_error_struct(COB_THIS* session, COB_THIS* allocating_session);
OV_EXPORT void rt_free_error_struct(COB_THIS* session, rt_error_record* error);
OV_EXPORT std::uint16_t rt_normalize_error_id(COB_THIS* session, std::uint32_t message);
// Signals an error of the application's own, in its own words. With `run_handler` the application's event
// "systemerror" runs, without it only the global variable "error" is filled. Returns 0 when the event failed.
OV_EXPORT std::uint32_t rt_user_error(COB_THIS* session, std::uint32_t number, const char16_t* text,
                                      std::uint32_t run_handler);
// Asks the host what to do about an error. Returns 1 to show the usual report; with `act` may end the run.
std::uint32_t rt_call_error_hook(COB_THIS* session, const rt_error_record* error, std::uint32_t act);
// Returns a copy of a message, cut at 999 characters; empty for an unknown number.
OV_EXPORT char16_t* rt_load_message_text(COB_THIS* session, std::uint32_t message, shr_subpool subpool);
// The work that is due when script nesting comes back to the outermost level: an exception that no script has
// caught is reported, and garbage is collected.
OV_EXPORT void rt_hit_level_0(COB_THIS* session);
// Hands the pending exception to the application's event "systemerror". Where there is none, or while it
// runs, the user is told and the run ends.
OV_EXPORT void rt_report_unhandled_exception(COB_THIS* session);
namespace engine {
// Asks the user in a dialog over the active window, with the style and the answers of gui::ask. Returns
// nothing without a screen or a user, and before the first window if the user reads the terminal.
std::optional<int> ask_user(COB_THIS* session, std::u16string_view text, std::u16string_view title,
                            std::uint32_t style);
}  // namespace engine
// Tells the user what has gone wrong, on standard error and, where engine::ask_user can, in a dialog.
std::uint32_t rt_message_box(COB_THIS* session, const char16_t* text, const char16_t* title);

// Runs the code of the routine that was opened last, in its group. Returns 0 when it ended or left a pending
// exception, status::unwound when it was stopped, status::stopping when a stop was already requested.
OV_EXPORT ob_status rt_execute_pcode(COB_THIS* session, struct ob_class_entry* record, ob_pcode_blk* code);
namespace engine {
// Runs the object's destroy event as a call of the running script, which is quicker than one from native
// code. Returns false when that is not possible, and the event has not run.
bool run_destroy_event(COB_THIS* session, OB_OBJECT* object);
// Gives up the translations of all code. Called before groups or routines go; running ones may go on.
void forget_code(COB_THIS* session);
}  // namespace engine
// Source line of the next instruction, and the lines that the line trace and the debugger saw last.
OV_EXPORT std::uint32_t rt_get_current_line(COB_THIS* session);
OV_EXPORT void rt_set_line_table_index(COB_THIS* session, std::uint32_t index);
OV_EXPORT std::uint32_t rt_get_trace_last_line(COB_THIS* session);
OV_EXPORT void rt_set_trace_last_line(COB_THIS* session, std::uint32_t line);
OV_EXPORT std::uint32_t rt_get_debug_last_line(COB_THIS* session);
OV_EXPORT void rt_set_debug_last_line(COB_THIS* session, std::uint32_t line);

namespace engine {
// Ends the debugger's stepping, so that the routine runs on.
void stop_stepping(COB_THIS* session);
}  // namespace engine
// Tells the debugger that the routine of this depth returns.
void rt_watchpoints_routine_exit(COB_THIS* session, std::int32_t depth);

// Set up the runtime, and begin and end runs. The application object is held until another replaces it.
OV_EXPORT COB_THIS* rt_init(COB_THIS* session, shr_heap* heap);
OV_EXPORT std::uint32_t rt_set_class_handle(COB_THIS* session, ob_class_hndl application_class,
                                            OB_OBJECT* application);
OV_EXPORT std::uint32_t rt_start_run(COB_THIS* session);
OV_EXPORT std::uint32_t rt_stop_run(COB_THIS* session);
// Runs a HALT statement: ends the run, after the application's close event when `close` is set.
OV_EXPORT std::uint32_t ot_halt(COB_THIS* session, std::uint32_t close);
// Returns a random number from 1 to the limit (at most 32768); 0 for a limit below 1. All sessions share one
// generator.
OV_EXPORT std::int32_t ot_rand(COB_THIS* session, std::int32_t limit);
OV_EXPORT void ot_randomize(COB_THIS* session, std::uint32_t seed);
OV_EXPORT void ot_free_loaded_dlls(COB_THIS* session);
// Disconnects and frees every transaction of the session.
OV_EXPORT void rtdb_free_all_transactions(COB_THIS* session);
// Returns the module of a library that programs call, after loading it once; null when it can't be loaded.
OV_EXPORT HMODULE ot_get_dll_handle(COB_THIS* session, const char16_t* library, std::uint32_t* status);

// Makes an instance of the globally named class. Returns 0 when it can't.
OV_EXPORT std::uint32_t rt_create_obinst(COB_THIS* session, const char16_t* class_name, OB_OBJECT** object);

OV_EXPORT std::uint32_t vmProcessAttach(HMODULE module);
OV_EXPORT std::uint32_t vmProcessDetach(std::uint32_t flag);
OV_EXPORT HMODULE vmGetInstance();
