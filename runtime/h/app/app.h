// Applications: their runtimes, their object and its events, and the procedures of their windows.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "objmgr/rtdata.h"
#include "win/message.h"

OV_EXPORT void FN_Uninit(COB_THIS* session);
// The name that the program's theme has, and an empty folder; there is room for 260 characters each.
OV_EXPORT void fnGetThemeType(COB_THIS* session, char16_t* name, char16_t* folder);
OV_EXPORT void FN_AppReleaseResources(COB_THIS* session);

// A session that runs an application of the libraries: its object is made, its events are not run yet.
// Without a name it is the application of programs that have none. Types are shared with another session, if
// one is given. Null when something fails; the heap stays the caller's.
OV_EXPORT COB_THIS* FN_RuntimeCreate(HMODULE host, const char16_t* application,
                                     const char16_t* const* libraries, std::uint32_t count, shr_heap* heap,
                                     std::uint32_t host_flags, COB_THIS* type_owner, std::uint32_t* status);
// Another one of the same application, for another thread, with a heap of its own that the caller destroys.
OV_EXPORT ob_status FN_RuntimeCreateForThread(COB_THIS* parent, COB_THIS** session);
// Ends a runtime, its shared objects and its session; the parent becomes the thread's current session. The
// heap stays the creator's. Always gives 1.
OV_EXPORT std::uint32_t FN_RuntimeDestroy(COB_THIS* session);

// A runtime that has linked its application, but has neither windows nor an application object.
OV_EXPORT COB_THIS* FN_RuntimeCreateMinimum(HMODULE host, const char16_t* application,
                                            const char16_t* const* libraries, std::uint32_t count,
                                            shr_heap* heap, std::uint32_t host_flags, COB_THIS* type_owner,
                                            std::uint32_t* status);
OV_EXPORT std::uint32_t FN_RuntimeDestroyMinimum(COB_THIS* session);

// The procedure of all windows, and the one that stands before those of all controls.
OV_EXPORT LRESULT FN_WindowWnd(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);

namespace app {
// The application object: 1 when it is made; 1 when its event "open" ran, which may be absent; the exit code,
// which the event "close" may leave in the global variable "message". When a script has asked for a restart,
// making the object first ends all that the last run has left, without its event "close".
std::uint32_t create_application(COB_THIS* session, ob_class_hndl application_class);
std::uint32_t run_open_event(COB_THIS* session, const char16_t* command_line);
// Before its event "open" a program takes its theme.
void take_theme(COB_THIS* session);
void theme_changed(COB_THIS* session);  // all its windows take their colours anew
std::int32_t close_application(COB_THIS* session, std::uint32_t run_close_event);

// The application's event "idle" runs whenever so many seconds have passed without input. Arming again starts
// the count anew. Disarming is false when the timer was not armed.
[[nodiscard]] bool arm_idle_timer(COB_THIS* session, std::int32_t seconds);
bool disarm_idle_timer(COB_THIS* session);
void idle_timer_procedure(HWND window, std::uint32_t message, std::uintptr_t timer, std::uint32_t ticks);
LRESULT control_procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
}  // namespace app
