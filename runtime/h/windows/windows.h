// Opens, shows, activates, scrolls and closes windows.
#pragma once

#include <string_view>

#include "app/records/controldata.h"
#include "draw/geometry.h"

// Where a sheet opens in a docking frame.
enum class docked_at : std::uint32_t {
    document,
    left,
    right,
    top,
    bottom,
    floating,
    movable_document,  // a document that the user may also dock at a side
    tab_group,         // the tab group of `docking_place::beside`
    saved_place
};
struct docking_place {
    HWND beside;  // the frame, or a docked sheet in it
    std::u16string_view dock_name, class_name;
};

namespace windows {
// Opens the window of an object. Returns 1, or -1 after a failure. Without an opener, a child, popup or
// response window belongs to the active window. For a response window it returns when that has closed.
std::int32_t open(COB_THIS* session, OB_OBJECT* object, HWND opener);
// Opens a sheet in a frame. `window_list` is the place of the menu that lists the sheets, from 0, or -1 for
// the usual one. `placement` is a `docked_at` with `docking`, else 0: cascaded, 1: layered, 2: its own size.
std::int32_t open_sheet(COB_THIS* session, OB_OBJECT* object, HWND frame, std::int32_t window_list,
                        std::uint32_t placement, const docking_place* docking);

// Handles WM_CREATE: makes the window's record, controls and menu, and fires `constructor` and `open`.
LRESULT create_contents(HWND window, LPARAM creation);
// Shows a window in the state and with the animation that its object wants.
void show(FN_CTLDATA& window);
void center(HWND window);  // on the screen, or in the parent window
// Marks the window as closing, fires its event "close", and does the same for the windows that it has opened.
// Afterwards the window still exists, unless a script has destroyed it.
void close_with_opened(FN_CTLDATA& window);
// Sends WM_CLOSE. Returns false when a script or the user refuses.
bool ask_to_close(HWND window);

// Calls the window layer's default procedure for this kind of window.
LRESULT default_procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
void note_activation(FN_CTLDATA& window);
void restore_focus(FN_CTLDATA& window);
void note_focus(HWND control);
// Shows the menu, shortcuts and toolbars of the frame's active sheet, or its own ones without a sheet.
void update_frame(FN_CTLDATA& frame);
// Sets the help line of the frame around the window. For an empty text it shows the application's usual one.
void set_help_line(HWND window, std::u16string_view text);
// Clears the help line if it still shows this text, and not another one from a script.
void clear_help_line(HWND window, std::u16string_view shown);

// For windows and user objects that scroll their controls.
void take_scroll(FN_CTLDATA& record, std::uint32_t message, WPARAM wparam);
void update_scroll_ranges(FN_CTLDATA& record);
// Scrolls the window around the control until the control is visible, if the window can scroll.
void bring_into_view(FN_CTLDATA& control);
// Moves the drawing objects of a window that scrolls, and the places in their fields.
void scroll_shapes(FN_CTLDATA& holder, draw::point by);

// The string, number and object that windows pass to each other in the global variable "message". A null
// value sets all three to null.
void clear_message_parameters(COB_THIS* session);
void set_message_parameters(COB_THIS* session, const value_record& value);
}  // namespace windows
