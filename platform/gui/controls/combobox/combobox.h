// Combo boxes: a list that opens below a field. CBS_DROPDOWNLIST shows the chosen row there, CBS_DROPDOWN has
// an edit, CBS_SIMPLE an edit and a list that is always open. Rows count from 0.
//
// The height that a program gives is that of the control with its list open; closed, it is as high as its
// font wants. The open list is a window of its own, above all others, which never has the focus. What the
// user only looks at there changes nothing: CBN_SELCHANGE comes when a row is taken.
//
// The messages are those that programs know, with the data of rows as in `listbox.h`. CB_GETLBTEXT gets the
// room of its buffer in the upper half of its first parameter; `text` below is simpler. Owner-drawn rows are
// drawn by the parent, or, after `show_pictures`, by the control itself. With WS_HSCROLL the open list is as
// wide as its widest row. With WS_BORDER the frame is a thin line, with CBS_NOFRAME there is none.
#pragma once

#include <string>

#include "gui/controls/listbox/listbox.h"

#include "gui/controls/combobox/combobox.def"

namespace gui::combo_box {

std::u16string text(HWND window, int row);
HWND edit_of(HWND window);  // null when it has none
HWND list_of(HWND window);
HWND owner_of(HWND list);  // the combo box that a list belongs to
void show_pictures(HWND window, const row_pictures&);

}  // namespace gui::combo_box
