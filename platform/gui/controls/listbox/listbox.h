// List boxes: rows of text, of which one or, with LBS_MULTIPLESEL or LBS_EXTENDEDSEL, several are chosen.
// Rows count from 0.
//
// All is asked and told by messages with the names that programs know. LB_GETTEXT gets the room of its
// buffer, the ending 0 included, in the upper half of its first parameter; `text` below is simpler. A change
// by the user is told as LBN_SELCHANGE, a change by a message is not.
//
// Owner-drawn rows are drawn by the parent, or, after `show_pictures`, by the list itself. A list with a
// horizontal scroll bar is as wide as its widest row, unless LB_SETHORIZONTALEXTENT tells another width.
#pragma once

#include <memory>
#include <string>

#include "draw/picturelist.h"
#include "gui/window.h"

#include "gui/controls/listbox/listbox.def"

namespace gui {

// A row shows the picture whose number, from 1 on, is its data. All texts leave room for one.
struct row_pictures {
    std::shared_ptr<const draw::picture_list> pictures;
    draw::size each;
};

namespace list_box {

std::u16string text(HWND window, int row);
int row_at(HWND window, draw::point place);  // -1: none
int first_chosen(HWND window);               // -1: none
void show_pictures(HWND window, const row_pictures&);

}  // namespace list_box

}  // namespace gui
