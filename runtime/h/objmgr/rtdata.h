// A session's window-system data, made by FN_Init and freed by FN_Uninit. What a subsystem keeps with a
// session is attached to it (attachments.h) and needs no field here.
#pragma once

#include <atomic>
#include <utility>

#include "objmgr/session.h"
#include "win/types.h"

// A start flag: the application was started as a program, not by a host.
inline constexpr std::uint32_t run_from_executable = 2;

struct session_windows;

struct FN_RTDATA {
    std::int32_t show_command;
    std::uint32_t loop_depth;
    std::uint32_t idle_armed;
    std::uint32_t minimal;
    std::uint32_t last_activity;  // tick of the last keyboard or mouse input
    shr_heap* heap;
    HMODULE runtime_module;
    HMODULE host_module;
    std::uintptr_t idle_timer;
    std::int32_t idle_seconds;
    std::uint32_t restart;             // the application is to be opened anew when its scripts have ended
    std::uint32_t start_tick;          // when the application object was made; a child has that of its root
    std::uint32_t application_starts;  // objects of variables that have constructors are not made yet
    std::uint32_t skips_destructors;   // at the end of a run, if destructors keep making objects
    std::uint32_t start_flags;         // run_from_executable, and what a host gave FN_RunApplication
    std::uint32_t plug_in;             // the session lives in a window of another application
    char16_t* command_line;            // in the heap; null for none
    // Whether a script ended without an error message, and where the first one was. Mostly memory had run
    // out: nothing is allocated for this.
    std::uint32_t is_broken_off;
    char16_t broken_off_at[240];
    // Where a host wants to know whether an error was shown, also after the session's end; else null.
    std::atomic<bool>* has_shown_error;
    session_windows* windows;  // sessionwindows.h
};

OV_EXPORT FN_RTDATA* FN_Init(COB_THIS* session, shr_heap* heap, HMODULE host, std::uint32_t minimal);
// The module that was given to FN_Init.
OV_EXPORT HMODULE FN_GetExeInstance(COB_THIS* session);

// While a session is suspended, window messages fire no script event.
OV_EXPORT std::uint32_t FN_RtSuspended(COB_THIS* session);
OV_EXPORT void FN_RtSuspend(COB_THIS* session, std::uint32_t flag);
// Lets the session stop and its windows close; does nothing when none is open. With the state 1 no script is
// asked or told.
OV_EXPORT void FN_RtTerminate(COB_THIS* session, std::uint32_t state);
namespace app {
// Closes what is still open at the end of a run, at once and without scripts.
void close_windows(COB_THIS* session);
}  // namespace app
// Whether an application runs; the window that was activated last.
OV_EXPORT std::uint32_t FN_RtActive(COB_THIS* session);
OV_EXPORT HWND FN_RtActiveWnd(COB_THIS* session);
// Returns the number of open response windows, which block all other windows.
OV_EXPORT std::uint32_t FN_RtRespCnt(COB_THIS* session);
// Sends a message to every control of a system class.
OV_EXPORT void FN_RtBroadcast(COB_THIS* session, std::uint16_t class_id, std::uint32_t message,
                              std::uintptr_t first, std::intptr_t second);

namespace objmgr {

// Called when a session with window data ends. For the last one, calls `as_last` before another can begin,
// and returns true.
bool leave_window_systems(void (*as_last)());

// While this lives, scripts run although the session was told to stop or is suspended. A stop or suspension
// that comes meanwhile stays.
class free_run {
  public:
    explicit free_run(COB_THIS* session)
        : session_(session),
          stop_(std::exchange(session->stop_requested, 0)),
          suspended_(session->rtdata ? FN_RtSuspended(session) : 0) {
        if (suspended_) FN_RtSuspend(session, 0);
    }
    ~free_run() {
        if (suspended_ && !FN_RtSuspended(session_)) FN_RtSuspend(session_, suspended_);
        if (!session_->stop_requested) session_->stop_requested = stop_;
    }
    free_run(const free_run&) = delete;
    free_run& operator=(const free_run&) = delete;

  private:
    COB_THIS* session_;
    std::uint32_t stop_;
    std::uint32_t suspended_;
};

}  // namespace objmgr
