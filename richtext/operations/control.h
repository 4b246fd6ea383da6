// Calls operations on the control of a window.
#pragma once

#include "../view/richcontrol.h"

namespace rich_text {

// Keeps the control in memory during the call, even if a script ends it. Returns `missing` when the window is
// no such control. A `call` that returns nothing gives `done`, one that returns bool `done` or `nothing`.
template <class Call>
std::int32_t with(HWND window, Call call, std::int32_t missing = answer::failed) {
    rich_control* const found = control_of(window);
    if (!found) return missing;
    std::int32_t result = missing;
    gui::keep_control(window, [&] {
        found->letters().follow_rows();
        if (found->gone()) return;
        if constexpr (std::is_void_v<decltype(call(*found))>) {
            call(*found);
            result = answer::done;
        } else {
            result = static_cast<std::int32_t>(call(*found));
        }
        found->tell_change();
    });
    return result;
}

// Clears the undo history after a change by a script: otherwise Ctrl+Z could bring the text of another row
// into the current one.
template <class Change>
std::int32_t change_for_good(HWND window, Change change) {
    return with(window, [&](rich_control& control) {
        const std::int32_t result = change(control);
        if (result == answer::done) control.edited().forget_steps();
        return result;
    });
}

// Copies as much of the text as fits into a buffer of `size` units, with a final zero.
inline std::int32_t fill(char16_t* buffer, std::int32_t size, std::u16string_view text) {
    if (!buffer || size <= 0) return answer::failed;
    gui::give_text(text, static_cast<std::uintptr_t>(size), reinterpret_cast<std::intptr_t>(buffer));
    return answer::done;
}

inline std::int32_t length_of(std::u16string_view text) { return static_cast<std::int32_t>(text.size()); }

}  // namespace rich_text
