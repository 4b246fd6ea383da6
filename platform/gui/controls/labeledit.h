// A small edit over a label, in which the user types another text. Return takes it, and so does going on to
// another control or closing the window; Escape does not. A menu takes the text that stands there, and the
// user types on. The parent's program hears of all other keys first, as if they were pressed in the parent,
// and may act on them; the parent itself does nothing with them.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "draw/font.h"
#include "gui/window.h"

namespace gui {

// `tell` gets each text that is taken, but none twice in a row. After the edit has closed it gets the last
// one, or nothing if there is no new text. Returns null when there can't be an edit.
HWND edit_label(HWND parent, const draw::rectangle& place, std::u16string_view text,
                const std::shared_ptr<const draw::font>& font,
                std::function<void(std::optional<std::u16string>)> tell);
void end_label_edit(HWND edit, bool take);

HWND label_edit_in(HWND parent);  // null: no label is being edited there

// takes the text that stands there, and the user types on; does nothing for other windows
void take_label(HWND edit);

}  // namespace gui
