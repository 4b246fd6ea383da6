// Short questions that dialogs ask in between.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "gui/window.h"

namespace gui {

// Returns true when the user presses the button with the text `verb`. The default is "Cancel".
bool confirm(HWND owner, std::u16string_view title, std::u16string_view text, std::u16string_view verb);

// Asks for a text and begins with `text`. Returns nothing when the user cancels.
std::optional<std::u16string> ask_for_text(HWND owner, std::u16string_view title, std::u16string_view label,
                                           std::u16string_view text, std::u16string_view verb);

}  // namespace gui
