// Starting and ending applications, with their runtimes, their themes and the procedures of their windows.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "objmgr/rtdata.h"
#include "win/message.h"

OV_EXPORT void FN_Uninit(COB_THIS* session);
// Writes the name of the program's theme, and an empty text as its folder. Both buffers hold 260 characters.
OV_EXPORT void fnGetThemeType(COB_THIS* session, char16_t* name, char16_t* folder);
OV_EXPORT void FN_AppReleaseResources(COB_THIS* session);

// Makes a session that runs an application of the libraries. The application's object exists then, but none
// of its events has run. A null name means the default application. The session shares the system classes of
// `type_owner`, if that isn't null. Returns null when something fails; the heap stays the caller's.
OV_EXPORT COB_THIS* FN_RuntimeCreate(HMODULE host, const char16_t* application,
                                     const char16_t* const* libraries, std::uint32_t count, shr_heap* heap,
                                     std::uint32_t host_flags, COB_THIS* type_owner, std::uint32_t* status);
// Makes another session of the parent's application, for another thread. The caller destroys its heap.
OV_EXPORT ob_status FN_RuntimeCreateForThread(COB_THIS* parent, COB_THIS** session);
// Ends a runtime, its shared objects and its session; the parent becomes the thread's current session. The
// heap stays the caller's. Always returns 1.
OV_EXPORT std::uint32_t FN_RuntimeDestroy(COB_THIS* session);

// Like FN_RuntimeCreate, but the session has neither windows nor an application object.
OV_EXPORT COB_THIS* FN_RuntimeCreateMinimum(HMODULE host, const char16_t* application,
                                            const char16_t* const* libraries, std::uint32_t count,
                                            shr_heap* heap, std::uint32_t host_flags, COB_THIS* type_owner,
                                            std::uint32_t* status);
OV_EXPORT std::uint32_t FN_RuntimeDestroyMinimum(COB_THIS* session);

// The window procedure for objects of the class `window` and its descendants.
OV_EXPORT LRESULT FN_WindowWnd(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);

namespace app {
// create_application returns 1 when it has made the application object. When a script has asked for a
// restart, it first ends all that the last run has left, without the event "close". run_open_event returns 1
// when the event "open" has run or has no script. close_application returns the exit code, which the event
// "close" may leave in the global variable "message".
std::uint32_t create_application(COB_THIS* session, ob_class_hndl application_class);
std::uint32_t run_open_event(COB_THIS* session, const char16_t* command_line);
// Applies the program's theme, before the event "open" runs.
void take_theme(COB_THIS* session);
void theme_changed(COB_THIS* session);  // sets the colours of all windows again
std::int32_t close_application(COB_THIS* session, std::uint32_t run_close_event);

// arm_idle_timer makes the application's event "idle" run whenever so many seconds have passed without input.
// Another call starts the count again. disarm_idle_timer returns false when the timer wasn't armed.
[[nodiscard]] bool arm_idle_timer(COB_THIS* session, std::int32_t seconds);
bool disarm_idle_timer(COB_THIS* session);
void idle_timer_procedure(HWND window, std::uint32_t message, std::uintptr_t timer, std::uint32_t ticks);
LRESULT control_procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
}  // namespace app
