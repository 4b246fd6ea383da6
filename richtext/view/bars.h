// The bars beside the text: separate windows that never have the focus. They keep no state, but read the
// document each time that they are painted.
#pragma once

#include "gui/window.h"

namespace rich_text {

inline constexpr char16_t tool_bar_kind[] = u"OVRTC190tools", ruler_kind[] = u"OVRTC190ruler",
                          status_bar_kind[] = u"OVRTC190status";

class bars {
  public:
    enum which : std::uint8_t { tools, ruler, status, down, across, count };

    // Creates or destroys the bar's window.
    void show(HWND control, which bar, bool shows);
    bool shows(which bar) const { return windows_[bar] != nullptr; }
    // Places the bars, and returns the area that is left for the text.
    draw::rectangle place(const draw::rectangle& area) const;
    void tell_scrolled(which bar, int length, int page, int position) const;
    void look_again() const;

  private:
    HWND windows_[count] = {};
};

}  // namespace rich_text
