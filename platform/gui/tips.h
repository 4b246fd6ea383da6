// Tips: short texts that show when the pointer rests on something. A top-level window has one tip window for
// all that lies in it.
#pragma once

#include <string>

#include "gui/window.h"

namespace gui {

// For the whole window; an empty text takes it away.
void set_tip(HWND window, std::u16string_view text);

// For a part of a control, which tells it with each move of the pointer. The place counts from its inner
// corner; an empty text when the pointer is over nothing that has one.
void offer_tip(HWND window, const draw::rectangle& place, std::u16string_view text);

// What shows goes, and stays away until the pointer is over something else.
void end_tip();
// The pointer is over this window now.
void look_for_tip(HWND window);

}  // namespace gui
