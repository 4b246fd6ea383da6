// The plain types that all calls of this layer share. Text is UTF-16 and ends with 0.
#pragma once

#include <cstddef>
#include <cstdint>

using WPARAM = std::uintptr_t;
using LPARAM = std::intptr_t;
using LRESULT = std::intptr_t;
using ATOM = std::uint16_t;

// A waitable thing: event or thread. Its maker closes it.
using HANDLE = void*;
// A window. The value fits into 31 bits and comes back only after the window's place has been used 32,767
// times.
using HWND = struct win_window_handle*;
// A loaded program or shared object. Null stands for the program.
using HMODULE = struct win_module_handle*;
using HINSTANCE = HMODULE;

struct POINT {
    std::int32_t x, y;
};

struct RECT {
    std::int32_t left, top, right, bottom;
};

inline constexpr std::uint32_t INFINITE = 0xFFFFFFFF;
