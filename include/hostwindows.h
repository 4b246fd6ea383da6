// Types of windows and notices for hosts, from the headers of the window layer where these exist.
#pragma once

#if __has_include("gui/window.h")
#include "gui/window.h"
#else

#include <cstdint>

using HWND = struct win_window_handle*;
using HMODULE = struct win_module_handle*;

struct POINT {
    std::int32_t x, y;
};
struct RECT {
    std::int32_t left, top, right, bottom;
};

// The record that lParam of WM_NOTIFY leads to begins with this.
struct NMHDR {
    HWND hwndFrom;
    std::uintptr_t idFrom;
    std::int32_t code;
};

#endif
