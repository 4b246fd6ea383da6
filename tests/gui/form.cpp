/*
 * Hosts the controls under test in a bare popup window and turns what they send to their parent
 * into text and calls. The window procedure is static and finds its object through one shared
 * pointer, so the form made last receives the messages of all forms. That pointer is set before
 * the window is made and cleared before it is destroyed, so messages sent during destruction are
 * not recorded.
 */
#include "form.h"

#include "draw/painter.h"

namespace tests {

form::form(draw::size inner) {
    // A class can be registered only once under its name, so all forms share this result.
    static const bool known = [] {
        WNDCLASSW description{};
        description.lpfnWndProc = procedure;
        description.lpszClassName = u"Test Form";
        description.hbrBackground = reinterpret_cast<void*>(std::intptr_t{COLOR_BTNFACE + 1});
        return RegisterClassW(&description) != 0;
    }();
    EXPECT_TRUE(known);
    shown_ = this;
    window = CreateWindowExW(0, u"Test Form", u"Form", WS_POPUP | WS_VISIBLE, 20, 20, inner.width,
                             inner.height, nullptr, nullptr, nullptr, nullptr);
}

form::~form() {
    shown_ = nullptr;
    DestroyWindow(window);
}

HWND form::add(const char16_t* kind, std::uint32_t style, const char16_t* text, draw::rectangle place,
               std::uint32_t extended_style) {
    const HWND made = CreateWindowExW(extended_style, kind, text, WS_CHILD | WS_VISIBLE | style, place.left,
                                      place.top, place.width(), place.height(), window,
                                      reinterpret_cast<void*>(std::intptr_t{++last_id_}), nullptr, nullptr);
    gui::look look;
    look.text = gui::theme::colours().text;
    look.background = gui::theme::colours().window;
    look.see_through = std::u16string_view(kind) == u"button";
    gui::set_look(made, look);
    return made;
}

draw::picture form::picture(double scale) const {
    RECT inner;
    GetClientRect(window, &inner);
    // The area grows with the scale and is cut to whole pixels: a width of 420 at 1.5 gives 630.
    const draw::size area{static_cast<int>(inner.right * scale), static_cast<int>(inner.bottom * scale)};
    draw::picture made(area);
    draw::painter on(draw::canvas{made.pixels().data(), area.width, area.height, area.width, scale, {}});
    gui::paint_into(on, window);
    return made;
}

LRESULT form::procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    if (message == WM_COMMAND && shown_) {
        const int code = static_cast<int>(first >> 16);
        const HWND from = reinterpret_cast<HWND>(second);
        // Ids start at 101, so the first control is told as 1. This comes before the callback,
        // which may destroy the window whose id is asked for.
        shown_->told += std::to_string(GetDlgCtrlID(from) - 100) + ":" + std::to_string(code) + " ";
        if (shown_->also) shown_->also(from, code);
    }
    if (message == WM_DRAWITEM && shown_ && shown_->draws)
        shown_->draws(*reinterpret_cast<const DRAWITEMSTRUCT*>(second));
    return DefWindowProcW(window, message, first, second);
}

}  // namespace tests
