// Plug-ins: programs that run in a window of their host, on the host's thread, and can't reach anything
// outside their windows. The host's message loop serves the windows; `FN_PluginPollLoop` runs requests until
// the host posts WM_USER to the thread.
#pragma once

#include "objmgr/session.h"
#include "win/window.h"

class OB_ICONTEXT;

enum plugin_result : std::int32_t {
    plugin_started = 0,
    plugin_no_heap = -1,
    plugin_no_runtime = -2,
    plugin_not_opened = -3,
    plugin_no_object = -4
};

// Runs the application's event "open" with the command line. If a class is given, it makes a window object,
// and opens it inside the host's window if `opens` isn't 0. FN_PluginStop ends all this after failures, too.
OV_EXPORT std::int32_t FN_PluginStart(HMODULE host, const char16_t* application,
                                      const char16_t* const* libraries, std::uint32_t count,
                                      std::uint32_t opens, std::int32_t width, std::int32_t height,
                                      std::uint32_t host_flags, COB_THIS* type_owner, HWND around,
                                      const char16_t* window_class, const char16_t* command_line,
                                      shr_heap** heap, COB_THIS** session, OB_OBJECT** window, HWND* handle,
                                      OB_ICONTEXT* context);
OV_EXPORT std::int32_t FN_PluginStop(COB_THIS** session, shr_heap** heap, OB_OBJECT** window, HWND* handle);
OV_EXPORT std::int32_t FN_PluginPollLoop(COB_THIS* session);
