// Tips: short texts that show when the pointer rests on something. A top-level window has one tip window for
// all that lies in it.
#pragma once

#include "gui/window.h"

namespace gui {

// Sets the tip of a whole window; an empty text removes it.
void set_tip(HWND window, std::u16string_view text);

// Sets the tip for the part of a control below the pointer. The control calls this with each move of the
// pointer, with an empty text where there is no tip. The place is relative to its inner corner.
void offer_tip(HWND window, const draw::rectangle& place, std::u16string_view text);

// Hides the tip, which stays away until the pointer is over something else.
void end_tip();
// Called when the pointer has come to another window, whose tip then waits to show.
void look_for_tip(HWND window);

}  // namespace gui
