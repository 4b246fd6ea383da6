// A small edit over a label, in which the user types another text. Return takes it, and so does going on to
// another control or closing the window; Escape does not. What a program opens, disables or hides meanwhile
// leaves it open. Of all other keys its parent hears first, as if they were pressed there, so that its
// program can act on them, or lead on; the parent itself does nothing with them.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "draw/font.h"
#include "gui/window.h"

namespace gui {

// `done` is called once, after the edit has gone, with the text or with nothing. Null when there can't be an
// edit.
HWND edit_label(HWND parent, const draw::rectangle& place, std::u16string_view text,
                const std::shared_ptr<const draw::font>& font,
                std::function<void(std::optional<std::u16string>)> done);
void end_label_edit(HWND edit, bool take);
std::u16string label_text(HWND edit);

// For a control that gets the focus: whoever is typing a label there goes on.
bool return_to_label(HWND parent);
void end_left_labels();            // he works elsewhere now
void end_labels_in(HWND closing);  // a window

}  // namespace gui
