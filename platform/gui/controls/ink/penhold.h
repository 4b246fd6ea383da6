// What the controls that take ink have in common: a stroke while it is being drawn, and how ink looks on a
// ground.
#pragma once

#include <optional>
#include <vector>

#include "gui/pen.h"
#include "gui/window.h"
#include "ink/stroke.h"

#include "gui/controls/ink/ink.def"

namespace draw {
class painter;
}

namespace gui {

// The moves in hand as places on the sheet of a window, whose corner may be scrolled out. There is at least
// one: where the message is, if a program has sent that.
std::vector<ink::point> points_in_hand(HWND window, draw::point message, draw::point scrolled = {});
// The units of the sheet that an area of it touches, on the window.
draw::rectangle on_window(const draw::rectangle& of_sheet, draw::point scrolled = {});

// Areas are those of the sheet that look different now.
class pen_hold {
  public:
    explicit operator bool() const { return stroke_.has_value(); }
    const std::optional<ink::stroke>& stroke() const { return stroke_; }

    draw::rectangle begin(const std::vector<ink::point>& points, const ink::pen& with);
    draw::rectangle go_on(const std::vector<ink::point>& points);
    ink::stroke end();

  private:
    std::optional<ink::stroke> stroke_;
    std::uint32_t began_ = 0;
};

// Ink that can't be read on the ground of a program's theme, which it was not chosen for, is shown in another
// colour. So is all that can't be read anywhere when `always` says so.
void paint_ink(draw::painter& on, std::span<const ink::stroke> strokes, draw::colour ground, bool always);

// What INN_GESTURE points to.
struct NMINKGESTURE {
    NMHDR hdr;
    std::int32_t kind;
};

}  // namespace gui
