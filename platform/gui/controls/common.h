// What several controls share: their text, and items that the parent draws.
#pragma once

#include <string>
#include <string_view>

#include "gui/control.h"

namespace gui {

// Values in a DRAWITEMSTRUCT: the kind of the control, what to draw, and the state of the item.
inline constexpr std::uint32_t ODT_MENU = 1, ODT_LISTBOX = 2, ODT_COMBOBOX = 3, ODT_BUTTON = 4;
inline constexpr std::uint32_t ODA_DRAWENTIRE = 1, ODA_SELECT = 2, ODA_FOCUS = 4;
inline constexpr std::uint32_t ODS_SELECTED = 0x0001, ODS_GRAYED = 0x0002, ODS_DISABLED = 0x0004,
                               ODS_CHECKED = 0x0008, ODS_FOCUS = 0x0010, ODS_COMBOBOXEDIT = 0x1000;

// Returns the text that the window keeps, without asking the program's procedure.
inline std::u16string kept_text(HWND window) {
    std::u16string text(static_cast<std::size_t>(DefWindowProcW(window, WM_GETTEXTLENGTH, 0, 0)), 0);
    if (!text.empty())
        text.resize(static_cast<std::size_t>(
            DefWindowProcW(window, WM_GETTEXT, text.size() + 1, reinterpret_cast<LPARAM>(text.data()))));
    return text;
}

// Answers WM_GETTEXT with as much of the text as there is room for.
inline std::intptr_t give_text(std::u16string_view text, std::uintptr_t room, std::intptr_t place) {
    auto* const to = reinterpret_cast<char16_t*>(place);
    if (!to || !room) return 0;
    const std::size_t length = text.copy(to, room - 1);
    to[length] = 0;
    return static_cast<std::intptr_t>(length);
}

// Returns the pointer's place from the second parameter of a message.
constexpr draw::point place_in(std::intptr_t second) {
    return {static_cast<std::int16_t>(second), static_cast<std::int16_t>(second >> 16)};
}

// Convert a place in a window's inner area to one on the screen, and back.
inline draw::point to_screen(HWND window, draw::point place) {
    POINT moved{place.x, place.y};
    ClientToScreen(window, &moved);
    return {moved.x, moved.y};
}
inline draw::point from_screen(HWND window, draw::point place) {
    POINT moved{place.x, place.y};
    ScreenToClient(window, &moved);
    return {moved.x, moved.y};
}

}  // namespace gui
