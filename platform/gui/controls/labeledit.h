// A small edit over a label, in which the user types another text. Return takes it, and so does going on to
// another control or closing the window; Escape does not. What a program opens, disables or hides meanwhile
// leaves it open. A menu takes the text that stands there, and he types on. Of all other keys its parent
// hears first, as if they were pressed there, so that its program can act on them, or lead on; the parent
// itself does nothing with them.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "draw/font.h"
#include "gui/window.h"

namespace gui {

// `tell` is called with each text that is taken, and after the edit has gone with the last one, or with
// nothing. It hears no text twice in a row. Null when there can't be an edit.
HWND edit_label(HWND parent, const draw::rectangle& place, std::u16string_view text,
                const std::shared_ptr<const draw::font>& font,
                std::function<void(std::optional<std::u16string>)> tell);
void end_label_edit(HWND edit, bool take);

// The item of the edit goes, and the program hears that the edit has ended. If the next items that come have
// a single one with that label, or with its mark, too, `edit_again` is called for it; its `edit_label` goes
// on in the same edit.
void leave_item(HWND parent, std::u16string mark, std::function<void()> edit_again);
// For each item that comes while one is awaited. The last one that was awaited is the one to be edited.
bool awaits_item(HWND parent);
bool is_awaited(HWND parent, std::u16string_view label, std::u16string_view mark);

HWND label_edit_in(HWND parent);  // null: nobody edits one there
std::u16string label_text(HWND edit);

void take_label(HWND edit);  // see gui/typing.h; any other window has none
void take_labels_in(HWND closing);

// For a control that gets the focus: whoever is typing a label there goes on.
bool return_to_label(HWND parent);
void end_left_labels();            // he works elsewhere now
void end_labels_in(HWND closing);  // a window

}  // namespace gui
