// Registers window classes of other libraries.
#pragma once

#include "gui/control.h"

namespace gui {

// Registers a class for the whole program.
inline bool register_kind(const char16_t* name, WNDPROC procedure, bool knows_double_clicks = true) {
    constexpr std::uint32_t double_clicks = 0x0008;
    WNDCLASSEXW described{};
    described.cbSize = sizeof described;
    described.style = CS_GLOBALCLASS | (knows_double_clicks ? double_clicks : 0);
    described.lpfnWndProc = procedure;
    described.lpszClassName = name;
    return RegisterClassExW(&described);
}

// The window procedure for controls of this type, which are made with the window and `given`.
template <class Type, auto... given>
LRESULT procedure_of(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    return control_procedure(window, message, first, second, [](HWND made) -> std::unique_ptr<control> {
        return std::make_unique<Type>(made, given...);
    });
}

}  // namespace gui
