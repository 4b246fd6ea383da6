// A small edit over a label, in which the user types another text. Return and a click elsewhere take it,
// Escape does not. Of all other keys its parent hears first, as if they were pressed there, so that its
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
// edit. It ends when its parent does, without a call.
HWND edit_label(HWND parent, const draw::rectangle& place, std::u16string_view text,
                const std::shared_ptr<const draw::font>& font,
                std::function<void(std::optional<std::u16string>)> done);
void end_label_edit(HWND edit, bool take);
std::u16string label_text(HWND edit);

}  // namespace gui
