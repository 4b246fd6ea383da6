// Short questions that dialogs ask in between.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "gui/window.h"

namespace gui {

// True when the user presses the button with this text; the usual one is "Cancel".
bool confirm(HWND owner, std::u16string_view title, std::u16string_view text, std::u16string_view verb);

// A text to fill in.
std::optional<std::u16string> ask_for_text(HWND owner, std::u16string_view title, std::u16string_view label,
                                           std::u16string_view text, std::u16string_view verb);

}  // namespace gui
