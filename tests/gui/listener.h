// Gets the WM_NOTIFY messages of a form's controls, which it may answer, and the form's scroll messages.
#pragma once

#include <functional>

#include "gui/gui.h"

namespace tests {

struct listener {
    explicit listener(HWND form) : form(form) {
        SetPropW(form, u"listener", this);
        usual = reinterpret_cast<WNDPROC>(
            SetWindowLongPtrW(form, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(procedure)));
    }
    ~listener() {
        if (!IsWindow(form)) return;
        SetWindowLongPtrW(form, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(usual));
        RemovePropW(form, u"listener");
    }
    listener(const listener&) = delete;
    static LRESULT procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
        auto& own = *static_cast<listener*>(GetPropW(window, u"listener"));
        if (message == WM_NOTIFY) {
            const auto& header = *reinterpret_cast<const NMHDR*>(second);
            if (own.answers)
                if (const LRESULT result = own.answers(header)) return result;
        }
        if (own.scrolls && (message == WM_HSCROLL || message == WM_VSCROLL))
            own.scrolls(static_cast<int>(first & 0xFFFF), static_cast<int>(first >> 16));
        return CallWindowProcW(own.usual, window, message, first, second);
    }

    HWND form;
    WNDPROC usual = nullptr;
    std::function<LRESULT(const NMHDR&)> answers;
    std::function<void(int code, int position)> scrolls;
};

}  // namespace tests
