// Kinds of windows that others than the layer bring.
#pragma once

#include "win/window.h"

namespace gui {

// For the whole program. Its windows learn of double clicks.
inline void register_kind(const char16_t* name, WNDPROC procedure) {
    constexpr std::uint32_t double_clicks = 0x0008;
    WNDCLASSEXW described{};
    described.cbSize = sizeof described;
    described.style = CS_GLOBALCLASS | double_clicks;
    described.lpfnWndProc = procedure;
    described.lpszClassName = name;
    RegisterClassExW(&described);
}

}  // namespace gui
