// A form for controls of every kind, which writes down what they tell it.
#pragma once

#include <functional>
#include <string>

#include "gui/gui.h"
#include "gui/theme/theme.h"
#include "user.h"

namespace tests {

class form {
  public:
    explicit form(draw::size inner = {420, 260});
    ~form();
    form(const form&) = delete;

    // Its text is black on the form's ground, or on white for what takes text.
    HWND add(const char16_t* kind, std::uint32_t style, const char16_t* text, draw::rectangle place,
             std::uint32_t extended_style = 0);

    // As on a screen with so many pixels for a logical one.
    draw::picture picture(double scale) const;

    HWND window;
    std::string told;                          // "Save:0 ", the text or number of the control and the code
    std::function<void(HWND, int code)> also;  // may destroy whatever it likes
    std::function<void(const DRAWITEMSTRUCT&)> draws;

  private:
    static LRESULT procedure(HWND, std::uint32_t, WPARAM, LPARAM);

    int last_id_ = 100;
    static inline form* shown_ = nullptr;
};

}  // namespace tests
