// The plain types that all calls of this layer share. Text is UTF-16 and ends with 0.
#pragma once

#include <cstdint>

using WPARAM = std::uintptr_t;
using LPARAM = std::intptr_t;
using LRESULT = std::intptr_t;
using ATOM = std::uint16_t;

// An event or thread, which can be waited for. Close it with CloseHandle.
using HANDLE = void*;
// A window. The value fits into 31 bits, and is given to another window only after its slot in the table of
// windows has been used 32,767 times.
using HWND = struct win_window_handle*;
// A loaded shared object. Null stands for the program itself.
using HMODULE = struct win_module_handle*;
using HINSTANCE = HMODULE;

struct POINT {
    std::int32_t x, y;
};

struct RECT {
    std::int32_t left, top, right, bottom;
};

inline constexpr std::uint32_t INFINITE = 0xFFFFFFFF;
