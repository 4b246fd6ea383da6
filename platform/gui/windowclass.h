// Kinds of windows that others than the layer bring.
#pragma once

#include "win/window.h"

namespace gui {

// For the whole program.
inline bool register_kind(const char16_t* name, WNDPROC procedure, bool knows_double_clicks = true) {
    constexpr std::uint32_t double_clicks = 0x0008;
    WNDCLASSEXW described{};
    described.cbSize = sizeof described;
    described.style = CS_GLOBALCLASS | (knows_double_clicks ? double_clicks : 0);
    described.lpfnWndProc = procedure;
    described.lpszClassName = name;
    return RegisterClassExW(&described);
}

}  // namespace gui
