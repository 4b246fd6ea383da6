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

// Returns the pen's moves of the message in hand, as places on the window's sheet, which may be scrolled. For
// a message that a program has sent, that is the place in the message.
std::vector<ink::point> latest_pen_points(HWND window, draw::point message, draw::point scrolled = {});
// Returns the area of the window that an area of the sheet touches.
draw::rectangle on_window(const draw::rectangle& of_sheet, draw::point scrolled = {});

// A stroke while it is being drawn. `begin` and `go_on` return the area of the sheet that has changed.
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

// Paints ink. Colours that can't be read on the ground are replaced when the program has a theme, which the
// ink was not chosen for, and always if `always` is set.
void paint_ink(draw::painter& on, std::span<const ink::stroke> strokes, draw::colour ground, bool always);

// What INN_GESTURE points to.
struct NMINKGESTURE {
    NMHDR hdr;
    std::int32_t kind;
};

}  // namespace gui
