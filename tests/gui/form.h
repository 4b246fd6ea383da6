// A form for tests of controls, which records their notifications.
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

    // Adds a control with the theme's colours for texts. Buttons show the form behind them.
    HWND add(const char16_t* kind, std::uint32_t style, const char16_t* text, draw::rectangle place,
             std::uint32_t extended_style = 0);

    // Returns the form as it is drawn on a screen with this scale.
    draw::picture picture(double scale) const;

    HWND window;
    std::string told;                          // "1:0 ": the first control has sent code 0
    std::function<void(HWND, int code)> also;  // called for each code; may destroy windows
    std::function<void(const DRAWITEMSTRUCT&)> draws;

  private:
    static LRESULT procedure(HWND, std::uint32_t, WPARAM, LPARAM);

    int last_id_ = 100;
    static inline form* shown_ = nullptr;
};

}  // namespace tests
