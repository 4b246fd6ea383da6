// Shows a text below a window at once, until the next click or key.
#pragma once

#include <string_view>

#include "gui/window.h"

namespace gui {

void show_note(HWND window, std::u16string_view text);

}  // namespace gui
