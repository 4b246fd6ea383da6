// A session's window-system data, made by FN_Init and freed by FN_Uninit.
#pragma once

#include "session.h"
#include "win/types.h"

struct FN_RTDATA {
    std::int32_t show_command;
    std::uint32_t loop_depth;
    std::uint32_t idle_armed;
    std::uint32_t minimal;
    HWND active_window;
    HWND mdi_client;
    std::uint32_t last_activity;  // tick of the last keyboard or mouse input
    shr_heap* heap;
    HMODULE runtime_module;
    HMODULE host_module;
    void* active_accelerators;
    shr_list* extra_accelerators;
    // Exits that loops still have to take: one each, and one of the innermost loop.
    std::int32_t loop_exit_count;
    std::uint32_t loop_exit_flag;
};

// While a session is suspended, window messages fire no script event.
OV_EXPORT std::uint32_t FN_RtSuspended(COB_THIS* session);
OV_EXPORT void FN_RtSuspend(COB_THIS* session, std::uint32_t flag);
