// Runs applications: for the launcher, for a built executable, for a development environment in its own
// session, and for another application.
#pragma once

#include <functional>
#include <string_view>

#include "objmgr/session.h"
#include "win/types.h"

namespace shr::db {
class connection;
}

// Makes a session in run mode, without libraries, types and windows yet. Returns null when the heap is null.
COB_THIS* make_run_session(shr_trace_context* trace, shr_heap* heap, std::uint32_t host_flags);
// Finds an application, makes it the session's and links the entries that it uses. A null library stands for
// all libraries of the session.
ob_class_hndl link_application(COB_THIS* session, const char16_t* library, const char16_t* name);

// Calls `open`, then runs events until the application ends, and starts again whenever a script has asked for
// a restart. `open` returns false when there is nothing to run.
void run_application(COB_THIS* session, const std::function<bool()>& open);
// Runs the session's application as a program of its own, from its event "open" to the end of the session,
// and returns the exit code. The heap stays the caller's.
int run_as_program(COB_THIS* session, const std::u16string& command_line, std::int32_t show_command);
// Creates the trace that "/OVDEBUG" or "/DEBUG=n" in a command line asks for. Its file stands beside the
// program and ends in .dbg. Returns null without such a switch. The caller destroys the trace.
shr_trace_context* trace_of_program(std::u16string_view command_line, const std::u16string& program);

// Hosts fill in these records, so their layouts are fixed.
#pragma pack(push, 4)
struct FN_RUN_EXECUTABLE {
    HMODULE executable;
    HMODULE previous;  // always null
    const char16_t* command_line;
    std::uint32_t show_command;
    const char16_t* icon;  // for windows without an icon of their own
    std::uint32_t is_host;
};

struct FN_RUN_FORM {
    std::uint32_t autocommit;
    HWND place;                       // the form opens in the place of this sheet
    HWND active;                      // the session's active window from now on
    HWND sheet_area;                  // the frame's area that holds its sheets
    shr::db::connection* connection;  // for the application's transaction object "sqlca"
    std::uint8_t unused[32];
    ob_class_hndl window_class;
};
#pragma pack(pop)

// Runs the application of an executable and returns its exit code.
OV_EXPORT std::int32_t FN_RunExecutable(HMODULE executable, HMODULE previous, const char16_t* command_line,
                                        std::uint32_t show_command, const char16_t* icon,
                                        std::uint32_t is_host);
OV_EXPORT std::int32_t FN_RunExecutableEx(const FN_RUN_EXECUTABLE* request);

// Runs an application in a session that goes on afterwards. Returns 0 when the application can't be linked,
// else 1. Without the flag 1 the run notices classes that are changed meanwhile.
OV_EXPORT std::uint32_t FN_RunApplication(COB_THIS* session, HMODULE host, const char16_t* library,
                                          const char16_t* application, const char16_t* icon,
                                          const char16_t* small_icon, std::uint32_t flags);
// Opens one window of the application without running the application's events. When `suspended` isn't 0, the
// window's events don't run either. Returns what opening the window has returned, 1 for success; 0 when the
// application can't be linked.
OV_EXPORT std::int32_t FN_RunWindow(COB_THIS* session, HMODULE host, const char16_t* library,
                                    const char16_t* application, std::uint32_t flags,
                                    ob_class_hndl window_class, std::uint32_t suspended);
// Opens a window as a sheet in a frame of the session. Returns 1 when it is open.
OV_EXPORT std::uint32_t FN_RunForm(COB_THIS* session, const FN_RUN_FORM* form, void*, void*);

// Makes the session ready for components that a server calls, without an application object.
OV_EXPORT std::uint32_t FN_StartMirrelDebug(COB_THIS* session, HMODULE host, const char16_t* library,
                                            const char16_t* application, const char16_t* icon,
                                            const char16_t* small_icon, std::uint32_t flags);
OV_EXPORT std::uint32_t FN_StopMirrelDebug(COB_THIS* session);

enum helper_status : std::uint32_t { helper_started = 0, helper_no_heap = 1, helper_no_runtime = 2 };
// Starts an application beside the running one, on a thread of its own. If it already runs and has a window,
// that comes to the front instead. It ends with its last window, or with FN_TerminateHelperApps.
OV_EXPORT COB_THIS* FN_RunHelperApp(HMODULE host, const char16_t* application,
                                    const char16_t* const* libraries, std::uint32_t count,
                                    std::uint32_t host_flags, const char16_t* command_line,
                                    COB_THIS* type_owner, std::uint32_t* status);
OV_EXPORT void FN_TerminateHelperApps();
