// Edits: one line or, with ES_MULTILINE, several. Positions count UTF-16 units from 0, a line's end as two.
//
// Everything is asked and told by messages, with the names that programs know. A value set by a message sends
// no notification, except that an edit of one line tells of a new text, and every edit of what EM_REPLACESEL
// puts in.
//
// Undo: EM_UNDO takes back the last change, and the next EM_UNDO brings it again. The keys go further: Ctrl+Z
// takes back one change after the other, Ctrl+Y brings them again.
#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "gui/window.h"

#include "gui/controls/edit/edit.def"

namespace gui::edit {

// For EM_SETMARGINS: which margins the second parameter has, left in its lower 16 bits.
inline constexpr std::uint32_t EC_LEFTMARGIN = 1, EC_RIGHTMARGIN = 2;

struct selection {
    std::size_t begin, end;
};
selection selected(HWND window);
void select(HWND window, selection);  // and shows the caret, which stands at the end

// The part of the text that has changed, while the parent is told by EN_UPDATE. A parent that keeps the text,
// too, changes this part there, instead of copying the whole for each letter.
struct replacement {
    std::size_t place, removed;
    std::u16string_view text;  // what stands there instead
    std::size_t whole;         // the length of the whole text now
};
std::optional<replacement> replaced(HWND window);

}  // namespace gui::edit
