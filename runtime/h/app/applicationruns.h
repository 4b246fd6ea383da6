// Runs of applications, which may be started by the launcher, a built executable, a development environment
// in a session that it keeps, or another application.
#pragma once

#include <functional>
#include <string_view>

#include "objmgr/session.h"
#include "win/types.h"

namespace shr::db {
class connection;
}

// A session in run mode, without libraries, types and windows yet. Null without a heap.
COB_THIS* make_run_session(shr_trace_context* trace, shr_heap* heap, std::uint32_t host_flags);
// Finds an application, makes it the session's own and links what it reaches. Null looks in all libraries.
ob_class_hndl link_application(COB_THIS* session, const char16_t* library, const char16_t* name);

// Starts with what `open` does, lives from events, and starts anew as often as a script asks for a restart.
// `open` is false when nothing is to run.
void run_application(COB_THIS* session, const std::function<bool()>& open);
// Runs the session's application as a program of its own, from its event "open" to the end of the session,
// and gives the exit code. What the session has used, its heap too, stays the caller's.
int run_as_program(COB_THIS* session, const std::u16string& command_line, std::int32_t show_command);
// What "/OVDEBUG" and "/DEBUG=n" in a command line ask for: a trace beside the program, in a file that ends
// in .dbg. Null when nothing does. The caller destroys it.
shr_trace_context* trace_of_program(std::u16string_view command_line, const std::u16string& program);

// The layouts are those of hosts.
#pragma pack(push, 4)
struct FN_RUN_EXECUTABLE {
    HMODULE executable;
    HMODULE previous;  // always null
    const char16_t* command_line;
    std::uint32_t show_command;
    const char16_t* icon;  // of windows that have none of their own
    std::uint32_t is_host;
};

struct FN_RUN_FORM {
    std::uint32_t autocommit;
    HWND place;                       // the sheet whose place the form takes
    HWND active;                      // the session's active window from now on
    HWND sheet_area;                  // of the frame
    shr::db::connection* connection;  // for the application's "sqlca"
    std::uint8_t unused[32];
    ob_class_hndl window_class;
};
#pragma pack(pop)

// The exit code, 0 for an executable without an application.
OV_EXPORT std::int32_t FN_RunExecutable(HMODULE executable, HMODULE previous, const char16_t* command_line,
                                        std::uint32_t show_command, const char16_t* icon,
                                        std::uint32_t is_host);
OV_EXPORT std::int32_t FN_RunExecutableEx(const FN_RUN_EXECUTABLE* request);

// In a session that goes on afterwards. They answer 1 when the application was linked and has run. The flag 1
// runs it as a user will have it; without that, changed classes are noticed.
OV_EXPORT std::uint32_t FN_RunApplication(COB_THIS* session, HMODULE host, const char16_t* library,
                                          const char16_t* application, const char16_t* icon,
                                          const char16_t* small_icon, std::uint32_t flags);
// One window of it, without the application's events. Suspended it fires none itself. A window that could
// not be opened gives what its opening answered.
OV_EXPORT std::int32_t FN_RunWindow(COB_THIS* session, HMODULE host, const char16_t* library,
                                    const char16_t* application, std::uint32_t flags,
                                    ob_class_hndl window_class, std::uint32_t suspended);
// Opens a window as a sheet in a frame of the session. 1 when it is there.
OV_EXPORT std::uint32_t FN_RunForm(COB_THIS* session, const FN_RUN_FORM* form, void*, void*);

// Makes the session ready for components that a server calls, without an application object.
OV_EXPORT std::uint32_t FN_StartMirrelDebug(COB_THIS* session, HMODULE host, const char16_t* library,
                                            const char16_t* application, const char16_t* icon,
                                            const char16_t* small_icon, std::uint32_t flags);
OV_EXPORT std::uint32_t FN_StopMirrelDebug(COB_THIS* session);

// Applications beside the running one, each on a thread of its own. One that runs already and has a window
// comes to the front instead. They end with their last window, or all at once.
enum helper_status : std::uint32_t { helper_started = 0, helper_no_heap = 1, helper_no_runtime = 2 };
OV_EXPORT COB_THIS* FN_RunHelperApp(HMODULE host, const char16_t* application,
                                    const char16_t* const* libraries, std::uint32_t count,
                                    std::uint32_t host_flags, const char16_t* command_line,
                                    COB_THIS* type_owner, std::uint32_t* status);
OV_EXPORT void FN_TerminateHelperApps();
