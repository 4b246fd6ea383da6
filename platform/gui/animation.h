// Shows and hides windows with an animation.
#pragma once

#include "gui/window.h"

namespace gui {

enum class animation : unsigned char {
    slide_down,
    slide_up,
    slide_right,
    slide_left,
    roll_down,
    roll_up,
    roll_right,
    roll_left,
    fade,
    from_centre
};

// Shows a hidden window as ShowWindow does, or hides it, and returns when the animation has ended. Top-level
// windows always fade, since the display shows them as a whole.
void show_in_steps(HWND window, int how, animation steps, int milliseconds);
void hide_in_steps(HWND window, animation steps, int milliseconds);

}  // namespace gui
