// What the tests of calendars and date pickers share.
#pragma once

#include "form.h"
#include "gui/controls/dates/calendar.h"
#include "listener.h"

namespace tests {

inline std::intptr_t ask(HWND window, std::uint32_t message, std::intptr_t first = 0,
                         const void* second = nullptr) {
    return SendMessageW(window, message, static_cast<WPARAM>(first), reinterpret_cast<LPARAM>(second));
}

inline shr_datetime moment(int year, int month, int day, int hour = 0, int minute = 0) {
    shr_datetime made{};
    shr_datetime_set(&made, year, month, day, hour, minute, 0, 0);
    return made;
}

// Uses a control again and again. Each time another one of its notifications destroys it, or its form.
inline void use_while_it_ends(const char16_t* kind, std::uint32_t style, draw::rectangle place, int most_told,
                              const std::function<void(user&)>& use) {
    for (int step = 1; step < most_told; ++step) {
        form form;
        user user;
        const HWND window = form.add(kind, style, u"", place);
        int told = 0;
        listener listener(form.window);
        listener.answers = [&](const NMHDR&) {
            if (++told == step) DestroyWindow(step % 2 ? window : form.window);
            return 0;
        };
        use(user);
    }
}

}  // namespace tests
